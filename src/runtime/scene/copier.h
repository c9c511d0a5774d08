#pragma once

#include <utility>
#include <vector>

#include "runtime/core/type.h"

namespace rt {

class Component;
class Scene;
class SceneObject;
class World;

// Copies an object with all below it: transforms, components and those of their members that content may set.
// References within the original are redirected to the copy. Records that a member holds are copied, too. Runs no
// callbacks.
class Copier {
 public:
  // The copy belongs to `scene` (none: a template), but is not yet among its roots or below any parent.
  SceneObject& Copy(World& world, const SceneObject& original, Scene* scene);
  Object* CopyOf(const Object* original) const;  // the counterpart in the last copy; null for what wasn't part of it
  // Replaces `old` by `made`, which is of a derived class: copies its members, and redirects references to it from
  // `root` and all below.
  void Replace(const SceneObject& root, Component& old, Component& made);

 private:
  SceneObject& CopyTree(World& world, const SceneObject& original, Scene* scene);
  void CopyMembers(Record& original, Record& copy);
  void RedirectReferences(const Type& type, void* value);  // redirects references from the original to the copy
  void RedirectMembers(const Type& type, void* self);

  // Both are kept between copies, to reuse their memory.
  std::vector<std::pair<const Object*, Object*>> m_copies;
  std::vector<std::pair<const Type*, void*>> m_toRedirect;  // members that may still refer to the original
  bool m_inPlace = false;                                   // records are changed, not copied
};

}  // namespace rt
