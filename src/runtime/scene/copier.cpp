#include "runtime/scene/copier.h"

#include "runtime/scene/world.h"

namespace rt {

// Whether a value may still refer to the original after it was assigned.
static bool MayReferToOriginal(const Type& type) {
  switch (type.kind) {
    case Kind::Reference:
    case Kind::Shared:
    case Kind::Any: return true;
    case Kind::List:
    case Kind::Map:
    case Kind::Optional: return type.element().kind > Kind::Enum;
    case Kind::Struct:
      return std::ranges::any_of(type.members, [](auto& member) { return MayReferToOriginal(*member.type); });
    default: return false;
  }
}

SceneObject& Copier::Copy(World& world, const SceneObject& original, Scene* scene) {
  m_copies.clear();
  m_toRedirect.clear();
  SceneObject& copy = CopyTree(world, original, scene);
  std::ranges::sort(m_copies);
  // This may add further entries.
  for (std::size_t i = 0; i < m_toRedirect.size(); ++i)
    RedirectReferences(*m_toRedirect[i].first, m_toRedirect[i].second);
  return copy;
}

void Copier::Replace(const SceneObject& root, Component& old, Component& made) {
  CopyMembers(old, made);
  m_copies = {{&old, &made}};
  m_inPlace = true;
  for (Component* component : root.GetAllInChildren<Component>())
    RedirectMembers(component->type(), component->type().self(component));
  m_inPlace = false;
}

SceneObject& Copier::CopyTree(World& world, const SceneObject& original, Scene* scene) {
  SceneObject& copy = world.Make(scene);
  copy.m_name = original.m_name;
  copy.m_layer = original.m_layer;
  copy.m_active = original.m_active;
  copy.m_transform.m_position = original.m_transform.m_position;
  copy.m_transform.m_rotation = original.m_transform.m_rotation;
  copy.m_transform.m_scale = original.m_transform.m_scale;
  m_copies.emplace_back(&original, &copy);
  m_copies.emplace_back(&original.m_transform, &copy.m_transform);

  copy.m_components.reserve(original.m_components.size());
  for (auto& component : original.m_components) {
    if (!component->alive()) continue;
    std::unique_ptr<Component> made(static_cast<Component*>(component->type().create()));
    CopyMembers(*component, *made);
    m_copies.emplace_back(component.get(), made.get());
    world.Attach(copy, std::move(made));
  }
  for (const Transform* child : original.m_transform.m_children)
    world.Link(CopyTree(world, child->object(), scene).m_transform, &copy.m_transform);
  return copy;
}

void Copier::CopyMembers(Record& original, Record& copy) {
  const Type& type = original.type();
  auto* from = static_cast<const char*>(type.self(&original));
  auto* to = static_cast<char*>(type.self(&copy));
  for (const Member& member : type.members) {
    if (!(member.uses & kEditor)) continue;
    member.type->assign(to + member.offset, from + member.offset);
    if (MayReferToOriginal(*member.type)) m_toRedirect.emplace_back(member.type, to + member.offset);
  }
}

Object* Copier::CopyOf(const Object* original) const {
  auto found = std::ranges::lower_bound(m_copies, original, {}, [](auto& entry) { return entry.first; });
  return found != m_copies.end() && found->first == original ? found->second : nullptr;
}

void Copier::RedirectMembers(const Type& type, void* self) {
  for (const Member& member : type.members) RedirectReferences(*member.type, static_cast<char*>(self) + member.offset);
}

void Copier::RedirectReferences(const Type& type, void* value) {
  switch (type.kind) {
    case Kind::Reference:
      if (Object* copy = CopyOf(type.pointer->getObject(value))) type.pointer->setObject(value, copy);
      return;
    case Kind::Any: {
      auto& any = *static_cast<Value*>(value);
      auto* object = any.GetIf<Ref<Object>>();
      if (Object* copy = object ? CopyOf(object->get()) : nullptr) any = Ref<Object>(copy);
      return;
    }
    case Kind::Shared:
      if (Record* original = type.pointer->get(value); original && original->type().make) {
        if (m_inPlace) return RedirectMembers(original->type(), original->type().self(original));
        std::shared_ptr<Record> copy = original->type().make();
        CopyMembers(*original, *copy);
        type.pointer->set(value, copy);
      }
      return;
    case Kind::Struct: return RedirectMembers(type, value);
    case Kind::List:
      for (std::size_t i = 0; i < type.list->size(value); ++i)
        RedirectReferences(type.element(), type.list->at(value, i));
      return;
    case Kind::Map:
      for (std::size_t i = 0; i < type.map->size(value); ++i)
        RedirectReferences(type.element(), type.map->value(value, i));
      return;
    case Kind::Optional:
      if (void* held = type.optional->get(value)) RedirectReferences(type.element(), held);
      return;
    default: return;
  }
}

}  // namespace rt
