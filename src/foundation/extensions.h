#pragma once

#include <type_traits>

#include "runtime/core/object.h"

namespace vald::VALDExtensions {

// Whether a pointer is null, or its object has been destroyed. For rt::Ref and owning pointers: a raw one can't tell.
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

}  // namespace vald::VALDExtensions
