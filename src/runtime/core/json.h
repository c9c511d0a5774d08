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

// A JSON text as a tree that can be walked, changed and written back, its members in their order. Numbers without
// fraction or exponent are 64-bit integers, the others doubles, and stay so.
class Json {
 public:
  struct Member;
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
  Json(Object value);

  // False for a text that is no JSON; `error` then says what and where ("line 3, column 7: ...").
  static bool Parse(std::string_view text, Json& out, std::string* error = nullptr);
  std::string Write() const;  // compact

  bool isNull() const { return m_data.index() == 0; }
  template <class T>
  const T* If() const {
    return std::get_if<T>(&m_data);
  }
  template <class T>
  T* If() {
    return std::get_if<T>(&m_data);
  }

  // A member of an object by name, or null; `Path("a.b")` follows several.
  const Json* Get(std::string_view name) const;
  Json* Get(std::string_view name) { return const_cast<Json*>(std::as_const(*this).Get(name)); }
  Json* Path(std::string_view names);
  // Adds a last member; false when there is one of the name, or this is no object. Set replaces it in its place.
  bool Add(std::string name, Json value);
  void Set(std::string_view name, Json value);
  bool Remove(std::string_view name);

  bool operator==(const Json&) const;

 private:
  std::variant<std::monostate, bool, std::int64_t, double, std::string, Array, Object> m_data;
};

struct Json::Member {
  std::string name;
  Json value;
  bool operator==(const Member&) const = default;
};

inline Json::Json(Object value) : m_data(std::move(value)) {}

// How records become JSON and back: the rules of every stored form.
//
// Only stored members are written, in the order of the description, and only where they differ from their default;
// lists, maps and their elements always are. Reals keep a fraction or exponent, enumerations are numbers (as keys:
// names), bytes are Base64. Where the class isn't plain from the declaration, the first member "$type" names it.
enum class TypeTags {
  Auto,   // "$type" where the run-time class differs from the declared one, never on the outermost value
  Every,  // on every record
};

// Thrown by the afterRead hook of a shared record that stands for something unknown: the record reads as none, and the
// rest of the text is read on.
struct VoidRecord : std::runtime_error {
  using runtime_error::runtime_error;
};

// Any described value. Throws std::runtime_error, naming the place, for what cannot be stored.
std::string WriteRecord(const Type& type, const void* value, TypeTags tags);
// Reads into a value that exists; members that the text lacks get their defaults. Throws std::runtime_error, naming the
// place, for broken text, values of the wrong kind, and tags that name an unknown or unfitting class.
void ReadRecord(const Type& type, void* value, std::string_view json);
// Any value: the tagged class, or truth, number, text; lists and objects without a tag as rt::Boxed<Json>.
Value ReadAny(std::string_view json);

}  // namespace rt
