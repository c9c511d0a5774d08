#pragma once

#include "runtime/core/ordered_map.h"
#include "runtime/scene/component.h"

namespace rt {
class BehaviorTree;
}

namespace rpg {

namespace gameobject {
class GameItemObject;
}

// Sets variables of the behaviour tree on the same object, so that many creatures can share a tree file.
//   "rpg.BehaviorTreeParams": {"_Params": {"turnSpeed": {"_Type": "Float", "_Float": 90}}}
// Parameters that a location adds don't remove those of the creature's own template.
class BehaviorTreeParams : public rt::Component {
  RT_CLASS(BehaviorTreeParams, rt::Component)
 public:
  struct Param {
    RT_STRUCT(Param)
    enum class Type { Bool, Int, Float, String, GameObject, GameObjectList, Transform, GameItemObject, StringList };
    RT_NESTED_ENUM(Type, Bool, Int, Float, String, GameObject, GameObjectList, Transform, GameItemObject, StringList)

    Type _Type = Type::Bool;  // which of the following counts
    bool _Bool = false;
    int _Int = 0;
    float _Float = 0;
    std::string _String;
    std::vector<std::string> _StringList;
    rt::Ref<rt::SceneObject> _GameObject;
    std::vector<rt::Ref<rt::SceneObject>> _GameObjects;
    rt::Ref<rt::Transform> _Transform;
    rt::Ref<gameobject::GameItemObject> _GameItemObject;

    rt::Value value() const;
  };

  using Params = rt::OrderedMap<std::string, Param>;  // by variable

  Params _Params;

  // Ignores names that the tree doesn't declare.
  void SetParameters(rt::BehaviorTree& tree) const { SetParameters(tree, _Params); }
  static void SetParameters(rt::BehaviorTree& tree, const Params& params);
};

}  // namespace rpg
