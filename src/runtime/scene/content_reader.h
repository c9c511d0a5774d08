#pragma once

#include <unordered_set>

#include "runtime/scene/resources.h"
#include "runtime/scene/template_notes.h"
#include "runtime/scene/theme.h"

namespace rt {

struct Action;
class Component;
class Transform;

// Fills one asset from its content file. resources.h describes the format. An error throws std::runtime_error with the
// names of the object and the member.
class ContentReader {
 public:
  ~ContentReader();
  void Read(Asset& asset, const Json& json);
  void Read(const Type& type, void* value, const Json& json);  // a single value without references to objects of a file

 private:
  // --- objects: content_reader_objects.cpp
  using Components = std::vector<Component*>;
  void ReadObjects(ObjectAsset& asset, const Json& json);
  void ReadObject(const Json& json, SceneObject* parent);
  SceneObject* FindFromTemplate(SceneObject& parent, const std::string& name);
  SceneObject& CopyTemplate(const Json& path);
  // `inherited`: the template's components that no key of this file has changed yet.
  void ReadKey(SceneObject& object, Components& inherited, const std::string& key, const Json& json);
  Component& ComponentFor(SceneObject& object, Components& inherited, const Type& type);
  void ReadComponentMember(Component& component, const std::string& name, const Json& json);
  void ReadParameter(SceneObject& object, const std::string& name, const Json& json);
  void DeclareParameters(const Json& json);
  TemplateNotes::Target FindTarget(const Json& json);

  Object* FindInner(std::string_view path);
  SceneObject* FindObject(SceneObject& scope, std::string_view path);
  void FillByNames(SceneObject& root);
  bool FillMembers(const Type& type, void* self, SceneObject& scope, bool isRecord);
  bool Fill(const Type& type, void* value, SceneObject& object);

  SceneObject* m_root = nullptr;
  SceneObject* m_topLevelObject = nullptr;  // the root; in a scene: the top-level object that is being read
  bool m_ownsRoot = true;                   // true until the asset owns the root
  TemplateNotes m_notes;
  std::unordered_set<const void*> m_explicitMembers;  // the component members that the file has set
  std::vector<SceneObject*> m_filledByName;  // objects that have filled a member by their name; to be marked in m_notes
  std::vector<SceneObject*> m_setExplicitly;  // likewise: objects whose member the file has set explicitly

  // --- values
  void ReadMembers(const Type& type, void* self, const Json& json);
  const Member& MemberOf(const Type& type, const std::string& name) const;
  void ReadValue(const Type& type, void* value, const Json& json);
  void ReadStruct(const Type& type, void* value, const Json& json);
  void ReadAny(Value& any, const Json& json);
  void ReadReference(const Type& type, void* value, const Json& json);
  static bool SetReference(const Type& type, void* value, Object* object);
  Asset* MakeAsset(const Type& wanted, const Json& json);
  void ReadAction(Action& action, const Json& json);
  void ReadArgument(Action& action, const Json& json);
  Object* Find(const std::string& path, const Type& type);
  Object* FindInTheme(const std::string& name, const Type& type);
  Theme::Entry& ThemeEntry(const std::string& name) const;

  // Work that must wait until all objects of the file exist: first references, then calls that are set on them.
  struct DeferredStep {
    std::string place;
    std::function<void()> read;
  };
  void Finish();
  std::vector<DeferredStep> m_references, m_actions;

  // --- where we are, for error texts
  struct Place {
    std::vector<std::string>& places;
    Place(std::vector<std::string>& all, std::string name) : places(all) { places.push_back(std::move(name)); }
    ~Place() { places.pop_back(); }
  };
  std::vector<std::string> m_place;
  std::string place() const;
  [[noreturn]] void Fail(const std::string& what) const;
  template <class T>
  const T& Expect(const Json& json, const char* kind) const {
    if (!json.GetIf<T>()) Fail(std::string("expected ") + kind);
    return *json.GetIf<T>();
  }
};

}  // namespace rt
