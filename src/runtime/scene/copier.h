#pragma once

#include <utility>
#include <vector>

#include "runtime/core/type.h"

namespace rt {

class Component;
class Scene;
class SceneObject;
class World;

// Copies an object with all below it: places, components and what content may set in them. References into the
// original are led to the copy; records that a member holds are copied too. No callback runs.
class Copier {
 public:
  // The copy belongs to `scene` (none: a template), but is not yet among its roots or below any parent.
  SceneObject& Copy(World& world, const SceneObject& original, Scene* scene);
  Object* CopyOf(const Object* original) const;  // in the last copy; none for what wasn't part of it
  // `made`, of a derived class, takes over what `old` holds, and the references to it from `root` and all below.
  void Replace(const SceneObject& root, Component& old, Component& made);

 private:
  SceneObject& CopyTree(World& world, const SceneObject& original, Scene* scene);
  void CopyMembers(Record& original, Record& copy);
  void Untie(const Type& type, void* value);  // from the original
  void UntieMembers(const Type& type, void* self);

  // Both keep their memory from one copy to the next.
  std::vector<std::pair<const Object*, Object*>> m_copies;
  std::vector<std::pair<const Type*, void*>> m_tied;  // members that may still lead to the original
  bool m_inPlace = false;                             // records are changed, not copied
};

}  // namespace rt
