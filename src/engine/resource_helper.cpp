#include "engine/resource_helper.h"

#include "foundation/log.h"

namespace vald::engine {

template <class... Place>
static rt::Object* CopyAs(const rt::Type& type, rt::Object* original, Place... place) {
  if (auto* object = dynamic_cast<rt::SceneObject*>(original)) return rt::World::current().Copy(*object, place...);
  auto* component = dynamic_cast<rt::Component*>(original);
  rt::SceneObject* copy = component ? rt::World::current().Copy(component->object(), place...) : nullptr;
  if (!copy || !copy->alive()) return nullptr;
  for (auto& own : copy->components())
    if (own->type().Is(type)) return own.get();
  return copy->transform().type().Is(type) ? &copy->transform() : nullptr;
}

rt::Object* ResourceHelper::Load(std::string_view path, const rt::Type& type, bool silent) {
  rt::Object* resource = rt::Resources::Load(path, type);
  if (!resource && !silent) LOG::Error("unable to load resource ", path);
  return resource;
}

rt::Object* ResourceHelper::Create(std::string_view path, const rt::Type& type) {
  return CopyAs(type, Load(path, type));
}

rt::Object* ResourceHelper::Create(std::string_view path, const rt::Type& type, rt::Vec3 position, rt::Quat rotation) {
  return CopyAs(type, Load(path, type), position, rotation);
}

}  // namespace vald::engine
