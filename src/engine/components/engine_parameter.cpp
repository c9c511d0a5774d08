#include "engine/components/engine_parameter.h"

#include "runtime/scene/scene_object.h"

RT_DESCRIBE(vald::engine::EngineParameter) {
  RT_EDITOR(_Name, _Type, _Bool, _Int, _Float, _String, _SceneObject, _SceneObjectList);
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
