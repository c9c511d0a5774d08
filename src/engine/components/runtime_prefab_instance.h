#pragma once

#include "runtime/scene/component.h"

namespace vald {

// Adds a copy of a template as its child when it is created, and then disables itself.
class RuntimePrefabInstance : public rt::Component {
  RT_CLASS(RuntimePrefabInstance, rt::Component)
 public:
  rt::Ref<rt::SceneObject> _Prefab;

  // adds the copy now; does the same for the instances inside the copy, active or not
  static void BakeInstance(RuntimePrefabInstance& pi);
  static std::function<void(rt::SceneObject&)>& onInstantiate();  // called for every copy, the innermost first

  void OnCreate() override { BakeInstance(*this); }
};

}  // namespace vald
