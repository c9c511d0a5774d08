#pragma once

#include "runtime/scene/component.h"

namespace vald {

// Gets a copy of a template as its child when it is created, and is disabled from then on.
class RuntimePrefabInstance : public rt::Component {
  RT_CLASS(RuntimePrefabInstance, rt::Component)
 public:
  rt::Ref<rt::SceneObject> _Prefab;

  static void BakeInstance(RuntimePrefabInstance& pi);            // also those in the copy, active or not
  static std::function<void(rt::SceneObject&)>& onInstantiate();  // told of every copy, the innermost first

  void OnCreate() override { BakeInstance(*this); }
};

}  // namespace vald
