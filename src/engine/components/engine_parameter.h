#pragma once

#include "runtime/core/type.h"

namespace rt {
class SceneObject;
}

namespace vald::engine {

// A named value of a template: {"_Name": "pace", "_Type": "Float", "_Float": 1.5}
class EngineParameter {
  RT_STRUCT(EngineParameter)
 public:
  enum class Type { Bool, Int, Float, String, SceneObject, SceneObjectList };
  RT_NESTED_ENUM(Type, Bool, Int, Float, String, SceneObject, SceneObjectList)
  using SceneObjects = std::vector<rt::Ref<rt::SceneObject>>;

  std::string _Name;
  Type _Type = Type::Bool;
  bool _Bool = false;
  int _Int = 0;
  float _Float = 0;
  std::string _String;
  rt::Ref<rt::SceneObject> _SceneObject;
  SceneObjects _SceneObjectList;

  const std::string& name() const { return _Name; }
  Type paramType() const { return _Type; }
  bool boolValue() const { return _Bool; }
  int intValue() const { return _Int; }
  float floatValue() const { return _Float; }
  const std::string& stringValue() const { return _String; }
  rt::Value value() const;  // the member that _Type names; a list is boxed
};

}  // namespace vald::engine
