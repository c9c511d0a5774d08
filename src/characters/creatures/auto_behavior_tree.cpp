#include "characters/creatures/auto_behavior_tree.h"

#include "engine/components/visibility.h"
#include "runtime/scene/scene_object.h"
#include "runtime/tree/behavior_tree.h"
#include "runtime/tree/tree_asset.h"
#include "shell/app.h"
#include "stage/behavior_tree_params.h"

RT_DESCRIBE(rpg::gameobject::AutoBehaviorTree) {
  RT_EDITOR(_Behavior, _RunOnAwake, _EnableByRenderer);
  RT_CALL(SendEvent);
}

namespace rpg::gameobject {

rt::BehaviorTree* AutoBehaviorTree::behaviorTree() const {
  return m_behaviorTree.get();
}

void AutoBehaviorTree::OnCreate() {
  if (!_Behavior) return;
  m_visible = !_EnableByRenderer || App::isCoop();
  if (!m_visible)
    _EnableByRenderer->onVisibleChanged.Add(this, [this](bool visible) {
      m_visible = visible;
      UpdateBehaviorExecution();
    });
  if (!_RunOnAwake) return;
  CreateBehaviorTree();
  SetBehavior();
}

void AutoBehaviorTree::CreateBehaviorTree() {
  if (m_behaviorTree) return;
  m_behaviorTree = &object().Add<rt::BehaviorTree>();
  m_behaviorTree->onStart.Add(this, [this] {
    if (auto* params = Get<BehaviorTreeParams>()) params->SetParameters(*m_behaviorTree);
  });
}

void AutoBehaviorTree::SetBehavior() {
  if (!m_behaviorTree) return;
  m_behaviorTree->Run(_Behavior.get());
  m_behaviorTree->Tick();
  m_behaviorEnabled = true;
  UpdateBehaviorExecution();
}

void AutoBehaviorTree::UpdateBehaviorExecution() {
  if (!m_behaviorTree) return;
  const bool executes = isExecutionEnabled ? isExecutionEnabled() : isRunning() && m_visible;
  if (std::exchange(m_behaviorEnabled, executes) != executes) m_behaviorTree->SetPaused(!executes);
}

void AutoBehaviorTree::SendEvent(std::string_view eventName) {
  if (m_behaviorTree) m_behaviorTree->SendEvent(eventName);
}

}  // namespace rpg::gameobject
