#pragma once

#include "runtime/core/json.h"

namespace vald {

// Described values as JSON text and back, by the rules of runtime/core/json.h. Nothing is thrown: a failure is one
// error line, "ToJSON:" or "FromJSON:" with the reason, and gives none. Callable from any thread.

std::string ToJSON(const rt::Type& type, const void* value, rt::TypeTags tags);
bool FromJSON(const rt::Type& type, void* value, std::string_view json);  // false also for the empty text, silently

// T is a record, a std::shared_ptr to one, a container, or rt::Value. None is the empty text.
template <class T>
std::string ToJSON(const T& value, rt::TypeTags tags = rt::TypeTags::Auto) {
  if constexpr (std::is_base_of_v<rt::Record, T>)  // all of it, also when it is of a derived class
    return ToJSON(value.type(), value.type().self(const_cast<T*>(&value)), tags);
  else return ToJSON(rt::TypeOf<T>(), &value, tags);
}

// What can be none when a T is read: records come in a std::shared_ptr, rt::Value as itself, the rest in an optional.
template <class T>
using Loaded = std::conditional_t<std::is_base_of_v<rt::Record, T>, std::shared_ptr<T>,
                                  std::conditional_t<std::is_same_v<T, rt::Value>, T, std::optional<T>>>;

template <class T>
Loaded<T> FromJSON(std::string_view json) {
  Loaded<T> value{};
  if (!FromJSON(rt::TypeOf<Loaded<T>>(), &value, json)) return {};
  return value;
}

}  // namespace vald
