#pragma once

#include "quests/node.h"
#include "quests/node_processor.h"

namespace rpg::ev {
struct M2A_Interacted;
struct S2S_Dead;
}  // namespace rpg::ev

// Quests and their tasks, which players see in the journal, in the list of tasks and on the map.
namespace rpg::questsystem {

class ConditionNode;
class TaskNode;

// Runs the tasks on its outputs. When none is left, the flow goes on through output 0.
class QuestNode : public Node {
  RT_CLASS(QuestNode, Node)
 public:
  bool pointer = false;     // the pointer and the map may show its tasks
  bool arrow = false;       // the arrow at the edge of the screen may show them, too
  bool notJournal = false;  // the quest's tasks are kept out of the journal
  std::string description;  // a note for writers
  std::string npcToPassID;  // the NPC to whom the quest is handed in

  QuestNode() : Node("questNode", 1, 4) {}
  const std::vector<TaskNode*>& tasks() const { return m_taskNodes; }
  bool complete() const;

 private:
  void OnInit(const NodeState* state) override;
  bool OnEnter() override;
  bool OnUpdate(float dt) override;

  std::vector<TaskNode*> m_taskNodes;
  NodeProcessor m_tasks;  // the open tasks
};

class TaskNode : public Node {
  RT_CLASS(TaskNode, Node)
 public:
  std::string taskDescriptionID;  // a text id; without one, the task is never announced

  // The part of a task's state that players see
  struct Status {
    bool underway = false;  // the task's quest is a current node
    bool complete = false;
    float progress = 0;  // 0 to 1
    std::string objectPointerID;
    bool operator==(const Status&) const = default;
  };
  // Set only on guests, whose own quests don't run: the state that the master last sent.
  std::optional<Status> receivedStatus;

  QuestNode* quest() const { return GetInNode<QuestNode>(0); }  // may be null

  // For display: these change nothing.
  bool complete() const { return receivedStatus ? receivedStatus->complete : IsComplete(); }
  float progress() const { return receivedStatus ? receivedStatus->progress : GetProgress(); }
  std::string_view objectPointerID() const {
    return receivedStatus ? receivedStatus->objectPointerID : GetObjectPointerID();
  }

 protected:
  TaskNode(std::string_view nodeType, int inCount) : Node(nodeType, inCount, 0) {}
  virtual bool IsComplete() const = 0;
  virtual float GetProgress() const = 0;
  virtual std::string_view GetObjectPointerID() const { return {}; }
  void OnGetTask() const;
  void OnCompleteTask() const;
};

// Waits for the condition on input 1. It only reads the condition and never updates it, so the time of a
// ConditionNode_Delay doesn't run there.
class TaskNode_Condition : public TaskNode {
  RT_CLASS(TaskNode_Condition, TaskNode)
 public:
  // May be empty. If this object has died by the time the condition holds, the task ends as lost.
  std::string guardedID;

  TaskNode_Condition() : TaskNode("taskConditionNode", 2) {}

 private:
  bool IsComplete() const override;
  float GetProgress() const override;
  std::string_view GetObjectPointerID() const override;
  void OnInit(const NodeState* state) override;
  bool OnEnter() override;
  bool OnUpdate(float dt) override;

  void OnGuardedDead(const ev::S2S_Dead&) { m_hasFailed = true; }

  ConditionNode* m_condition = nullptr;
  bool m_hasFailed = false;
};

// Waits until the object has been used.
class TaskNode_Interaction : public TaskNode {
  RT_CLASS(TaskNode_Interaction, TaskNode)
 public:
  std::string objectID;

  TaskNode_Interaction() : TaskNode("taskInteractionNode", 1) {}

 private:
  bool IsComplete() const override { return passed; }
  float GetProgress() const override { return passed ? 1 : 0; }
  std::string_view GetObjectPointerID() const override { return objectID; }
  bool OnEnter() override;
  void OnInteracted(const ev::M2A_Interacted&) { Complete(); }
  void Complete();
};

}  // namespace rpg::questsystem
