#include "quests/nodes/condition_nodes.h"

#include <regex>

#include "foundation/log.h"
#include "game/events/fights.h"
#include "game/events/game_events.h"
#include "game/events/items.h"
#include "game/events/story.h"
#include "game/events/things.h"

RT_DESCRIBE(rpg::questsystem::ConditionNode) {}
RT_DESCRIBE(rpg::questsystem::ConditionConjunctionNode) {}
RT_DESCRIBE(rpg::questsystem::ConditionDisjunctionNode) {}
RT_DESCRIBE(rpg::questsystem::ConditionInvertNode) {}
RT_DESCRIBE(rpg::questsystem::ConditionNode_Delay) {
  type.stored("delay", &RtSelf::delay);
}
RT_DESCRIBE(rpg::questsystem::ConditionNode_GameMode) {
  type.stored("gameMode", &RtSelf::gameMode);
}
RT_DESCRIBE(rpg::questsystem::ConditionNode_Item) {
  type.stored("itemID", &RtSelf::itemID).stored("amount", &RtSelf::amount).stored("compOp", &RtSelf::compOp);
}
RT_DESCRIBE(rpg::questsystem::ConditionNode_ItemEquipped) {
  type.stored("itemID", &RtSelf::itemID);
}
RT_DESCRIBE(rpg::questsystem::ConditionNode_ObjectTrigger) {
  type.stored("triggerID", &RtSelf::triggerID).stored("objectID", &RtSelf::objectID);
}
RT_DESCRIBE(rpg::questsystem::ConditionNode_ObjectTriggerItemType) {
  type.stored("triggerID", &RtSelf::triggerID).stored("itemID", &RtSelf::itemID);
}
RT_DESCRIBE(rpg::questsystem::ConditionNode_ObjectTriggerRegex) {
  type.stored("triggerID", &RtSelf::triggerID).stored("pattern", &RtSelf::pattern);
}
RT_DESCRIBE(rpg::questsystem::ConditionNode_Variable) {
  type.stored("name", &RtSelf::name).stored("value", &RtSelf::value);
}
RT_DESCRIBE(rpg::questsystem::ConditionNode_Death) {
  type.stored("objectID", &RtSelf::objectID);
}
RT_DESCRIBE_NESTED(rpg::questsystem::ConditionNode_Death, ThisNodeState) {
  type.stored("dead", &RtSelf::dead);
}
RT_DESCRIBE(rpg::questsystem::ConditionNode_Interaction) {
  type.stored("objectID", &RtSelf::objectID);
}
RT_DESCRIBE_NESTED(rpg::questsystem::ConditionNode_Interaction, ThisNodeState) {
  type.stored("interacted", &RtSelf::interacted);
}
RT_DESCRIBE(rpg::questsystem::ConditionNode_ObjectPicked) {
  type.stored("objectID", &RtSelf::objectID);
}
RT_DESCRIBE_NESTED(rpg::questsystem::ConditionNode_ObjectPicked, ThisNodeState) {
  type.stored("picked", &RtSelf::picked);
}
RT_DESCRIBE(rpg::questsystem::ConditionNode_OnInteraction) {
  type.stored("objectID", &RtSelf::objectID);
}
RT_DESCRIBE(rpg::questsystem::ConditionNode_InterSM_State) {
  type.stored("objectID", &RtSelf::objectID).stored("state", &RtSelf::state);
}
RT_DESCRIBE(rpg::questsystem::ConditionNode_LocationEnter) {}
RT_DESCRIBE(rpg::questsystem::ConditionNode_LocationExit) {
  type.stored("toLocationID", &RtSelf::toLocationID);
}
RT_DESCRIBE(rpg::questsystem::ConditionNode_QuestEvent) {
  type.stored("eventName", &RtSelf::eventName);
}

namespace rpg::questsystem {

using game::GameEvents;

int ConditionNode::ChoosePort(const Node& asker) {
  auto* condition = asker.GetInNode<ConditionNode>(1);
  if (!condition) return 1;
  condition->Enter();
  return condition->ConsumeResult() ? 0 : 1;
}

// --- Combinations of conditions

void CombiningConditionNode::OnInit(const NodeState*) {
  m_subnodes.clear();
  for (Node* node : inNodes())
    if (auto* condition = dynamic_cast<ConditionNode*>(node)) m_subnodes.push_back(condition);
}

bool CombiningConditionNode::OnEnter() {
  for (ConditionNode* node : m_subnodes) node->Enter();
  return true;
}

bool CombiningConditionNode::OnUpdate(float dt) {
  for (ConditionNode* node : m_subnodes) node->Update(dt);
  return false;
}

std::string_view CombiningConditionNode::objectPointerID() const {
  auto open = std::ranges::find_if_not(m_subnodes, &ConditionNode::conditionResult);
  return open == m_subnodes.end() ? std::string_view() : (*open)->objectPointerID();
}

bool ConditionConjunctionNode::conditionResult() const {
  return std::ranges::all_of(m_subnodes, &ConditionNode::conditionResult);
}

bool ConditionConjunctionNode::ConsumeResult() {
  return std::ranges::all_of(m_subnodes, &ConditionNode::ConsumeResult);
}

float ConditionConjunctionNode::conditionResultRelative() const {
  float sum = 0;
  for (const ConditionNode* node : m_subnodes) sum += node->conditionResultRelative();
  return m_subnodes.empty() ? 1 : sum / float(m_subnodes.size());
}

bool ConditionDisjunctionNode::conditionResult() const {
  return std::ranges::any_of(m_subnodes, &ConditionNode::conditionResult);
}

bool ConditionDisjunctionNode::ConsumeResult() {
  return std::ranges::any_of(m_subnodes, &ConditionNode::ConsumeResult);
}

std::string_view ConditionInvertNode::objectPointerID() const {
  return m_subnodes.empty() ? std::string_view() : m_subnodes[0]->objectPointerID();
}

bool ConditionInvertNode::conditionResult() const {
  return !m_subnodes.empty() && !m_subnodes[0]->conditionResult();
}

bool ConditionInvertNode::ConsumeResult() {
  return !m_subnodes.empty() && !m_subnodes[0]->ConsumeResult();
}

float ConditionInvertNode::conditionResultRelative() const {
  return m_subnodes.empty() ? 0 : 1 - m_subnodes[0]->conditionResultRelative();
}

// --- Conditions that query the game when they are read

float ConditionNode_Delay::conditionResultRelative() const {
  return delay > 0 ? std::clamp(m_time / delay, 0.0f, 1.0f) : 1;
}

bool ConditionNode_Delay::OnEnter() {
  m_time = 0;
  return true;
}

bool ConditionNode_Delay::OnUpdate(float dt) {
  m_time += dt;
  return false;
}

bool ConditionNode_Item::conditionResult() const {
  if (itemID.empty()) return false;
  int have = callbacks->getItemAmount(itemID);
  switch (compOp) {
    case CompOp::GreaterOrEqual: return have >= amount;
    case CompOp::Greater: return have > amount;
    case CompOp::Less: return have < amount;
    case CompOp::LessOrEqual: return have <= amount;
    case CompOp::Equal: return have == amount;
  }
  return false;
}

float ConditionNode_Item::conditionResultRelative() const {
  if (itemID.empty() || (compOp != CompOp::GreaterOrEqual && compOp != CompOp::Greater)) return 0;
  if (amount == 0) return ConditionNode::conditionResultRelative();
  return std::clamp(float(callbacks->getItemAmount(itemID)) / float(amount), 0.0f, 1.0f);
}

bool ConditionNode_ItemEquipped::conditionResult() const {
  return !itemID.empty() && callbacks->isItemEquipped(itemID);
}

std::string_view ConditionNode_ObjectTrigger::objectPointerID() const {
  return objectID == "hero" || callbacks->isInHand(objectID) ? triggerID : objectID;
}

bool ConditionNode_ObjectTrigger::conditionResult() const {
  return !triggerID.empty() && !objectID.empty() && callbacks->inTrigger(triggerID, objectID);
}

bool ConditionNode_ObjectTriggerItemType::conditionResult() const {
  return !triggerID.empty() && !itemID.empty() && callbacks->inTriggerItemType(triggerID, itemID);
}

QuestCallbacks::Pattern ConditionNode_ObjectTriggerRegex::Compile(const std::string& pattern) {
  try {
    return
        [regex = std::regex(pattern)](std::string_view id) { return std::regex_search(id.begin(), id.end(), regex); };
  } catch (const std::regex_error&) {
    return {};
  }
}

void ConditionNode_ObjectTriggerRegex::OnInit(const NodeState*) {
  if (triggerID.empty() || pattern.empty()) return;
  m_regex = Compile(pattern);
  if (!m_regex) vald::LOG::ErrorF("the pattern '{0}' of quest node {1} is no regular expression", pattern, nodeID);
}

bool ConditionNode_ObjectTriggerRegex::conditionResult() const {
  return m_regex && callbacks->inTriggerRegex(triggerID, m_regex);
}

bool ConditionNode_Variable::conditionResult() const {
  return !name.empty() && callbacks->getVariable(name) == value;
}

// --- Conditions that subscribe to events

void ConditionNode_Death::OnInit(const NodeState* state) {
  m_dead = ReadStateMember(&ThisNodeState::dead, state);
  if (!m_dead && !objectID.empty()) GameEvents::SubscribeForReceiver<&RtSelf::OnDead>(objectID, this);
}

void ConditionNode_Interaction::OnInit(const NodeState* state) {
  m_interacted = ReadStateMember(&ThisNodeState::interacted, state);
  if (!m_interacted && !objectID.empty()) GameEvents::SubscribeForReceiver<&RtSelf::OnInteracted>(objectID, this);
}

void ConditionNode_Interaction::OnInteracted(const ev::M2A_Interacted&) {
  m_interacted = true;
  GameEvents::Unsubscribe(this);
}

void ConditionNode_ObjectPicked::OnInit(const NodeState* state) {
  m_picked = ReadStateMember(&ThisNodeState::picked, state);
  if (!m_picked && !objectID.empty()) GameEvents::Subscribe<&RtSelf::OnPicked>(this);
}

void ConditionNode_ObjectPicked::OnPicked(const ev::M2A_ItemPicked& e) {
  if (e.data() == objectID) m_picked = true;
}

void ConditionNode_OnInteraction::OnInit(const NodeState*) {
  if (!objectID.empty()) GameEvents::SubscribeForReceiver<&RtSelf::OnInteracted>(objectID, this);
}

void ConditionNode_InterSM_State::OnInit(const NodeState*) {
  if (objectID.empty()) return;
  m_currentState = callbacks->getSMState(objectID);
  GameEvents::SubscribeForReceiver<&RtSelf::OnStateSet>(objectID, this);
}

void ConditionNode_InterSM_State::OnStateSet(const ev::M2A_SMStateSet& e) {
  m_currentState = e.data();
}

void ConditionNode_LocationEnter::OnInit(const NodeState*) {
  GameEvents::Subscribe<&RtSelf::OnLocationEnter>(this);
}

void ConditionNode_LocationExit::OnInit(const NodeState*) {
  GameEvents::Subscribe<&RtSelf::OnLocationExit>(this);
}

void ConditionNode_LocationExit::OnLocationExit(const ev::M2A_OnLocationExit& e) {
  m_exited = toLocationID.empty() || toLocationID == e.data();
}

void ConditionNode_QuestEvent::OnInit(const NodeState*) {
  if (!eventName.empty()) GameEvents::Subscribe<&RtSelf::OnQuestEvent>(this);
}

void ConditionNode_QuestEvent::OnQuestEvent(const ev::M2M_QuestEvent& e) {
  if (e.data() == eventName) m_fired = true;
}

}  // namespace rpg::questsystem
