#include "stage/behavior_tree_params.h"

#include "runtime/tree/behavior_tree.h"
#include "stage/game_item_object.h"

RT_DESCRIBE(rpg::BehaviorTreeParams::Param) {
  RT_EDITOR(_Type, _Bool, _Int, _Float, _String, _StringList, _GameObject, _GameObjects, _Transform, _GameItemObject);
}

RT_DESCRIBE(rpg::BehaviorTreeParams) {
  RT_EDITOR(_Params);
}

namespace rpg {

rt::Value BehaviorTreeParams::Param::value() const {
  switch (_Type) {
    case Type::Bool: return _Bool;
    case Type::Int: return _Int;
    case Type::Float: return _Float;
    case Type::String: return _String;
    case Type::StringList: return rt::Value::Box(_StringList);
    case Type::GameObject: return _GameObject;
    case Type::GameObjectList: return rt::Value::Box(_GameObjects);
    case Type::Transform: return _Transform;
    case Type::GameItemObject: return _GameItemObject;
  }
  return {};
}

void BehaviorTreeParams::SetParameters(rt::BehaviorTree& tree, const Params& params) {
  for (const auto& [variable, param] : params) tree.SetVariable(variable, param.value());
}

}  // namespace rpg
