/*
 * Carries the notes on a template's objects over to its copies and uses them to look objects up by
 * path or name. Copied pointers are redirected through the copier, so that they lead into the
 * copy.
 */
#include "runtime/scene/template_notes.h"

#include "runtime/scene/copier.h"
#include "runtime/scene/scene_object.h"

namespace rt {

void TemplateNotes::InheritNotes(const TemplateNotes& original, const Copier& copier, const SceneObject& copy) {
  auto copyOf = [&](const SceneObject* object) { return static_cast<SceneObject*>(copier.CopyOf(object)); };
  for (auto& [object, known] : original.m_notes) {
    // What the template's file wrote at depth 0 has depth 1 for the file that uses the template.
    Note& note = m_notes[copyOf(object)] = known;
    ++note.depth;
    ++note.fillsDepth;
    note.inside = copyOf(note.inside);
    for (auto& [name, targets] : note.parameters)
      for (Target& target : targets) target.object = copyOf(target.object);
  }
  // The copy's root counts as written by the using file itself, so the increment above is undone
  // for it.
  m_notes[&copy].depth = 0;
}

SceneObject& TemplateNotes::ParentForNewChildren(SceneObject& object) {
  SceneObject* inside = m_notes[&object].inside;
  return inside && inside != &object ? ParentForNewChildren(*inside) : object;
}

SceneObject* TemplateNotes::FindBelow(SceneObject& object, std::string_view path) {
  if (path.empty()) return &object;
  std::string_view name = path.substr(0, path.find('/'));
  SceneObject* child = object.Find(name);
  if (!child) child = ParentForNewChildren(object).Find(name);
  // For "A/B" the rest starts at index 2. After the last name `min` gives an empty path, which
  // ends the recursion.
  return child ? FindBelow(*child, path.substr(std::min(path.size(), name.size() + 1))) : nullptr;
}

std::vector<SceneObject*> TemplateNotes::FindNamed(const SceneObject& scope, std::string_view name,
                                                   bool includeFilled) {
  std::vector<SceneObject*> found;
  int nearest = std::numeric_limits<int>::max();
  scope.Visit([&](SceneObject& object) {
    const Note& note = m_notes[&object];
    bool second = !name.empty() && note.fills == name;
    if (!second && (&object == &scope || object.name() != name)) return false;
    int depth = second ? note.fillsDepth : note.depth;
    if (depth > nearest || ((note.filled || note.memberSetExplicitly) && !includeFilled)) return false;
    // A nearer match discards the deeper ones: depths 2, 1, 1 leave the last two. Objects excluded
    // above don't lower `nearest`, so they hide nothing.
    if (depth < std::exchange(nearest, depth)) found.clear();
    found.push_back(&object);
    return false;
  });
  return found;
}

}  // namespace rt
