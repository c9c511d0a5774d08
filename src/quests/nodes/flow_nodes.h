#pragma once

#include "quests/quest_system.h"

// The nodes that steer the flow.
namespace rpg::questsystem {

class ConditionNode;

class StartNode : public Node {
  RT_CLASS(StartNode, Node)
 public:
  StartNode() : Node("startNode", 0, 1) {}

 private:
  bool OnUpdate(float dt) override;
};

// Joins and splits the flow: from any of its inputs, the flow goes on through all outputs.
class SwitchNode : public Node {
  RT_CLASS(SwitchNode, Node)
 public:
  SwitchNode() : Node("switchNode", 8, 8) {}

 private:
  bool OnUpdate(float dt) override;
};

// The flow goes on through output 0 if the condition on input 1 holds, else through output 1.
class IfNode : public Node {
  RT_CLASS(IfNode, Node)
 public:
  IfNode() : Node("ifNode", 2, 2) {}

 private:
  bool OnEnter() override;
};

// Waits for the condition on input 1.
class TriggerNode : public Node {
  RT_CLASS(TriggerNode, Node)
 public:
  TriggerNode() : Node("triggerNode", 2, 1) {}

 private:
  bool OnEnter() override;
  bool OnUpdate(float dt) override;

  ConditionNode* m_condition = nullptr;
};

// Waits for the seconds of game time that input 1 gives. After a load, the wait starts again from 0.
class DelayNode : public Node {
  RT_CLASS(DelayNode, Node)
 public:
  DelayNode() : Node("delayNode", 2, 1) {}

 private:
  bool OnEnter() override;
  bool OnUpdate(float dt) override;

  float m_delay = 0;
  float m_time = 0;
};

class FloatValueNode : public Node {
  RT_CLASS(FloatValueNode, Node)
 public:
  virtual float value() const = 0;

 protected:
  explicit FloatValueNode(std::string_view nodeType) : Node(nodeType, 0, 1) {}
};

class FloatValueNode_Constant : public FloatValueNode {
  RT_CLASS(FloatValueNode_Constant, FloatValueNode)
 public:
  float fvalue = 0;

  FloatValueNode_Constant() : FloatValueNode("floatValueConstantNode") {}
  float value() const override { return fvalue; }
};

// Runs a graph of its own, and stays current until that graph has no current nodes.
class SubquestNode : public Node {
  RT_CLASS(SubquestNode, Node)
 public:
  class SubquestNodeState : public NodeState {
    RT_CLASS(SubquestNodeState, NodeState)
   public:
    std::shared_ptr<QuestSystemState> questState;
  };

  std::string subquestID;

  SubquestNode() : Node("subquestNode", 1, 0) {}
  // null before Init; an empty graph if it can't be loaded
  QuestSystem* questSystem() const { return m_subquest.get(); }
  std::shared_ptr<NodeState> GetState() const override;

  static QuestSystem* FindSubquest(const Node& node);  // null unless `node` is a SubquestNode

 private:
  void OnInit(const NodeState* state) override;
  bool OnUpdate(float dt) override;
  std::shared_ptr<QuestSystem> LoadSubquest() const;

  std::shared_ptr<QuestSystem> m_subquest;
};

}  // namespace rpg::questsystem
