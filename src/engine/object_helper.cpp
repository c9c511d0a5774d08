/*
 * Destroys, activates and finds scene objects on behalf of callers that may hold an object, a
 * component or nothing. Both name searches share FindNamed and differ in where they start and
 * whether inactive objects count.
 */
#include "engine/object_helper.h"

namespace vald::engine {

// Maps a component to its object, so that destroying it removes the whole object. Null passes
// through, since a dynamic_cast of null is null.
static rt::Object* CorrectDestroingObject(rt::Object* obj) {
  auto* component = dynamic_cast<rt::Component*>(obj);
  return component ? &component->object() : obj;
}

static rt::SceneObject* FindNamed(std::string_view name, const rt::SceneObject& root, bool includeInactive) {
  rt::SceneObject* found = nullptr;
  auto check = [&](rt::SceneObject& object) {
    if (object.name() == name) found = &object;
    // True as soon as there is a match, which ends the walk, so the first match isn't replaced by
    // a later one.
    return found != nullptr;
  };
  root.Visit(check, includeInactive);
  return found;
}

void ObjectHelper::Destroy(const rt::Ref<rt::Object>& obj, float delay) {
  rt::World::current().Destroy(CorrectDestroingObject(obj.get()), delay);
}

void ObjectHelper::DestroyImmediate(const rt::Ref<rt::Object>& obj) {
  rt::World::current().DestroyImmediate(CorrectDestroingObject(obj.get()));
}

void ObjectHelper::SetActiveWithChildren(const rt::Ref<rt::SceneObject>& go, bool active) {
  if (!go) return;
  go->SetActive(active);
  for (std::size_t i = 0; go && i < go->transform().childCount(); ++i)  // a callback may destroy any of them
    SetActiveWithChildren(&go->transform().child(i).object(), active);
}

rt::SceneObject* ObjectHelper::GetChildByName(std::string_view name, const rt::Ref<rt::SceneObject>& go) {
  return go ? FindNamed(name, *go, false) : nullptr;
}

rt::Transform* ObjectHelper::GetChildByName(std::string_view name, const rt::Ref<rt::Transform>& transform) {
  if (!transform) return nullptr;
  // Starting at the children leaves the transform itself out. Each child's subtree is finished
  // before the next child, so a match deep below the first child wins over a second child of that
  // name.
  for (rt::Transform* child : transform->children())
    if (rt::SceneObject* found = FindNamed(name, child->object(), true)) return &found->transform();
  return nullptr;
}

bool ObjectHelper::IsParent(const rt::Ref<rt::Transform>& transform, const rt::Ref<rt::Transform>& parent) {
  return transform && parent && transform->IsChildOf(*parent);
}

}  // namespace vald::engine
