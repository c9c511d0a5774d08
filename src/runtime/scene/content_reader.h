#pragma once

#include "runtime/core/json.h"
#include "runtime/scene/resources.h"

namespace rt {

class Component;
class Transform;

// Makes objects and assets from one content file. A fault throws std::runtime_error, naming object and member.
class ContentReader {
 public:
  ~ContentReader();
  // `asset` is known under its path while it is read, so that templates may name each other.
  void ReadObjects(ObjectAsset& asset, const Json& json);
  void ReadAsset(Asset& asset, const Json& json);

 private:
  SceneObject& ReadObject(const Json& json, Transform* parent);
  // `inherited`: components that a template brought and that no entry has changed yet.
  void ReadComponent(SceneObject& object, std::vector<Component*>& inherited, const Json& json);
  void ReadMembers(const Type& type, void* self, const Json& json);
  void ReadValue(const Type& type, void* value, const Json& json);
  void ReadReference(const Type& type, void* value, const Json& json);
  void ResolveInner();

  struct Inner {  // a reference into this file, to be set when all objects are there
    std::string place;
    const Type* type;
    void* value;
    std::string path;
  };
  std::vector<Inner> m_inner;
  std::vector<std::string> m_place;  // where we are, for error texts
  SceneObject* m_root = nullptr;
  bool m_whole = false;

  std::string place() const;
  [[noreturn]] void Fail(const std::string& what) const;
};

}  // namespace rt
