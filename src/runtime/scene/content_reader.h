#pragma once

#include <unordered_set>

#include "runtime/scene/resources.h"
#include "runtime/scene/template_notes.h"
#include "runtime/scene/theme.h"

namespace rt {

struct Action;
class Component;
class Transform;

// Fills one asset from its content file, whose form resources.h explains. A fault throws std::runtime_error, naming
// object and member.
class ContentReader {
 public:
  ~ContentReader();
  void Read(Asset& asset, const Json& json);
  void Read(const Type& type, void* value, const Json& json);  // one value that names no object

 private:
  // --- objects: content_reader_objects.cpp
  using Components = std::vector<Component*>;
  void ReadObjects(ObjectAsset& asset, const Json& json);
  void ReadObject(const Json& json, SceneObject* parent);
  SceneObject* Brought(SceneObject& parent, const std::string& name);
  SceneObject& CopyTemplate(const Json& path);
  // `inherited`: components that the object had before and that no entry has changed yet.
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
  SceneObject* m_top = nullptr;  // the root; in a scene, the one of its objects that is being read
  bool m_ownsRoot = true;        // until the asset does
  TemplateNotes m_notes;
  std::unordered_set<const void*> m_written;  // members of components
  std::vector<SceneObject*> m_filling;        // their names have filled something, and the notes don't say so yet
  std::vector<SceneObject*> m_passedOver;     // likewise: the file has set what their names would have filled

  // --- values
  void ReadMembers(const Type& type, void* self, const Json& json);
  const Member& MemberOf(const Type& type, const std::string& name) const;
  void ReadValue(const Type& type, void* value, const Json& json);
  void ReadStruct(const Type& type, void* value, const Json& json);
  void ReadAny(Value& any, const Json& json);
  void ReadReference(const Type& type, void* value, const Json& json);
  static bool Refer(const Type& type, void* value, Object* object);
  Asset* MakeAsset(const Type& wanted, const Json& json);
  void ReadAction(Action& action, const Json& json);
  void ReadArgument(Action& action, const Json& json);
  Object* Find(const std::string& path, const Type& type);
  Object* FindInTheme(const std::string& name, const Type& type);
  Theme::Entry& ThemeEntry(const std::string& name) const;

  // What can be read only when all objects of the file are there; first references, then the calls on them.
  struct Later {
    std::string place;
    std::function<void()> read;
  };
  void Finish();
  std::vector<Later> m_references, m_actions;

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
    if (!json.If<T>()) Fail(std::string("expected ") + kind);
    return *json.If<T>();
  }
};

}  // namespace rt
