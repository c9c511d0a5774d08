#include "engine/components/engine_parameter.h"

#include "runtime/scene/scene_object.h"

RT_DESCRIBE(vald::engine::EngineParameter) {
  type.editor("_Name", &EngineParameter::_Name)
      .editor("_Type", &EngineParameter::_Type)
      .editor("_Bool", &EngineParameter::_Bool)
      .editor("_Int", &EngineParameter::_Int)
      .editor("_Float", &EngineParameter::_Float)
      .editor("_String", &EngineParameter::_String)
      .editor("_SceneObject", &EngineParameter::_SceneObject)
      .editor("_SceneObjectList", &EngineParameter::_SceneObjectList);
}

namespace vald::engine {

rt::Value EngineParameter::value() const {
  switch (_Type) {
    case Type::Bool: return _Bool;
    case Type::Int: return _Int;
    case Type::Float: return _Float;
    case Type::String: return _String;
    case Type::SceneObject: return rt::Ref<rt::Object>(_SceneObject);
    case Type::SceneObjectList: return rt::Value::Box(_SceneObjectList);
  }
  return {};
}

}  // namespace vald::engine
