#pragma once

#include <unordered_map>

#include "runtime/core/type.h"

namespace rt {

class Copier;
class SceneObject;

// Information from a template's file that its objects don't store themselves. Only needed to read files that use the
// template.
class TemplateNotes {
 public:
  // The target of a parameter: a key of an object, or one member of the component with that key.
  struct Target {
    SceneObject* object;
    std::string key, member;
  };
  struct Note {
    int depth = 0;        // 0: written in the file; 1: a template brought it; 2: that one's template did...
    bool filled = false;  // the object's name has filled a member
    // The file has set the member of this name explicitly; files that use the template don't fill it by name, either.
    bool memberSetExplicitly = false;
    std::string fills;   // the member that the object fills, if its own name isn't that member's
    int fillsDepth = 0;  // like `depth`, for the file that says "fills"
    SceneObject* inside = nullptr;
    OrderedMap<std::string, std::vector<Target>> parameters;
  };

  Note& operator[](const SceneObject& object) { return m_notes[&object]; }
  // Takes over the notes of a template for the copy of it that `copier` has just made.
  void InheritNotes(const TemplateNotes& original, const Copier& copier, const SceneObject& copy);

  SceneObject& ParentForNewChildren(SceneObject& object);  // the object to which new children of `object` are added
  // "A/B"; children of its `inside` object count as its own
  SceneObject* FindBelow(SceneObject& object, std::string_view path);
  // The objects named `name` below `scope`, in order. Only those with the least `depth`: the file's own objects hide
  // those of its templates. `scope` itself is included when its "fills" is `name`.
  std::vector<SceneObject*> FindNamed(const SceneObject& scope, std::string_view name, bool includeFilled = true);

 private:
  std::unordered_map<const SceneObject*, Note> m_notes;
};

}  // namespace rt
