#pragma once

#include <unordered_set>

#include "runtime/scene/resources.h"

namespace rt {

struct Action;
class Component;
class Transform;

// Fills one asset from its content file. A fault throws std::runtime_error, naming object and member.
class ContentReader {
 public:
  ~ContentReader();
  void Read(Asset& asset, const Json& json);

 private:
  void ReadObjects(ObjectAsset& asset, const Json& json);
  SceneObject& ReadObject(const Json& json, Transform* parent);
  SceneObject& CopyTemplate(const Json& path);
  // `inherited`: components that a template brought and that no entry has changed yet.
  void ReadComponent(SceneObject& object, std::vector<Component*>& inherited, const Json& json);
  void ReadMembers(const Type& type, void* self, const Json& json);
  void ReadValue(const Type& type, void* value, const Json& json);
  void ReadAny(Value& any, const Json& json);
  void ReadReference(const Type& type, void* value, const Json& json);
  void ReadAction(Action& action, const Json& json);
  void ReadArgument(Action& action, const Json& json);
  Object* FindInner(std::string_view path);
  Object* Find(const std::string& path, const Type& type);

  // What can be read only when all objects of the file are there; first references, then the calls on them.
  struct Later {
    std::string place;
    std::function<void()> read;
  };
  void Finish();
  std::vector<Later> m_references, m_actions;

  std::vector<std::string> m_place;                  // where we are, for error texts
  std::unordered_set<const SceneObject*> m_brought;  // children that came with a template
  SceneObject* m_root = nullptr;
  bool m_ownsRoot = true;  // until the asset does

  std::string place() const;
  [[noreturn]] void Fail(const std::string& what) const;
};

}  // namespace rt
