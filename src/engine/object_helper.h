#pragma once

#include "runtime/scene/world.h"

namespace vald::engine {

// Helpers for scene objects. A component stands for its whole object, and arguments that are null or destroyed are
// ignored. Searches go depth first, in order, through inactive objects too.
class ObjectHelper {
 public:
  static void Destroy(const rt::Ref<rt::Object>& obj, float delay = 0);  // at the end of the frame, or of the delay
  static void DestroyImmediate(const rt::Ref<rt::Object>& obj);
  static void SetActiveWithChildren(const rt::Ref<rt::SceneObject>& go, bool active);

  // The object itself, or one below it. Skips inactive objects.
  static rt::SceneObject* GetChildByName(std::string_view name, const rt::Ref<rt::SceneObject>& go);
  // An object below this one, never itself.
  static rt::Transform* GetChildByName(std::string_view name, const rt::Ref<rt::Transform>& transform);
  // True also if the two are the same.
  static bool IsParent(const rt::Ref<rt::Transform>& transform, const rt::Ref<rt::Transform>& parent);

  template <class T>
  static T* GetComponentInChildren(const rt::Ref<rt::SceneObject>& go) {
    return go ? go->GetInChildren<T>() : nullptr;
  }
  template <class T>
  static T* GetComponentInParent(const rt::Ref<rt::Transform>& transform) {
    return transform ? transform->object().GetInParents<T>() : nullptr;
  }
  template <class T>
  static std::vector<T*> GetComponentsInChildren(const rt::Ref<rt::SceneObject>& go) {
    return go ? go->GetAllInChildren<T>() : std::vector<T*>();
  }
  template <class T>
  static std::vector<T*> GetComponentsInChildren(const rt::Ref<rt::Component>& component) {
    return component ? component->object().GetAllInChildren<T>() : std::vector<T*>();
  }
  // Searches each of a list of objects or components, one after the other.
  template <class T, class Element>
  static std::vector<T*> GetComponentsInChildren(const std::vector<Element>& list) {
    std::vector<T*> result;
    for (const Element& element : list)
      for (T* found : GetComponentsInChildren<T>(element)) result.push_back(found);
    return result;
  }

  // A copy of a template, given as object or as component, with the position and rotation of `place`.
  template <class T>
  static T* Instantiate(const rt::Ref<T>& original, const rt::Ref<rt::Transform>& place) {
    return original && place ? rt::World::current().Copy(*original, place->position(), place->rotation()) : nullptr;
  }
  template <class T>
  static T* Instantiate(T* original, const rt::Ref<rt::Transform>& place) {
    return Instantiate(rt::Ref<T>(original), place);
  }
};

}  // namespace vald::engine
