#pragma once

#include "runtime/core/json.h"

namespace vald {

// Converts values of any type that rt::TypeOf knows to JSON text and back, by the rules of runtime/core/json.h. Nothing
// is thrown: a failure is logged as one error, "ToJSON:" or "FromJSON:" with the reason, and the result is empty.
// Callable from any thread.

// Refers to any described value, for the length of a call: a record, a std::shared_ptr to one, a container, or
// rt::Value.
struct RecordView {
  RecordView(const rt::Type& type, const void* value) : type(&type), value(value) {}
  template <class T>
  RecordView(const T& record) : type(&rt::TypeOf<T>()), value(&record) {
    if constexpr (std::is_base_of_v<rt::Record, T>) {  // the whole object, also when its class is derived from T
      type = &record.type();
      value = type->self(const_cast<T*>(&record));
    }
  }

  // Saved texts name a class only where the declared type doesn't tell it; an rt::Value names all.
  rt::TypeTags storedTags() const { return type->kind == rt::Kind::Any ? rt::TypeTags::Every : rt::TypeTags::Auto; }

  const rt::Type* type;
  const void* value;
};

std::string ToJSON(RecordView record, rt::TypeTags tags = rt::TypeTags::Auto);  // null becomes the empty text
bool FromJSON(const rt::Type& type, void* value, std::string_view json);  // false also for the empty text, silently

// The result of reading a T, which can be empty: a std::shared_ptr for records, rt::Value as itself, an optional for
// the rest.
template <class T>
using Loaded = std::conditional_t<std::is_base_of_v<rt::Record, T>, std::shared_ptr<T>,
                                  std::conditional_t<std::is_same_v<T, rt::Value>, T, std::optional<T>>>;

// Returns what `read(type, value)` fills in, or nothing when that returns false, even if it has filled in a part.
template <class T>
Loaded<T> LoadWith(auto read) {
  Loaded<T> value{};
  if (!read(rt::TypeOf<Loaded<T>>(), &value)) return {};
  return value;
}

template <class T>
Loaded<T> FromJSON(std::string_view json) {
  return LoadWith<T>([&](const rt::Type& type, void* value) { return FromJSON(type, value, json); });
}

}  // namespace vald
