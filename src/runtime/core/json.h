#pragma once

#include <cstdint>
#include <stdexcept>
#include <string>
#include <string_view>
#include <type_traits>
#include <variant>
#include <vector>

#include "runtime/core/type.h"

namespace rt {

// A member of an object. `Value` is always Json: a template can contain a class that isn't complete yet.
template <class Value>
struct JsonMember {
  std::string name;
  Value value;
  bool operator==(const JsonMember&) const = default;
};

// A JSON text as a tree that can be read, changed and written back. Members keep their order. Numbers without fraction
// or exponent are 64-bit integers, all others are doubles, and they are written back as such.
class Json {
 public:
  using Member = JsonMember<Json>;
  using Array = std::vector<Json>;
  using Object = std::vector<Member>;

  Json() = default;  // null
  Json(std::nullptr_t) {}
  Json(bool value) : m_data(value) {}
  template <class T>
  requires(std::is_integral_v<T> && !std::is_same_v<T, bool>) Json(T value) : m_data(std::int64_t(value)) {}
  Json(double value) : m_data(value) {}
  Json(std::string value) : m_data(std::move(value)) {}
  Json(const char* value) : m_data(std::string(value)) {}
  Json(Array value) : m_data(std::move(value)) {}
  Json(Object value) : m_data(std::move(value)) {}

  // Returns false for an invalid text; `error` then says what is wrong and where ("line 3, column 7: ...").
  static bool Parse(std::string_view text, Json& out, std::string* error = nullptr);
  std::string Write() const;  // compact

  bool isNull() const { return m_data.index() == 0; }
  template <class T>
  const T* GetIf() const {
    return std::get_if<T>(&m_data);
  }
  template <class T>
  T* GetIf() {
    return std::get_if<T>(&m_data);
  }

  // A member of an object by name, or null; `Path("a.b")` follows several.
  const Json* Get(std::string_view name) const;
  Json* Get(std::string_view name) { return const_cast<Json*>(std::as_const(*this).Get(name)); }
  Json* Path(std::string_view names);
  // Add appends a member, or returns false when there is one of that name, or this isn't an object. Set replaces the
  // member of that name, or appends one.
  bool Add(std::string name, Json value);
  void Set(std::string_view name, Json value);
  bool Remove(std::string_view name);

  bool operator==(const Json&) const;

 private:
  std::variant<std::monostate, bool, std::int64_t, double, std::string, Array, Object> m_data;
};

// Serialisation: how records become JSON and back, wherever something is stored.
//
// Only stored members are written, in the order of the class description, and only if they differ from their default;
// lists, maps and their elements always are. Floating-point numbers keep a fraction or exponent, enumerators are
// numbers (as keys: names), bytes are Base64. Where the class isn't clear from the declaration, the first member
// "$type" names it.
enum class TypeTags {
  Auto,   // "$type" where the run-time class differs from the declared one, never on the outermost value
  Every,  // on every record
};

// The afterRead hook of a shared record throws this when the record stands for something unknown. The record is then
// read as null, and reading goes on.
struct UnknownRecordError : std::runtime_error {
  using runtime_error::runtime_error;
};

// Writes any described value. Throws std::runtime_error, with the member's path, for what can't be stored.
std::string WriteRecord(const Type& type, const void* value, TypeTags tags);
// Reads into an existing value; members that the text lacks get their defaults. Throws std::runtime_error, with the
// member's path, for an invalid text, for values of the wrong kind, and for a "$type" that is unknown or doesn't fit.
void ReadRecord(const Type& type, void* value, std::string_view json);
// Reads a value of any kind: a record of the class that "$type" names, a bool, a number or a text. Lists, and objects
// without "$type", become rt::Boxed<Json>.
Value ReadAny(std::string_view json);

}  // namespace rt
