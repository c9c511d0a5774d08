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

// Runs a behaviour tree on its object, and pauses it while the object is inactive or off-screen. The tree's first tick
// always runs, even then.
class AutoBehaviorTree : public rt::Component {
  RT_CLASS(AutoBehaviorTree, rt::Component)
 public:
  rt::Ref<rt::TreeAsset> _Behavior;
  bool _RunOnAwake = false;  // starts the tree by itself; for objects without a CreatureHost
  rt::Ref<vald::engine::VisibleActions> _EnableByRenderer;  // null, or in an online game: always counts as visible

  std::function<bool()> isExecutionEnabled;  // set by a CreatureHost; replaces the visibility rule

  rt::BehaviorTree* behaviorTree() const;
  bool behaviorEnabled() const { return m_behaviorEnabled; }

  void CreateBehaviorTree();  // later calls do nothing
  void SetBehavior();         // starts the tree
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
