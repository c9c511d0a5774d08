/*
 * Handles quests and the tasks that hang on their outputs. A QuestNode collects its TaskNodes at
 * Init, puts them into its own set of current nodes when entered, updates that set itself, and
 * moves on once it is empty. The tasks report their beginning and completion by events, and wait
 * either for a condition or for an interaction with an object.
 */
#include "quests/nodes/task_nodes.h"

#include "game/events/fights.h"
#include "game/events/game_events.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "quests/nodes/condition_nodes.h"

RT_DESCRIBE(rpg::questsystem::QuestNode) {
  type.stored("pointer", &QuestNode::pointer)
      .stored("arrow", &QuestNode::arrow)
      .stored("notJournal", &QuestNode::notJournal)
      .stored("description", &QuestNode::description)
      .stored("npcToPassID", &QuestNode::npcToPassID);
}
RT_DESCRIBE(rpg::questsystem::TaskNode) {
  type.stored("taskDescriptionID", &TaskNode::taskDescriptionID);
}
RT_DESCRIBE(rpg::questsystem::TaskNode_Condition) {
  type.stored("guardedID", &TaskNode_Condition::guardedID);
}
RT_DESCRIBE(rpg::questsystem::TaskNode_Interaction) {
  type.stored("objectID", &TaskNode_Interaction::objectID);
}

namespace rpg::questsystem {

using game::GameEvents;
namespace TQEvents = game::TQEvents;

// Also true for a quest without tasks.
bool QuestNode::complete() const {
  return std::ranges::all_of(m_taskNodes, &TaskNode::complete);
}

// The list is cleared first so that another Init doesn't add the tasks twice. Outputs that are no
// tasks are left out; they are not part of the quest's work.
void QuestNode::OnInit(const NodeState*) {
  m_taskNodes.clear();
  for (Node* node : outNodes())
    if (auto* task = dynamic_cast<TaskNode*>(node)) m_taskNodes.push_back(task);
}

// A quest that was passed before adds no tasks, so with none current the next update passes the
// flow straight on.
bool QuestNode::OnEnter() {
  if (passed) return true;
  for (TaskNode* task : m_taskNodes) m_tasks.AddCurrentNode(task);
  return true;
}

bool QuestNode::OnUpdate(float dt) {
  m_tasks.Update(dt);
  if (!m_tasks.currentNodes().empty()) return false;
  PassNode(0);
  return true;
}

// A task without a description runs silently: neither this event nor the one in OnCompleteTask is
// sent.
void TaskNode::OnGetTask() const {
  if (!taskDescriptionID.empty()) TQEvents::SendM2A_TaskGot(nodeID, taskDescriptionID);
}

void TaskNode::OnCompleteTask() const {
  if (!taskDescriptionID.empty()) TQEvents::SendM2A_TaskComplete(nodeID, taskDescriptionID);
}

// `passed` comes first so that a finished task stays complete when its condition no longer holds.
bool TaskNode_Condition::IsComplete() const {
  return passed || (m_condition && m_condition->conditionResult());
}

float TaskNode_Condition::GetProgress() const {
  return m_condition ? m_condition->conditionResultRelative() : 0;
}

std::string_view TaskNode_Condition::GetObjectPointerID() const {
  return m_condition ? m_condition->objectPointerID() : std::string_view();
}

void TaskNode_Condition::OnInit(const NodeState*) {
  // Stays null if input 1 has no condition, so the methods that use it check first; progress is
  // then 0 and the pointer id empty.
  m_condition = GetInNode<ConditionNode>(1);
}

// Doesn't reopen a task that was done before the save, even if the item that it asked for has been used up since.
bool TaskNode_Condition::OnEnter() {
  if (passed) return false;
  if (!guardedID.empty()) GameEvents::SubscribeForReceiver<&TaskNode_Condition::OnGuardedDead>(guardedID, this);
  OnGetTask();
  return true;
}

bool TaskNode_Condition::OnUpdate(float) {
  if (!m_condition || !m_condition->ConsumeResult()) return false;
  // A failed task is closed too, but with an empty text in place of its description. Failing
  // doesn't end the task by itself: the condition's result must come first.
  if (m_hasFailed) TQEvents::SendM2A_TaskComplete(nodeID, {});
  else OnCompleteTask();
  PassNode();
  return true;
}

bool TaskNode_Interaction::OnEnter() {
  if (passed || objectID.empty()) return false;
  GameEvents::SubscribeForReceiver<&TaskNode_Interaction::OnInteracted>(objectID, this);
  OnGetTask();
  // Covers an object that was used before the task began, for which no new event need come. It
  // stands after OnGetTask so that the task is reported as got before it is reported as complete.
  if (callbacks->isInteracted(objectID)) Complete();
  return true;
}

void TaskNode_Interaction::Complete() {
  PassNode();
  // Ends the subscription so that using the object again can't complete the task a second time.
  GameEvents::Unsubscribe(this);
  OnCompleteTask();
}

}  // namespace rpg::questsystem
