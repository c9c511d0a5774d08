#pragma once

#include <iterator>
#include <string_view>
#include <type_traits>
#include <utility>

#include "runtime/core/object.h"

namespace vald::VALDExtensions {

// None, or an object that has been destroyed. For rt::Ref and owning pointers: a raw one can't know.
template <class Pointer>
requires(!std::is_pointer_v<Pointer>) bool IsNull(const Pointer& obj) {
  if (!obj) return true;
  if constexpr (std::is_polymorphic_v<std::remove_reference_t<decltype(*obj)>>) {
    if (auto* object = dynamic_cast<const rt::Object*>(&*obj)) return !object->alive();
  }
  return false;
}

bool IsNotNull(const auto& obj) {
  return !IsNull(obj);
}

inline bool IsNotNullOrEmpty(std::string_view s) {
  return !s.empty();
}

bool IsNullOrEmpty(const auto& array) {
  return std::empty(array);
}

void ForEach(auto&& sequence, auto action) {
  for (auto&& element : sequence) action(element);
}

// ForEach<Door>(components, [](Door* door) {...}): none stays none, another class throws std::bad_cast.
template <class T>
void ForEach(const auto& sequence, auto action) requires std::is_polymorphic_v<T> {
  for (const auto& element : sequence) action(element ? &dynamic_cast<T&>(*element) : nullptr);
}

}  // namespace vald::VALDExtensions

namespace vald::Helpers {

template <class T>
void Swap(T& a, T& b) {
  std::swap(a, b);
}

inline constexpr bool alwaysFalse = false;

}  // namespace vald::Helpers
