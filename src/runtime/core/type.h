#pragma once

#include <fmt/format.h>

#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "runtime/core/ordered_map.h"
#include "runtime/core/value.h"

// Reflection: a class describes its name, base, members and operations, once. JSON records, templates and scenes, data
// tables, network messages, layout buttons and animation events all use this description.
//
//   class Door : public Interactable {
//     RT_CLASS(Door, Interactable)
//    public:
//     float _Angle = 90;
//     void Close();
//    private:
//     std::string m_drop;
//   };
//
//   RT_DESCRIBE(rpg::location::Door) {                        // in the .cpp
//     RT_EDITOR(_Angle);                                      // the same as type.editor("_Angle", &Door::_Angle)
//     type.stored("d", &Door::m_drop);
//     RT_CALL(Close);
//   }
//
// Plain value types use RT_STRUCT(Name) in place of RT_CLASS. Enumerations say RT_ENUM(Name, A, B, C) after their
// definition, in the same namespace; RT_NESTED_ENUM inside a class.

namespace rt {

enum class Kind : std::uint8_t {
  Bool,
  Int8,
  UInt8,
  Int16,
  UInt16,
  Int32,
  UInt32,
  Int64,
  UInt64,
  Float,
  Double,
  Text,  // std::string
  Enum,
  Struct,     // a described class held by value
  Shared,     // std::shared_ptr to a described record, of its class or a derived one
  Reference,  // rt::Ref to an object, component or asset
  List,       // std::vector, std::array
  Bytes,      // std::vector<std::uint8_t>
  Map,        // rt::OrderedMap
  Optional,   // std::optional: "not set" is different from an empty value
  Any,        // rt::Value
};

struct Type;

enum Use : std::uint8_t {
  kStored = 1,  // in JSON records: saves, settings, data assets
  kEditor = 2,  // set in content: templates, scenes, layouts, tables; a copy of an object gets the same values
  kWire = 4,    // crosses the network
};

struct Member {
  std::string name;
  std::size_t offset = 0;  // from the start of the described class
  const Type* type = nullptr;
  std::uint8_t uses = 0;
  // Its declared default; null: the type's zero value. A member that has its default isn't written.
  std::shared_ptr<void> fallback;
};

// An operation of a described class. `member` holds the function pointer as plain bytes: so the compiler makes one
// small function for each signature, not for each operation.
struct Operation {
  std::size_t offset = 0;  // from the start of the described class to that of the base that declares the operation
  std::uintptr_t member[2] = {};  // the bytes of the pointer to the member function
  bool (*run)(const Operation& operation, void* self, const Value& argument) = nullptr;

  // False, and nothing is called, when the argument is of another kind.
  bool operator()(void* self, const Value& argument = {}) const {
    return run(*this, static_cast<char*>(self) + offset, argument);
  }
};

struct Call {
  std::string name;
  const Type* argument = nullptr;  // null: takes none
  Operation invoke;
};

struct ListAccess {
  std::size_t (*size)(const void* list);
  void* (*at)(void* list, std::size_t index);
  void* (*append)(void* list);  // a new last element, or null when the list is full
  void (*clear)(void* list);
};

struct MapAccess {
  std::size_t (*size)(const void* map);
  const void* (*key)(const void* map, std::size_t index);
  void* (*value)(void* map, std::size_t index);
  void* (*insert)(void* map, const void* key);  // the key's value, created if it is missing
  void (*clear)(void* map);
};

struct PointerAccess {
  Record* (*get)(const void* pointer);
  bool (*set)(void* pointer, const std::shared_ptr<Record>& record);  // false when the class does not fit
  Object* (*getObject)(const void* pointer);
  bool (*setObject)(void* pointer, Object* object);
};

struct OptionalAccess {
  void* (*get)(void* optional);   // null when empty
  void* (*make)(void* optional);  // a new value
  void (*reset)(void* optional);
};

struct Type {
  Type();
  Type(Type&&);
  ~Type();

  Kind kind = Kind::Struct;
  std::string name;  // "rpg.location.Door"; nested: "rpg.game.TQEvents+HitParams"
  std::uint32_t size = 0;
  void (*construct)(void* at) = nullptr;
  void (*destroy)(void* at) = nullptr;
  void (*assign)(void* to, const void* from) = nullptr;

  // Lists, maps, optionals, pointers
  const Type& (*element)() = nullptr;  // null for a reference to an interface that is not described
  const Type& (*key)() = nullptr;
  const ListAccess* list = nullptr;
  const MapAccess* map = nullptr;
  const PointerAccess* pointer = nullptr;
  const OptionalAccess* optional = nullptr;

  // Enumerations
  std::vector<std::pair<std::string, std::int32_t>> enumerators;

  // Classes
  const Type* base = nullptr;
  std::vector<Member> members;                  // the base's first, then its own, in the order of the description
  std::vector<Call> calls;                      // in the same order; the last one of a name counts
  std::shared_ptr<Record> (*make)() = nullptr;  // null for classes that no record can hold: components, assets
  Object* (*create)() = nullptr;  // for components, assets and tree tasks: a new one, which the caller must own
  void* (*self)(Record* record) = nullptr;  // casts a record to this class, which it must be of
  std::vector<Operation> beforeWrite, afterRead;
  std::uint32_t callbacks = 0;  // components: which frame callbacks the class has (runtime/scene/component.h)

  bool Is(const Type& other) const {
    for (const Type* t = this; t; t = t->base)
      if (t == &other) return true;
    return false;
  }
  const Member* FindMember(std::string_view memberName) const;
  const Call* FindCall(std::string_view callName) const;
  std::string_view EnumeratorName(std::int32_t number) const;  // empty when there is none
  std::optional<std::int32_t> EnumeratorNumber(std::string_view enumerator) const;
};

// A described class or enumeration by its full name, or null.
const Type* FindType(std::string_view name);
const std::vector<const Type*>& allTypes();  // in no particular order

// The default is the type's zero value, or what a member declares as its default.
bool IsDefault(const Type& type, const void* value);
bool IsDefault(const Member& member, const void* owner);
void SetDefault(const Member& member, void* owner);
bool Equal(const Type& type, const void* a, const void* b);
std::int32_t ReadEnum(const Type& type, const void* value);
void WriteEnum(const Type& type, void* value, std::int32_t number);

// Calls a described operation of a record by name. False when it has none of that name, or the argument does not fit.
bool Invoke(Record& record, std::string_view operation, const Value& argument = {});

// ---------------------------------------------------------------------------------------------------------------------

template <class T>
struct Tag {};

// Plain types of the runtime that content may set.
const Type& RtTypeOf(Tag<Vec2>);
const Type& RtTypeOf(Tag<Vec3>);
const Type& RtTypeOf(Tag<Vec4>);
const Type& RtTypeOf(Tag<Quat>);
const Type& RtTypeOf(Tag<Color>);
const Type& RtTypeOf(Tag<Matrix4>);
const Type& RtTypeOf(Tag<Bounds>);

Type NewType(Kind kind, std::string_view name, std::size_t size);  // "rpg::game::Hero" is named "rpg.game.Hero"

template <class T>
Type PlainType(Kind kind, std::string_view name) {
  Type type = NewType(kind, name, sizeof(T));
  if constexpr (!std::is_base_of_v<Object, T>) {  // an Object is never a member of another record
    if constexpr (std::is_default_constructible_v<T>) type.construct = [](void* at) { new (at) T(); };
    type.destroy = [](void* at) { static_cast<T*>(at)->~T(); };
    if constexpr (std::is_copy_assignable_v<T>)
      type.assign = [](void* to, const void* from) { *static_cast<T*>(to) = *static_cast<const T*>(from); };
  }
  return type;
}

template <class T>
struct TypeMaker;  // specialised for containers and pointers

template <class T>
requires std::is_arithmetic_v<T>
struct TypeMaker<T> {
  static Type Make() {
    if constexpr (std::is_same_v<T, bool>) return PlainType<T>(Kind::Bool, "bool");
    else if constexpr (std::is_same_v<T, float>) return PlainType<T>(Kind::Float, "float");
    else if constexpr (std::is_same_v<T, double>) return PlainType<T>(Kind::Double, "double");
    else {
      constexpr bool isSigned = std::is_signed_v<T>;
      constexpr Kind kind = sizeof(T) == 1   ? isSigned ? Kind::Int8 : Kind::UInt8
                            : sizeof(T) == 2 ? isSigned ? Kind::Int16 : Kind::UInt16
                            : sizeof(T) == 4 ? isSigned ? Kind::Int32 : Kind::UInt32
                            : isSigned       ? Kind::Int64
                                             : Kind::UInt64;
      return PlainType<T>(kind, "int");
    }
  }
};
template <>
struct TypeMaker<std::string> {
  static Type Make() { return PlainType<std::string>(Kind::Text, "text"); }
};
template <>
struct TypeMaker<Value> {
  static Type Make() { return PlainType<Value>(Kind::Any, "any"); }
};
template <>
struct TypeMaker<std::vector<std::uint8_t>> {
  static Type Make() { return PlainType<std::vector<std::uint8_t>>(Kind::Bytes, "bytes"); }
};
template <class T>
struct TypeMaker<std::vector<T>> {
  using L = std::vector<T>;
  static_assert(!std::is_same_v<T, bool>, "std::vector<bool> has no addressable elements");
  static constexpr ListAccess kAccess{
      [](const void* list) { return static_cast<const L*>(list)->size(); },
      [](void* list, std::size_t i) -> void* { return &(*static_cast<L*>(list))[i]; },
      [](void* list) -> void* { return &static_cast<L*>(list)->emplace_back(); },
      [](void* list) { static_cast<L*>(list)->clear(); },
  };
  static Type Make() {
    Type type = PlainType<L>(Kind::List, "list");
    type.element = &TypeOf<T>;
    type.list = &kAccess;
    return type;
  }
};
template <class T, std::size_t N>
struct TypeMaker<std::array<T, N>> {
  using L = std::array<T, N>;
  static constexpr ListAccess kAccess{
      [](const void*) { return N; },
      [](void* list, std::size_t i) -> void* { return &(*static_cast<L*>(list))[i]; },
      [](void*) -> void* { return nullptr; },
      [](void* list) { *static_cast<L*>(list) = L(); },
  };
  static Type Make() {
    Type type = PlainType<L>(Kind::List, "array");
    type.element = &TypeOf<T>;
    type.list = &kAccess;
    return type;
  }
};
template <class K, class V>
struct TypeMaker<OrderedMap<K, V>> {
  using M = OrderedMap<K, V>;
  static constexpr MapAccess kAccess{
      [](const void* map) { return static_cast<const M*>(map)->size(); },
      [](const void* map, std::size_t i) -> const void* {
        return &(static_cast<const M*>(map)->begin() + std::ptrdiff_t(i))->first;
      },
      [](void* map, std::size_t i) -> void* { return &(static_cast<M*>(map)->begin() + std::ptrdiff_t(i))->second; },
      [](void* map, const void* key) -> void* { return &(*static_cast<M*>(map))[*static_cast<const K*>(key)]; },
      [](void* map) { static_cast<M*>(map)->clear(); },
  };
  static Type Make() {
    Type type = PlainType<M>(Kind::Map, "map");
    type.key = &TypeOf<K>;
    type.element = &TypeOf<V>;
    type.map = &kAccess;
    return type;
  }
};
template <class T>
struct TypeMaker<std::optional<T>> {
  using O = std::optional<T>;
  static constexpr OptionalAccess kAccess{
      [](void* o) -> void* { return *static_cast<O*>(o) ? &**static_cast<O*>(o) : nullptr; },
      // with T(): clang believes that some nested classes have no default constructor
      [](void* o) -> void* { return &static_cast<O*>(o)->emplace(T()); },
      [](void* o) { static_cast<O*>(o)->reset(); },
  };
  static Type Make() {
    Type type = PlainType<O>(Kind::Optional, "optional");
    type.element = &TypeOf<T>;
    type.optional = &kAccess;
    return type;
  }
};
template <class T>
struct TypeMaker<std::shared_ptr<T>> {
  using P = std::shared_ptr<T>;
  static constexpr PointerAccess kAccess{
      [](const void* p) -> Record* { return const_cast<std::remove_const_t<T>*>(static_cast<const P*>(p)->get()); },
      [](void* p, const std::shared_ptr<Record>& record) {
        *static_cast<P*>(p) = std::dynamic_pointer_cast<T>(record);
        return !record || *static_cast<P*>(p);
      },
      nullptr,
      nullptr,
  };
  static Type Make() {
    Type type = PlainType<P>(Kind::Shared, "record");
    type.element = &TypeOf<std::remove_const_t<T>>;
    type.pointer = &kAccess;
    return type;
  }
};
template <class T>
struct TypeMaker<Ref<T>> {
  using R = Ref<T>;
  static constexpr PointerAccess kAccess{
      nullptr,
      nullptr,
      [](const void* p) -> Object* {
        T* object = static_cast<const R*>(p)->get();
        if constexpr (std::is_base_of_v<Object, T>) return object;
        else return dynamic_cast<Object*>(object);
      },
      [](void* p, Object* object) {
        T* fitting = dynamic_cast<T*>(object);
        *static_cast<R*>(p) = fitting;
        return !object || fitting;
      },
  };
  static Type Make() {
    Type type = PlainType<R>(Kind::Reference, "reference");
    if constexpr (std::is_base_of_v<Record, T>) type.element = &TypeOf<T>;
    type.pointer = &kAccess;
    return type;
  }
};

template <class T>
const Type& TypeOf() {
  if constexpr (requires { typename T::RtSelf; }) {
    static_assert(std::is_same_v<typename T::RtSelf, T>, "this class has no RT_CLASS of its own");
    return T::StaticType();
  } else if constexpr (std::is_same_v<T, Record> || std::is_same_v<T, Object>) {
    return T::StaticType();
  } else if constexpr (requires { RtTypeOf(Tag<T>()); }) {
    return RtTypeOf(Tag<T>());
  } else {
    static const Type type = TypeMaker<T>::Make();
    return type;
  }
}

struct RegisteredType {  // adds a class to the table of described classes
  explicit RegisteredType(const Type& (*type)());
};

struct Enumerator {
  const char* name;
  std::int32_t number;
};
void AddEnumerators(Type& type, std::initializer_list<Enumerator> enumerators);

template <class T>
Type EnumType(const char* name, std::initializer_list<Enumerator> enumerators) {
  Type type = PlainType<T>(Kind::Enum, name);
  AddEnumerators(type, enumerators);
  return type;
}

template <class C>
std::uint32_t CallbacksOf();  // runtime/scene/component.h

void AddMember(Type& type, std::string_view name, std::size_t offset, const Type& memberType, int uses,
               const void* fallback);
void AddCall(Type& type, std::string_view name, const Type* argument, const Operation& operation);
void AddHook(std::vector<Operation>& hooks, const Operation& operation);
void Inherit(Type& type, const Type& base, std::size_t offset);

// The offset of a member or base class within C. It needs no C for that.
template <class C, class Pick>
__attribute__((no_sanitize("undefined"))) std::size_t OffsetOf(Pick part) {
  alignas(C) static unsigned char place[sizeof(C)];
  auto* object = reinterpret_cast<C*>(place);
  const void* inside;
  if constexpr (std::is_member_object_pointer_v<Pick>) inside = &(object->*part);
  else inside = static_cast<Pick>(object);
  return std::size_t(static_cast<const unsigned char*>(inside) - place);
}

// Fills the description of C. Every function returns the builder, so that calls can be chained.
template <class C>
class ClassBuilder {
 public:
  explicit ClassBuilder(Type& type) : m_type(type) {}

  template <class M, class O>
  ClassBuilder& stored(std::string_view name, M O::*member) {
    return Add(name, member, kStored);
  }
  // `fallback` is the member's default: it isn't written, and is what a missing member is read as.
  template <class M, class O>
  ClassBuilder& stored(std::string_view name, M O::*member, const std::type_identity_t<M>& fallback) {
    return Add(name, member, kStored, &fallback);
  }
  template <class M, class O>
  ClassBuilder& editor(std::string_view name, M O::*member) {
    return Add(name, member, kEditor);
  }
  template <class M, class O>
  ClassBuilder& wire(std::string_view name, M O::*member) {
    return Add(name, member, kWire);
  }
  // Stored and set in content: the plain public members of data records.
  template <class M, class O>
  ClassBuilder& field(std::string_view name, M O::*member) {
    return Add(name, member, kStored | kEditor);
  }

  template <class R, class O>
  ClassBuilder& call(std::string_view name, R (O::*operation)()) {
    AddCall(m_type, name, nullptr, Bind<O>(operation, &RunPlain<R, O>));
    return *this;
  }
  template <class R, class O, class A>
  ClassBuilder& call(std::string_view name, R (O::*operation)(A)) {
    AddCall(m_type, name, &TypeOf<Held<A>>(), Bind<O>(operation, &RunWith<R, O, A>));
    return *this;
  }

  // Hooks that run before the record is written, and after it and all records inside it have been read.
  template <class O>
  ClassBuilder& beforeWrite(void (O::*operation)()) {
    AddHook(m_type.beforeWrite, Bind<O>(operation, &RunPlain<void, O>));
    return *this;
  }
  template <class O>
  ClassBuilder& afterRead(void (O::*operation)()) {
    AddHook(m_type.afterRead, Bind<O>(operation, &RunPlain<void, O>));
    return *this;
  }

 private:
  template <class A>
  using Held =
      std::conditional_t<std::is_same_v<std::remove_cvref_t<A>, std::string_view>, std::string, std::remove_cvref_t<A>>;

  template <class M, class O>
  ClassBuilder& Add(std::string_view name, M O::*member, int uses, const void* fallback = nullptr) {
    static_assert(std::is_base_of_v<O, C>);
    AddMember(m_type, name, OffsetOf<C>(member), TypeOf<M>(), uses, fallback);
    return *this;
  }

  template <class O, class Pointer>
  static Operation Bind(Pointer operation, decltype(Operation::run) run) {
    auto bytes = std::bit_cast<std::array<std::uintptr_t, 2>>(operation);
    return {OffsetOf<C>(static_cast<O*>(nullptr)), {bytes[0], bytes[1]}, run};
  }
  template <class R, class O>
  static bool RunPlain(const Operation& operation, void* self, const Value& argument) {
    if (argument) return false;
    (static_cast<O*>(self)->*std::bit_cast<R (O::*)()>(operation.member))();
    return true;
  }
  template <class R, class O, class A>
  static bool RunWith(const Operation& operation, void* self, const Value& argument) {
    Held<A> held{};
    // An empty Value also stands for an empty text and for an unset reference.
    constexpr bool mayBeNone =
        std::is_same_v<Held<A>, std::string> || IsRef<Held<A>>::value || IsSharedPtr<Held<A>>::value;
    if (!argument.To(held) && !(mayBeNone && argument.empty())) return false;
    (static_cast<O*>(self)->*std::bit_cast<R (O::*)(A)>(operation.member))(held);
    return true;
  }

  Type& m_type;
};

template <class C, class Base>
Type DefineClass(const char* name, void (*describe)(ClassBuilder<C>&)) {
  Type type = PlainType<C>(Kind::Struct, name);
  if constexpr (!std::is_void_v<Base>) Inherit(type, TypeOf<Base>(), OffsetOf<C>(static_cast<Base*>(nullptr)));
  if constexpr (std::is_base_of_v<Record, C>) {
    type.self = [](Record* record) -> void* { return static_cast<C*>(record); };
    if constexpr (std::is_default_constructible_v<C> && !std::is_abstract_v<C>) {
      if constexpr (requires { C::kCreatedOnlyByContent; }) type.create = []() -> Object* { return new C(); };
      else type.make = []() -> std::shared_ptr<Record> { return std::make_shared<C>(); };
    }
  }
  if constexpr (requires { C::kHasCallbacks; }) type.callbacks = CallbacksOf<C>();
  ClassBuilder<C> builder(type);
  describe(builder);
  return type;
}

template <class E>
concept DescribedEnum = std::is_enum_v<E> && requires {
  RtTypeOf(Tag<E>());
};

// The enumerator's name, or the number where there is none.
template <DescribedEnum E>
std::string EnumName(E value) {
  std::string_view name = TypeOf<E>().EnumeratorName(std::int32_t(value));
  return name.empty() ? std::to_string(std::int32_t(value)) : std::string(name);
}

}  // namespace rt

template <rt::DescribedEnum E>
struct fmt::formatter<E> {
  constexpr auto parse(fmt::format_parse_context& in) { return in.begin(); }
  auto format(E value, fmt::format_context& out) const { return fmt::format_to(out.out(), "{}", rt::EnumName(value)); }
};

#define RT_STRUCT(C)                     \
 public:                                 \
  using RtSelf = C;                      \
  using RtBase = void;                   \
  static const ::rt::Type& StaticType(); \
  static void Describe(::rt::ClassBuilder<C>& type);

#define RT_CLASS(C, BASE)                            \
 public:                                             \
  using RtSelf = C;                                  \
  using RtBase = BASE;                               \
  static const ::rt::Type& StaticType();             \
  const ::rt::Type& type() const override {          \
    return C::StaticType();                          \
  }                                                  \
  static void Describe(::rt::ClassBuilder<C>& type); \
                                                     \
 private:

#define RT_JOIN2(a, b) a##b
#define RT_JOIN(a, b) RT_JOIN2(a, b)

#define RT_DESCRIBE_AS(C, NAME)                                                                  \
  const ::rt::Type& C::StaticType() {                                                            \
    static const ::rt::Type type = ::rt::DefineClass<C, typename C::RtBase>(NAME, &C::Describe); \
    return type;                                                                                 \
  }                                                                                              \
  static const ::rt::RegisteredType RT_JOIN(s_registered, __COUNTER__)(&C::StaticType);          \
  void C::Describe([[maybe_unused]] ::rt::ClassBuilder<C>& type)
#define RT_DESCRIBE(C) RT_DESCRIBE_AS(C, #C)
// A class inside a class: RT_DESCRIBE_NESTED(rpg::game::TQEvents, HitParams)
#define RT_DESCRIBE_NESTED(OUTER, C) RT_DESCRIBE_AS(OUTER::C, #OUTER "+" #C)

// clang-format off
#define RT_EXPAND(...) RT_EXPAND3(RT_EXPAND3(RT_EXPAND3(RT_EXPAND3(__VA_ARGS__))))
#define RT_EXPAND3(...) RT_EXPAND2(RT_EXPAND2(RT_EXPAND2(RT_EXPAND2(__VA_ARGS__))))
#define RT_EXPAND2(...) RT_EXPAND1(RT_EXPAND1(RT_EXPAND1(RT_EXPAND1(__VA_ARGS__))))
#define RT_EXPAND1(...) __VA_ARGS__
#define RT_PARENS ()
#define RT_NAMES(E, first, ...) {#first, ::std::int32_t(E::first)}, __VA_OPT__(RT_NAMES_AGAIN RT_PARENS (E, __VA_ARGS__))
#define RT_NAMES_AGAIN() RT_NAMES
#define RT_ROWS(use, first, ...) .use(#first, &RtSelf::first) __VA_OPT__(RT_ROWS_AGAIN RT_PARENS (use, __VA_ARGS__))
#define RT_ROWS_AGAIN() RT_ROWS
// clang-format on
// In a description, what content knows by its own name. What is saved or sent is named by a text, so that renaming a
// member doesn't change the format.
#define RT_EDITOR(...) type RT_EXPAND(RT_ROWS(editor, __VA_ARGS__))
#define RT_CALL(...) type RT_EXPAND(RT_ROWS(call, __VA_ARGS__))
#define RT_ENUM_BODY(E, ...)                                                                     \
  const ::rt::Type& RtTypeOf(::rt::Tag<E>) {                                                     \
    static const ::rt::Type type = ::rt::EnumType<E>(#E, {RT_EXPAND(RT_NAMES(E, __VA_ARGS__))}); \
    return type;                                                                                 \
  }
#define RT_ENUM(E, ...) inline RT_ENUM_BODY(E, __VA_ARGS__)
#define RT_NESTED_ENUM(E, ...) friend RT_ENUM_BODY(E, __VA_ARGS__)
