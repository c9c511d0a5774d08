#pragma once

#include "runtime/scene/resources.h"
#include "runtime/scene/world.h"

namespace vald::engine {

// Loads content by path. What can't be loaded gives null and is logged as an error. For an empty path, the typed
// functions return null without logging.
class ResourceHelper {
 public:
  static rt::Object* Load(std::string_view path, const rt::Type& type, bool silent = false);
  template <class T>
  static T* Load(std::string_view path, bool silent = false) {
    return path.empty() ? nullptr : static_cast<T*>(Load(path, rt::TypeOf<T>(), silent));
  }
  static void Unload(const rt::Ref<rt::Object>& asset) { rt::Resources::Unload(asset.get()); }

  // Creates a copy of a template in the scene, and returns its object or a component on its root.
  static rt::Object* Create(std::string_view path, const rt::Type& type);
  static rt::Object* Create(std::string_view path, const rt::Type& type, rt::Vec3 position, rt::Quat rotation);
  template <class T = rt::SceneObject>
  static T* Create(std::string_view path) {
    return Copy<T>(path);
  }
  template <class T = rt::SceneObject>
  static T* Create(std::string_view path, const rt::Ref<rt::Transform>& parent) {
    return parent ? Copy<T>(path, parent.get()) : nullptr;
  }
  template <class T = rt::SceneObject>
  static T* Create(std::string_view path, rt::Vec3 position, rt::Quat rotation) {
    return Copy<T>(path, position, rotation);
  }

 private:
  template <class T, class... Place>
  static T* Copy(std::string_view path, Place... place) {
    const T* original = Load<T>(path);
    return original ? rt::World::current().Copy(*original, place...) : nullptr;
  }
};

}  // namespace vald::engine
