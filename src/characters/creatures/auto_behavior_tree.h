#pragma once

#include "runtime/scene/component.h"

namespace rt {
class BehaviorTree;
class TreeAsset;
}  // namespace rt
namespace vald::engine {
class VisibleActions;
}

namespace rpg::gameobject {

// Gives its object a running tree, and pauses that while the object is off or unseen. A tree always gets its first
// tick.
class AutoBehaviorTree : public rt::Component {
  RT_CLASS(AutoBehaviorTree, rt::Component)
 public:
  rt::Ref<rt::TreeAsset> _Behavior;
  bool _RunOnAwake = false;                                 // for an object without a host
  rt::Ref<vald::engine::VisibleActions> _EnableByRenderer;  // none, and online: it counts as seen

  std::function<bool()> isExecutionEnabled;  // of a host, in place of the rule above

  rt::BehaviorTree* behaviorTree() const;
  bool behaviorEnabled() const { return m_behaviorEnabled; }

  void CreateBehaviorTree();  // once
  void SetBehavior();         // starts it
  void UpdateBehaviorExecution();
  void SendEvent(std::string_view eventName);

  void OnCreate() override;
  void OnEnable() override { UpdateBehaviorExecution(); }
  void OnDisable() override { UpdateBehaviorExecution(); }

 private:
  rt::Ref<rt::BehaviorTree> m_behaviorTree;
  bool m_behaviorEnabled = false, m_visible = false;
};

}  // namespace rpg::gameobject
