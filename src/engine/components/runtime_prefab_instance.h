#pragma once

#include "runtime/scene/component.h"

namespace vald {

// Adds a copy of a template as its child when it is created, and then disables itself.
class RuntimePrefabInstance : public rt::Component {
  RT_CLASS(RuntimePrefabInstance, rt::Component)
 public:
  rt::Ref<rt::SceneObject> _Prefab;

  static void BakeInstance(RuntimePrefabInstance& pi);            // also for those inside the copy, active or not
  static std::function<void(rt::SceneObject&)>& onInstantiate();  // called for every copy, the innermost first

  void OnCreate() override { BakeInstance(*this); }
};

}  // namespace vald
