/*
 * Derives readable names for scenes, scene objects and assets, and lists the roots of the active
 * scene.
 */
#include "engine/scene_helper.h"

#include "runtime/core/files.h"
#include "runtime/scene/resources.h"

namespace vald::engine {

std::vector<std::string> SceneHelper::GetAllScenes() {
  std::vector<std::string> names;
  // A path that leaves no name is skipped, so the result can be shorter than the scene list.
  for (const std::string& path : rt::World::sceneList())
    if (std::string name = GetSceneNameFromPath(path); !name.empty()) names.push_back(std::move(name));
  return names;
}

std::string SceneHelper::GetSceneNameFromPath(std::string_view scenePath) {
  constexpr std::string_view kEnding = ".scene.json";
  // The double ending goes as a whole: "levels/Cave.scene.json" becomes "levels/Cave", and then
  // "Cave".
  if (scenePath.ends_with(kEnding)) scenePath.remove_suffix(kEnding.size());
  return std::string(rt::BaseName(scenePath));
}

std::vector<rt::SceneObject*> SceneHelper::GetAllRootOjects() {
  return rt::World::current().activeScene().roots();  // one scene is loaded at a time
}

// The first cast that fits decides. Null and objects of other kinds fail all three and give an
// empty string.
std::string EngineTools::GetFullObjectPathName(const rt::Ref<rt::Object>& obj) {
  if (auto* object = dynamic_cast<rt::SceneObject*>(obj.get())) return object->path();
  if (auto* component = dynamic_cast<rt::Component*>(obj.get())) return component->object().path();
  if (auto* asset = dynamic_cast<rt::Asset*>(obj.get())) return std::string(rt::BaseName(asset->path()));
  return {};
}

}  // namespace vald::engine
