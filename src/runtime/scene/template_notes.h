#pragma once

#include <unordered_map>

#include "runtime/core/type.h"

namespace rt {

class Copier;
class SceneObject;

// What a file says about its objects beyond what they hold. Only files that use it as a template need to know.
class TemplateNotes {
 public:
  // Where the value of a parameter goes: under a key of an object, or into one member of the component with that key.
  struct Target {
    SceneObject* object;
    std::string key, member;
  };
  struct Note {
    int depth = 0;            // 0: written in the file; 1: a template brought it; 2: that one's template did...
    bool filled = false;      // its name has filled a member
    bool passedOver = false;  // the member of its name was set otherwise, and stays so where the template is used
    std::string fills;        // a second name for that
    int fillsDepth = 0;       // of the file that gave it
    SceneObject* inside = nullptr;
    OrderedMap<std::string, std::vector<Target>> parameters;
  };

  Note& operator[](const SceneObject& object) { return m_notes[&object]; }
  // Takes over the notes of a template for the copy of it that `copier` has just made.
  void Adopt(const TemplateNotes& original, const Copier& copier, const SceneObject& copy);

  SceneObject& Inside(SceneObject& object);                        // what takes its new children
  SceneObject* Below(SceneObject& object, std::string_view path);  // "A/B"; what is inside counts as a child
  // The objects of a name below `scope`, in order; of those only the ones that are written nearest to the file. By its
  // second name, `scope` itself is found too.
  std::vector<SceneObject*> Named(const SceneObject& scope, std::string_view name, bool filledToo = true);

 private:
  std::unordered_map<const SceneObject*, Note> m_notes;
};

}  // namespace rt
