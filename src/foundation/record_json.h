#pragma once

#include "runtime/core/json.h"

namespace vald {

// Described values as JSON text and back, by the rules of runtime/core/json.h. Nothing is thrown: a failure is one
// error line, "ToJSON:" or "FromJSON:" with the reason, and gives none. Callable from any thread.

// Any described value, for the length of a call: a record, a std::shared_ptr to one, a container, or rt::Value.
struct RecordView {
  RecordView(const rt::Type& type, const void* value) : type(&type), value(value) {}
  template <class T>
  RecordView(const T& record) : type(&rt::TypeOf<T>()), value(&record) {
    if constexpr (std::is_base_of_v<rt::Record, T>) {  // all of it, also when it is of a derived class
      type = &record.type();
      value = type->self(const_cast<T*>(&record));
    }
  }

  // In stored forms a class is named only where the declaration doesn't tell it; a value of any kind names all.
  rt::TypeTags storedTags() const { return type->kind == rt::Kind::Any ? rt::TypeTags::Every : rt::TypeTags::Auto; }

  const rt::Type* type;
  const void* value;
};

std::string ToJSON(RecordView record, rt::TypeTags tags = rt::TypeTags::Auto);  // none is the empty text
bool FromJSON(const rt::Type& type, void* value, std::string_view json);  // false also for the empty text, silently

// What can be none when a T is read: records come in a std::shared_ptr, rt::Value as itself, the rest in an optional.
template <class T>
using Loaded = std::conditional_t<std::is_base_of_v<rt::Record, T>, std::shared_ptr<T>,
                                  std::conditional_t<std::is_same_v<T, rt::Value>, T, std::optional<T>>>;

// What `read(type, value)` fills in; none when it answers false, however far it had got.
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
