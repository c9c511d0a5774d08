/*
 * Builds the descriptions of types and uses them to compare, reset and call values known only by
 * address. Each getter here keeps its description in a local static, made at the first call, so
 * base and member types arise on demand. NewType, Inherit and the Add functions fill a description
 * in; RegisteredType collects getters, from which allTypes and FindType make their lists once.
 * IsDefault, Equal and SetDefault choose by Kind and recurse into members, and Equal also into
 * elements.
 */
#include "runtime/core/type.h"

#include <algorithm>
#include <cstring>
#include <unordered_map>

namespace rt {

const Type& Record::StaticType() {
  static const Type type = [] {
    Type t;
    t.name = "rt.Record";
    t.self = [](Record* record) -> void* { return record; };
    return t;
  }();
  return type;
}

const Type& Object::StaticType() {
  static const Type type = [] {
    Type t;
    t.name = "rt.Object";
    t.base = &Record::StaticType();
    // The cast must happen here, where the class is known: callers see only void*, and an object's
    // address can differ from that of its Record base.
    t.self = [](Record* record) -> void* { return static_cast<Object*>(record); };
    return t;
  }();
  return type;
}

// Plain structs of floats: their members in order.
template <class T>
static Type FloatStruct(const char* name, std::initializer_list<const char*> members) {
  // T must consist of floats alone, without gaps and in the order of the names, because the offset
  // is just the index times the size of a float: the third member is at 8.
  Type type = PlainType<T>(Kind::Struct, name);
  T made{};
  for (const char* member : members) {
    std::size_t offset = type.members.size() * sizeof(float);
    float value;
    std::memcpy(&value, reinterpret_cast<const char*>(&made) + offset, sizeof value);
    // Only a default other than 0 is kept, as IsDefault takes 0 for the default when there is no
    // fallback.
    type.members.push_back(
        {member, offset, &TypeOf<float>(), kStored | kEditor, value == 0 ? nullptr : std::make_shared<float>(value)});
  }
  return type;
}

const Type& RtTypeOf(Tag<Vec2>) {
  static const Type type = FloatStruct<Vec2>("rt.Vec2", {"x", "y"});
  return type;
}
const Type& RtTypeOf(Tag<Vec3>) {
  static const Type type = FloatStruct<Vec3>("rt.Vec3", {"x", "y", "z"});
  return type;
}
const Type& RtTypeOf(Tag<Vec4>) {
  static const Type type = FloatStruct<Vec4>("rt.Vec4", {"x", "y", "z", "w"});
  return type;
}
const Type& RtTypeOf(Tag<Quat>) {
  static const Type type = FloatStruct<Quat>("rt.Quat", {"x", "y", "z", "w"});
  return type;
}
const Type& RtTypeOf(Tag<Color>) {
  static const Type type = FloatStruct<Color>("rt.Color", {"r", "g", "b", "a"});
  return type;
}
const Type& RtTypeOf(Tag<Matrix4>) {
  // The names follow the order in memory, in which the first index runs fastest: m10 is at offset
  // 4, m01 at 16.
  static const Type type = FloatStruct<Matrix4>("rt.Matrix4", {"m00", "m10", "m20", "m30", "m01", "m11", "m21", "m31",
                                                               "m02", "m12", "m22", "m32", "m03", "m13", "m23", "m33"});
  return type;
}
const Type& RtTypeOf(Tag<Bounds>) {
  static const Type type = [] {
    Type t = PlainType<Bounds>(Kind::Struct, "rt.Bounds");
    t.members = {{"center", offsetof(Bounds, center), &TypeOf<Vec3>(), kStored | kEditor, {}},
                 {"extents", offsetof(Bounds, extents), &TypeOf<Vec3>(), kStored | kEditor, {}}};
    return t;
  }();
  return type;
}

const Member* Type::FindMember(std::string_view memberName) const {
  for (const Member& member : members)
    if (member.name == memberName) return &member;
  return nullptr;
}

const Call* Type::FindCall(std::string_view callName) const {
  // Searched from the end, unlike the members: Inherit puts the calls of the base first, so a call
  // that the derived type adds under the same name wins.
  for (auto call = calls.rbegin(); call != calls.rend(); ++call)
    if (call->name == callName) return &*call;
  return nullptr;
}

// When enumerators share a number, the first one added gives the name. An unknown number gives an
// empty view.
std::string_view Type::EnumeratorName(std::int32_t number) const {
  for (auto& [enumerator, value] : enumerators)
    if (value == number) return enumerator;
  return {};
}

std::optional<std::int32_t> Type::EnumeratorNumber(std::string_view enumerator) const {
  for (auto& [known, value] : enumerators)
    if (known == enumerator) return value;
  return {};
}

namespace {
using TypeGetters = std::vector<const Type& (*)()>;
TypeGetters& registeredTypes() {
  // Made at the first call, so it is ready even for a RegisteredType that is constructed during
  // static initialization.
  static TypeGetters getters;
  return getters;
}
}  // namespace

Type::Type() = default;
Type::Type(Type&&) = default;
Type::~Type() = default;

Type NewType(Kind kind, std::string_view name, std::size_t size) {
  Type type;
  type.kind = kind;
  type.size = std::uint32_t(size);
  // Drops spaces and turns "::" into one dot, where ++i skips the second colon: "game::Player"
  // becomes "game.Player". Colons must therefore come in pairs.
  for (std::size_t i = 0; i < name.size(); ++i) {
    if (name[i] == ' ') continue;
    if (name[i] != ':') type.name += name[i];
    else type.name += '.', ++i;
  }
  return type;
}

void AddEnumerators(Type& type, std::initializer_list<Enumerator> enumerators) {
  for (auto [name, number] : enumerators) type.enumerators.emplace_back(name, number);
}

// The deleter holds its own copy of the destroy function, so the value does not need the Type
// object to end properly.
static std::shared_ptr<void> NewValue(const Type& type) {
  void* value = ::operator new(type.size);
  type.construct(value);
  return {value, [destroy = type.destroy](void* made) { destroy(made), ::operator delete(made); }};
}

void AddMember(Type& type, std::string_view name, std::size_t offset, const Type& memberType, int uses,
               const void* fallback) {
  // Name and offset must both match for a member to count as described before. A new one goes to
  // the end, which keeps the order of description.
  auto member = std::ranges::find_if(type.members, [&](auto& m) { return m.offset == offset && m.name == name; });
  if (member == type.members.end()) member = type.members.insert(member, {std::string(name), offset, &memberType});
  member->uses |= std::uint8_t(uses);  // a member may be described again, for another use
  // Without a new fallback an earlier one stays. Otherwise the member owns a value of its own and
  // does not keep the caller's pointer.
  if (!fallback) return;
  member->fallback = NewValue(memberType);
  memberType.assign(member->fallback.get(), fallback);
}

void AddCall(Type& type, std::string_view name, const Type* argument, const Operation& operation) {
  type.calls.push_back({std::string(name), argument, operation});
}

void AddHook(std::vector<Operation>& hooks, const Operation& operation) {
  hooks.push_back(operation);
}

// Must come before the type's own members, calls and hooks are added, since it overwrites these
// lists. `offset` is where the base lies in the derived object: a member at 8 in a base at 16 ends
// up at 24. The members share their fallback values with those of the base.
void Inherit(Type& type, const Type& base, std::size_t offset) {
  type.base = &base;
  type.members = base.members;
  type.calls = base.calls;
  type.beforeWrite = base.beforeWrite;
  type.afterRead = base.afterRead;
  for (Member& member : type.members) member.offset += offset;
  for (Call& call : type.calls) call.invoke.offset += offset;
  for (Operation& hook : type.beforeWrite) hook.offset += offset;
  for (Operation& hook : type.afterRead) hook.offset += offset;
}

RegisteredType::RegisteredType(const Type& (*type)()) {
  // Stores the getter without calling it, so that the description is not built before it is
  // needed.
  registeredTypes().push_back(type);
}

const std::vector<const Type*>& allTypes() {
  // Filled once: a type that is registered after the first call does not appear, in FindType
  // either.
  static const std::vector<const Type*> types = [] {
    std::vector<const Type*> result;
    for (auto* type : registeredTypes()) result.push_back(&type());
    return result;
  }();
  return types;
}

const Type* FindType(std::string_view name) {
  static const auto index = [] {
    std::unordered_map<std::string_view, const Type*> result;
    // The keys are views of the names inside the types, which must therefore stay where they are.
    // Of two types with the same name, the first registered is found.
    for (const Type* type : allTypes()) result.emplace(type->name, type);
    return result;
  }();
  auto found = index.find(name);
  return found == index.end() ? nullptr : found->second;
}

std::int32_t ReadEnum(const Type& type, const void* value) {
  // Small enums are read as unsigned: the byte 0xFF gives 255, even if WriteEnum stored it for -1.
  switch (type.size) {
    case 1: return *static_cast<const std::uint8_t*>(value);
    case 2: return *static_cast<const std::uint16_t*>(value);
    default: {
      std::int32_t number;
      std::memcpy(&number, value, sizeof number);
      return number;
    }
  }
}

void WriteEnum(const Type& type, void* value, std::int32_t number) {
  std::memcpy(value, &number, std::min<std::size_t>(type.size, sizeof number));  // right on little-endian machines
}

bool IsDefault(const Type& type, const void* value) {
  void* writable = const_cast<void*>(value);
  switch (type.kind) {
    case Kind::Text: return static_cast<const std::string*>(value)->empty();
    // Compared as a number, not as bytes, so that -0.0 is a default, too.
    case Kind::Float: return *static_cast<const float*>(value) == 0;
    case Kind::Double: return *static_cast<const double*>(value) == 0;
    case Kind::Struct:
      // Each stored member is held against its own fallback, if it has one; members for other uses
      // do not count.
      for (const Member& member : type.members)
        if ((member.uses & kStored) && !IsDefault(member, value)) return false;
      return true;
    case Kind::Shared: return !type.pointer->get(value);
    case Kind::Reference: return !type.pointer->getObject(value);
    case Kind::List:
    case Kind::Bytes:
    case Kind::Map: return false;  // an empty list is written, too; a list that may be missing is an optional
    case Kind::Optional: return !type.optional->get(writable);
    case Kind::Any: return static_cast<const Value*>(value)->empty();
    default:
      // The remaining kinds are at their default when all bytes are zero.
      for (std::uint32_t i = 0; i < type.size; ++i)
        if (static_cast<const char*>(value)[i]) return false;
      return true;
  }
}

bool Equal(const Type& type, const void* a, const void* b) {
  switch (type.kind) {
    case Kind::Text: return *static_cast<const std::string*>(a) == *static_cast<const std::string*>(b);
    // NaN does not equal itself, so a member that is NaN never counts as its default.
    case Kind::Float: return *static_cast<const float*>(a) == *static_cast<const float*>(b);
    case Kind::Double: return *static_cast<const double*>(a) == *static_cast<const double*>(b);
    case Kind::Any: return *static_cast<const Value*>(a) == *static_cast<const Value*>(b);
    case Kind::Bytes:
      return *static_cast<const std::vector<std::uint8_t>*>(a) == *static_cast<const std::vector<std::uint8_t>*>(b);
    // Compares the addresses only: two separate objects with the same content are not equal.
    case Kind::Shared: return type.pointer->get(a) == type.pointer->get(b);
    case Kind::Reference: return type.pointer->getObject(a) == type.pointer->getObject(b);
    case Kind::Struct:
      // Looks at all members, also those that are not stored, which IsDefault skips.
      for (const Member& member : type.members)
        if (!Equal(*member.type, static_cast<const char*>(a) + member.offset,
                   static_cast<const char*>(b) + member.offset))
          return false;
      return true;
    case Kind::List: {
      void *wa = const_cast<void*>(a), *wb = const_cast<void*>(b);
      std::size_t count = type.list->size(a);
      if (count != type.list->size(b)) return false;
      for (std::size_t i = 0; i < count; ++i)
        if (!Equal(type.element(), type.list->at(wa, i), type.list->at(wb, i))) return false;
      return true;
    }
    case Kind::Map: {
      void *wa = const_cast<void*>(a), *wb = const_cast<void*>(b);
      std::size_t count = type.map->size(a);
      if (count != type.map->size(b)) return false;
      // Goes by position, so maps with the same entries in a different order are not equal.
      for (std::size_t i = 0; i < count; ++i)
        if (!Equal(type.key(), type.map->key(a, i), type.map->key(b, i)) ||
            !Equal(type.element(), type.map->value(wa, i), type.map->value(wb, i)))
          return false;
      return true;
    }
    case Kind::Optional: {
      void *va = type.optional->get(const_cast<void*>(a)), *vb = type.optional->get(const_cast<void*>(b));
      // Two empty optionals are equal; an empty one and a set one are not.
      return va && vb ? Equal(type.element(), va, vb) : !va && !vb;
    }
    default: return std::memcmp(a, b, type.size) == 0;
  }
}

bool IsDefault(const Member& member, const void* owner) {
  const void* value = static_cast<const char*>(owner) + member.offset;
  // A fallback replaces the zero default: with a fallback of 1, the value 1 is the default and 0
  // is not.
  return member.fallback ? Equal(*member.type, value, member.fallback.get()) : IsDefault(*member.type, value);
}

void SetDefault(const Member& member, void* owner) {
  void* value = static_cast<char*>(owner) + member.offset;
  if (member.fallback) {
    member.type->assign(value, member.fallback.get());
  } else if (member.type->kind == Kind::Struct) {
    // Goes member by member so that the fallbacks inside the struct apply. Members that are not
    // stored keep their values.
    for (const Member& inner : member.type->members)
      if (inner.uses & kStored) SetDefault(inner, value);
  } else {
    // The old value must end before a new one is constructed in the same place, or whatever it
    // owns would leak.
    member.type->destroy(value);
    member.type->construct(value);
    // Constructing a plain number may leave it without a defined value, hence the zeros. The test
    // relies on the order of Kind: whatever stands before Text is overwritten as raw bytes and
    // must not own anything.
    if (member.type->size && member.type->kind < Kind::Text) std::memset(value, 0, member.type->size);
    // An enum becomes 0 even if no enumerator has that number.
    if (member.type->kind == Kind::Enum) std::memset(value, 0, member.type->size);
  }
}

bool Invoke(Record& record, std::string_view operation, const Value& argument) {
  // The type of the actual object, not of Record, so that calls of derived classes are found.
  const Type& type = record.type();
  const Call* call = type.FindCall(operation);
  // False when no call has this name, and also when the operation itself returns false.
  return call && call->invoke(type.self(&record), argument);
}

}  // namespace rt
