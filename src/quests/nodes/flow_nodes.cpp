/*
 * Decides when and where the flow of a quest graph moves on. Nodes that wait prepare in OnEnter
 * and are polled in OnUpdate, which returns false until they pass the flow. A SubquestNode nests a
 * whole quest: it loads the graph at Init, drives it from its own updates and keeps its state
 * inside its own.
 */
#include "quests/nodes/flow_nodes.h"

#include "foundation/conversions.h"
#include "foundation/log.h"
#include "quests/nodes/condition_nodes.h"

RT_DESCRIBE(rpg::questsystem::StartNode) {}
RT_DESCRIBE(rpg::questsystem::SwitchNode) {}
RT_DESCRIBE(rpg::questsystem::IfNode) {}
RT_DESCRIBE(rpg::questsystem::TriggerNode) {}
RT_DESCRIBE(rpg::questsystem::DelayNode) {}
RT_DESCRIBE(rpg::questsystem::FloatValueNode) {}
RT_DESCRIBE(rpg::questsystem::FloatValueNode_Constant) {
  type.stored("fvalue", &FloatValueNode_Constant::fvalue);
}
RT_DESCRIBE(rpg::questsystem::SubquestNode) {
  type.stored("subquestID", &SubquestNode::subquestID);
}
RT_DESCRIBE_NESTED(rpg::questsystem::SubquestNode, SubquestNodeState) {
  type.stored("questState", &SubquestNodeState::questState);
}

namespace rpg::questsystem {

bool StartNode::OnUpdate(float) {
  PassNode();
  return true;
}

bool SwitchNode::OnUpdate(float) {
  PassNode();
  return true;
}

bool IfNode::OnEnter() {
  PassNode(ConditionNode::ChoosePort(*this));
  return true;
}

// Refuses entry without a condition; OnUpdate relies on this and uses the pointer unchecked.
bool TriggerNode::OnEnter() {
  m_condition = GetInNode<ConditionNode>(1);
  return m_condition && m_condition->Enter();
}

bool TriggerNode::OnUpdate(float dt) {
  m_condition->Update(dt);
  if (!m_condition->ConsumeResult()) return false;
  PassNode();
  return true;
}

// The length is read once, so a later change of the input doesn't affect a running wait. Without
// an input it is 0, and the first update passes the node.
bool DelayNode::OnEnter() {
  auto* delay = GetInNode<FloatValueNode>(1);
  m_delay = delay ? delay->value() : 0;
  m_time = 0;
  return true;
}

bool DelayNode::OnUpdate(float dt) {
  // With a delay of 1 and steps of 0.4, the sums are 0.4, 0.8 and 1.2, so the third update passes
  // the node.
  m_time += dt;
  if (m_time < m_delay) return false;
  PassNode();
  return true;
}

QuestSystem* SubquestNode::FindSubquest(const Node& node) {
  // Compares the exact type, so a class derived from SubquestNode would give null as well.
  return &node.type() == &StaticType() ? static_cast<const SubquestNode&>(node).questSystem() : nullptr;
}

std::shared_ptr<QuestSystem> SubquestNode::LoadSubquest() const {
  // The dots make only whole path parts match: in "main.cave", "cave" is found but "cav" is not.
  // Without this test, a quest that contains itself would go on loading copies of itself.
  bool containsItself = ("." + path + ".").find("." + subquestID + ".") != path.npos && !path.empty();
  if (auto subquest = containsItself ? nullptr : callbacks->loadQuestCallback(subquestID)) return subquest;
  vald::LOG::ErrorF("subquest '{0}' of quest node {1} {2}", subquestID, nodeID,
                    containsItself ? "contains itself" : "is missing");
  // An empty graph instead of null lets OnUpdate run as usual: it finds no current nodes and
  // passes on.
  return std::make_shared<QuestSystem>();
}

void SubquestNode::OnInit(const NodeState* state) {
  m_subquest = LoadSubquest();
  if (m_subquest->nodes().empty()) return;
  // The longer path is what the nodes inside check their own subquests against.
  m_subquest->Init(ReadStateMember(&SubquestNodeState::questState, state).get(), callbacks,
                   vald::utils::Path::MakePath(path, subquestID, '.'));
}

bool SubquestNode::OnUpdate(float dt) {
  m_subquest->Update(dt);
  if (m_subquest->currentNodeCount() > 0) return false;
  PassNode();
  return true;
}

std::shared_ptr<NodeState> SubquestNode::GetState() const {
  return MakeStateWith(&SubquestNodeState::questState, m_subquest ? m_subquest->GetState() : nullptr);
}

}  // namespace rpg::questsystem
