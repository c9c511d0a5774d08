#pragma once

#include "runtime/scene/scene_object.h"

namespace rpg {

// Shows or hides an object. Null is ignored, since a template may leave parts out. A component stands for its object.
inline void Show(const rt::Ref<rt::SceneObject>& object, bool shown) {
  if (object) object->SetActive(shown);
}

template <std::derived_from<rt::Component> T>
void Show(const rt::Ref<T>& component, bool shown) {
  if (component) component->object().SetActive(shown);
}

}  // namespace rpg
