#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>
#include <variant>

#include "runtime/core/math.h"
#include "runtime/core/object.h"

namespace rt {

// An enumerator together with its enumeration.
struct EnumValue {
  const Type* type = nullptr;
  std::int32_t number = 0;
  bool operator==(const EnumValue&) const = default;
};

template <class T>
const Type& TypeOf();  // runtime/core/type.h

// Holds a value of a type for which rt::Value has no kind: number lists, JSON trees.
template <class T>
struct Boxed final : Record {
  explicit Boxed(T v) : value(std::move(v)) {}
  T value;
};

// The type as which a Value stores a game type that is a position or rotation by another name:
//   template <> struct rt::ValueAs<rpg::game::Position> { using type = rt::Vec3; };
template <class T>
struct ValueAs {
  using type = T;
};

// One value of any kind. An empty text is stored as an empty Value.
class Value {
 public:
  using Data =
      std::variant<std::monostate, bool, std::uint8_t, std::int32_t, std::uint32_t, std::int64_t, std::uint64_t, float,
                   double, std::string, EnumValue, Vec3, Quat, std::shared_ptr<Record>, Ref<Object>>;

  Value() = default;
  Value(const Value&);
  Value(Value&&) noexcept;
  Value& operator=(const Value&);
  Value& operator=(Value&&) noexcept;
  ~Value();

  Value(std::nullptr_t) {}
  Value(std::string text);
  Value(std::shared_ptr<Record> record);
  Value(std::string_view text) : Value(std::string(text)) {}
  Value(const char* text) : Value(text ? std::string(text) : std::string()) {}
  template <class T>
  requires(std::is_enum_v<T>) Value(T value) : m_data(EnumValue{&TypeOf<T>(), std::int32_t(value)}) {}
  template <class T>
  requires(std::is_arithmetic_v<T>) Value(T value) : m_data(value) {}
  template <class T>
  requires(std::is_base_of_v<Record, T>) Value(std::shared_ptr<T> record)
      : Value(std::shared_ptr<Record>(std::move(record))) {}
  template <class T>
  requires(std::is_base_of_v<Object, T>) Value(Ref<T> object) : m_data(Ref<Object>(object)) {}
  Value(EnumValue enumerator) : m_data(enumerator) {}
  Value(Vec3 position) : m_data(position) {}
  Value(Quat rotation) : m_data(rotation) {}
  template <class T>
  requires(!std::is_same_v<typename ValueAs<T>::type, T>) Value(const T& value)
      : m_data(typename ValueAs<T>::type(value)) {}
  template <class T>
  static Value Box(T value) {
    return Value(std::make_shared<Boxed<T>>(std::move(value)));
  }

  bool empty() const { return std::holds_alternative<std::monostate>(m_data); }
  explicit operator bool() const { return !empty(); }
  const Data& data() const { return m_data; }

  // The value when it is of exactly this kind.
  template <class T>
  const T* GetIf() const {
    return std::get_if<T>(&m_data);
  }
  // The record when it is of this class or one derived from it.
  template <class T>
  std::shared_ptr<T> Shared() const {
    auto* record = GetIf<std::shared_ptr<Record>>();
    return record ? std::dynamic_pointer_cast<T>(*record) : nullptr;
  }
  template <class T>
  const T* Unbox() const {
    auto box = Shared<Boxed<T>>();
    return box ? &box->value : nullptr;
  }
  std::string_view text() const {
    auto* text = GetIf<std::string>();
    return text ? std::string_view(*text) : std::string_view();
  }

  // Converts the value to a T: from the same kind; from a 64-bit integer to a 32-bit integer (low bits) or an unsigned
  // 64-bit one; from a double to a float. Never from an integer to a float or the reverse. If it returns false, `out`
  // is a new T.
  template <class T>
  bool To(T& out) const;
  template <class T>
  T GetOr(T otherwise) const {
    T value;
    return To(value) ? value : otherwise;
  }

  bool operator==(const Value& other) const;

 private:
  Data m_data;
};

template <class T>
struct IsSharedPtr : std::false_type {};
template <class T>
struct IsSharedPtr<std::shared_ptr<T>> : std::true_type {};
template <class T>
struct IsRef : std::false_type {};
template <class T>
struct IsRef<Ref<T>> : std::true_type {};

template <class T, class Variant>
struct IsKindOf;
template <class T, class... Kinds>
struct IsKindOf<T, std::variant<Kinds...>> : std::disjunction<std::is_same<T, Kinds>...> {};

template <class T>
bool Value::To(T& out) const {
  out = T();
  if constexpr (std::is_same_v<T, Value>) {
    out = *this;
    return true;
  } else if constexpr (IsSharedPtr<T>::value) {
    out = Shared<typename T::element_type>();
    return out != nullptr;
  } else if constexpr (IsRef<T>::value) {
    auto* object = GetIf<Ref<Object>>();
    if (object) out = dynamic_cast<decltype(out.get())>(object->get());
    return bool(out);
  } else if constexpr (std::is_enum_v<T>) {
    auto* value = GetIf<EnumValue>();
    if (!value || value->type != &TypeOf<T>()) return false;
    out = T(value->number);
    return true;
  } else {
    using Kind = typename ValueAs<T>::type;
    if constexpr (IsKindOf<Kind, Data>::value) {
      if (auto* same = GetIf<Kind>()) {
        out = T(*same);
        return true;
      }
    } else if (auto* boxed = Unbox<T>()) {
      out = *boxed;
      return true;
    }
    if constexpr (std::is_same_v<T, std::int32_t> || std::is_same_v<T, std::uint32_t> ||
                  std::is_same_v<T, std::uint64_t>) {
      if (auto* wide = GetIf<std::int64_t>()) {
        out = T(*wide);
        return true;
      }
    } else if constexpr (std::is_same_v<T, float>) {
      if (auto* wide = GetIf<double>()) {
        out = float(*wide);
        return true;
      }
    }
    return false;
  }
}

}  // namespace rt
