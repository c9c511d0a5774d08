/*
 * Loads resources by path and places copies of templates in the scene. Both Create functions here
 * pass the result of Load on to CopyAs, so a failed load is logged once and ends as null.
 */
#include "engine/resource_helper.h"

#include "foundation/log.h"

namespace vald::engine {

// Copies the whole object even when the original is a component, then looks up `type` on the copy.
// `place` is empty, or a position and a rotation.
template <class... Place>
static rt::Object* CopyAs(const rt::Type& type, rt::Object* original, Place... place) {
  auto* component = dynamic_cast<rt::Component*>(original);
  const rt::SceneObject* root = component ? &component->object() : dynamic_cast<rt::SceneObject*>(original);
  rt::SceneObject* copy = root ? rt::World::current().Copy(*root, place...) : nullptr;
  return copy ? copy->As(type) : nullptr;
}

rt::Object* ResourceHelper::Load(std::string_view path, const rt::Type& type, bool silent) {
  rt::Object* resource = rt::Resources::Load(path, type);
  if (!resource && !silent) LOG::ErrorF("unable to load resource {0}", path);
  return resource;
}

rt::Object* ResourceHelper::Create(std::string_view path, const rt::Type& type) {
  return CopyAs(type, Load(path, type));
}

rt::Object* ResourceHelper::Create(std::string_view path, const rt::Type& type, rt::Vec3 position, rt::Quat rotation) {
  return CopyAs(type, Load(path, type), position, rotation);
}

}  // namespace vald::engine
