#pragma once

#include "runtime/scene/component.h"

namespace rt {

class Scene;

// Position, rotation, scale, parent and children. Every scene object has one.
class Transform : public Component {
  RT_CLASS(Transform, Component)
 public:
  Transform* parent() const { return m_parent; }
  std::size_t childCount() const { return m_children.size(); }
  Transform& child(std::size_t index) const { return *m_children[index]; }
  const std::vector<Transform*>& children() const { return m_children; }
  Transform& root();
  int siblingIndex() const;
  void SetSiblingIndex(int index);  // for a root: its index in the scene
  // Keeps either the place in the world, or the local position, rotation and scale.
  void SetParent(Transform* parent, bool keepWorldTransform = true);
  bool IsChildOf(const Transform& ancestor) const;  // also true for itself

  Vec3 localPosition() const { return m_position; }
  Quat localRotation() const { return m_rotation; }
  Vec3 localScale() const { return m_scale; }
  void SetLocalPosition(Vec3 position);
  void SetLocalRotation(Quat rotation);
  void SetLocalScale(Vec3 scale);

  Vec3 position() const;
  Quat rotation() const;
  Vec3 scale() const;  // exact unless a rotated parent is scaled unevenly
  void SetPosition(Vec3 position);
  void SetRotation(Quat rotation);
  void SetPlace(Vec3 position, Quat rotation);

  Vec3 forward() const { return rotation() * kForward; }
  Vec3 up() const { return rotation() * kUp; }
  Vec3 right() const { return rotation() * kRight; }
  void SetForward(Vec3 direction);  // ignored when it has no length
  void LookAt(Vec3 point) { SetForward(point - position()); }

  const Matrix4& matrix() const;  // local to world
  Vec3 ToWorld(Vec3 local) const { return matrix().TransformPoint(local); }
  Vec3 ToLocal(Vec3 world) const { return matrix().Inverse().TransformPoint(world); }
  Vec3 DirectionToWorld(Vec3 local) const { return matrix().TransformDirection(local); }
  Vec3 DirectionToLocal(Vec3 world) const { return matrix().Inverse().TransformDirection(world); }

  // Changes whenever the object's place in the world does: bodies and agents compare it to notice that something has
  // moved the object.
  std::uint32_t version() const { return m_version; }
  // Changes whenever a child or a component is added, removed, reordered, enabled or disabled, here or anywhere below.
  std::uint32_t treeVersion() const { return m_treeVersion; }
  void MarkTreeChanged() {
    for (Transform* t = this; t; t = t->m_parent) ++t->m_treeVersion;
  }

 private:
  friend class SceneObject;
  friend class World;
  friend class ContentReader;
  friend class Copier;
  void SetWorld(Vec3 position, Quat rotation, Vec3 scale);
  void Changed();

  Transform* m_parent = nullptr;
  std::vector<Transform*> m_children;
  Vec3 m_position, m_scale = kOne;
  Quat m_rotation;
  mutable Matrix4 m_matrix;
  mutable bool m_matrixValid = false;
  std::uint32_t m_version = 0, m_treeVersion = 0;
};

// A thing in a scene: a name, a layer, a place and components.
class SceneObject : public Object {
  RT_CLASS(SceneObject, Object)
 public:
  ~SceneObject() override;

  const std::string& name() const { return m_name; }
  void SetName(std::string name) { m_name = std::move(name); }
  std::string path() const;              // names from the root down, joined by "/"
  int layer() const { return m_layer; }  // 0 to 31
  void SetLayer(int layer);
  std::uint32_t id() const { return m_id; }   // serial number among a peer's objects
  void ReportChanges() { m_reports = true; }  // from now on the object's components get OnObjectChanged

  Transform& transform() { return m_transform; }
  const Transform& transform() const { return m_transform; }
  SceneObject* parent() const { return m_transform.parent() ? &m_transform.parent()->object() : nullptr; }
  Scene* scene() const { return m_scene; }  // null: a template, or ended; neither runs

  bool activeSelf() const { return m_active; }
  bool activeInHierarchy() const;
  void SetActive(bool active);                      // callbacks run inside the call
  bool isDestroyed() const { return m_destroyed; }  // the object will be removed at the end of the frame

  const std::vector<std::unique_ptr<Component>>& components() const { return m_components; }
  template <class T>
  T* Get() const {  // the first of a class, base class or interface
    for (auto& component : m_components)
      if (component->alive())
        if (T* found = Cast<T>(component.get())) return found;
    if constexpr (std::is_same_v<T, Transform>) return const_cast<Transform*>(&m_transform);
    return nullptr;
  }
  template <class T>
  std::vector<T*> GetAll() const {
    std::vector<T*> result;
    if constexpr (std::is_same_v<T, Transform>) result.push_back(Get<T>());
    for (auto& component : m_components)
      if (T* found = component->alive() ? Cast<T>(component.get()) : nullptr) result.push_back(found);
    return result;
  }
  template <class T>
  T* GetInParents() const {  // itself first, up to the root
    for (const SceneObject* object = this; object; object = object->parent())
      if (T* found = object->Get<T>()) return found;
    return nullptr;
  }
  template <class T>
  T* GetInChildren(bool includeInactive = true) const {  // itself first, depth first, in order
    T* result = nullptr;
    Visit([&](const SceneObject& object) { return (result = object.Get<T>()) != nullptr; }, includeInactive);
    return result;
  }
  template <class T>
  std::vector<T*> GetAllInChildren(bool includeInactive = true) const {
    std::vector<T*> result;
    Visit(
        [&](const SceneObject& object) {
          for (T* found : object.GetAll<T>()) result.push_back(found);
          return false;
        },
        includeInactive);
    return result;
  }
  Object* As(const Type& type);              // itself, its transform or its first component, whichever is of the class
  SceneObject* Find(std::string_view path);  // "Body/Arm": below this object, by the names of children

  // Itself, then its children depth first, until `visit` returns true.
  bool Visit(const std::function<bool(SceneObject&)>& visit, bool includeInactive = true) const;

  template <class T>
  T& Add() {
    return static_cast<T&>(*Add(T::StaticType()));
  }
  Component* Add(const Type& type);  // creation callbacks run inside the call, when the object is active

  // Calls the operation `name` of every component that has it: on this object, or on it and all its ancestors, or on it
  // and all below. It is no error if none has it.
  bool Send(std::string_view name, const Value& argument = {});
  void SendUpwards(std::string_view name, const Value& argument = {});
  void Broadcast(std::string_view name, const Value& argument = {});

 private:
  friend class World;
  friend class Component;
  friend class Transform;
  friend class ContentReader;
  friend class Copier;
  SceneObject();
  void Changed();
  template <class T>
  static T* Cast(Component* component) {
    if constexpr (requires { typename T::RtSelf; })
      return component->type().Is(T::StaticType()) ? static_cast<T*>(component) : nullptr;
    else return dynamic_cast<T*>(component);
  }

  std::string m_name;
  Transform m_transform;
  std::vector<std::unique_ptr<Component>> m_components;
  Scene* m_scene = nullptr;
  std::uint32_t m_id = 0;
  std::uint32_t m_slot = 0;  // the object's index in the world's list of objects
  int m_layer = 0;
  bool m_active = true;
  bool m_activeAtRefresh = false;  // active in the hierarchy, as of the last World::Refresh
  bool m_destroyed = false;
  bool m_reports = false;
};

inline Transform& Component::transform() const {
  return m_object->transform();
}
inline const std::string& Component::name() const {
  return m_object->name();
}
template <class T>
T* Component::Get() const {
  return m_object->Get<T>();
}

}  // namespace rt
