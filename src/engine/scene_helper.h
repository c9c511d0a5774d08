#pragma once

#include "runtime/scene/world.h"

namespace vald::engine {

class SceneHelper {
 public:
  static std::vector<std::string> GetAllScenes();                       // the names of all that the game has, in order
  static std::string GetSceneNameFromPath(std::string_view scenePath);  // without folders and ending
  // the roots of the loaded scene, without objects that outlive it
  static std::vector<rt::SceneObject*> GetAllRootOjects();

  // The components of a class on the active scene's roots themselves, one for each root.
  template <class T>
  static std::vector<T*> GetActiveSceneRootObjects() {
    std::vector<T*> result;
    for (rt::SceneObject* root : rt::World::current().activeScene().roots())
      if (T* found = root->Get<T>()) result.push_back(found);
    return result;
  }
};

class EngineTools {
 public:
  static std::string GetFullObjectPathName(const rt::Ref<rt::Object>& obj);  // "House/Door/Handle"; an asset's name

  // All components of a class in the active scene, inactive ones too, root by root.
  template <class T>
  static std::vector<T*> GetAllObjects() {
    std::vector<T*> result;
    for (rt::SceneObject* root : rt::World::current().activeScene().roots())
      for (T* found : root->GetAllInChildren<T>()) result.push_back(found);
    return result;
  }
};

}  // namespace vald::engine
