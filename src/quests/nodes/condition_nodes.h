#pragma once

#include "quests/node.h"

namespace rpg::ev {
struct M2A_Interacted;
struct M2A_ItemPicked;
struct M2A_OnLocationEnter;
struct M2A_OnLocationExit;
struct M2A_SMStateSet;
struct M2M_QuestEvent;
struct S2S_Dead;
}  // namespace rpg::ev

// Conditions. A condition is never a current node: the node on its output reads it. Some conditions query the game when
// they are read; the others subscribe to events in Init, and remember what has happened.
namespace rpg::questsystem {

class ConditionNode : public Node {
  RT_CLASS(ConditionNode, Node)
 public:
  // For display: these read the condition without changing it.
  virtual std::string_view objectPointerID() const { return {}; }
  virtual bool conditionResult() const = 0;
  virtual float conditionResultRelative() const { return conditionResult() ? 1 : 0; }

  // For the graph: also resets a condition that holds only once for each event.
  virtual bool ConsumeResult() { return conditionResult(); }

  // For a node with two outputs: enters and reads the condition on its input 1. Returns output 0 if that holds; 1 if it
  // doesn't, or if there is none.
  static int ChoosePort(const Node& asker);

 protected:
  explicit ConditionNode(std::string_view nodeType, int inCount = 0) : Node(nodeType, inCount, 1) {}
};

// --- Combinations of conditions

class CombiningConditionNode : public ConditionNode {
 public:
  std::string_view objectPointerID() const override;  // the object of the first input that doesn't hold

 protected:
  using ConditionNode::ConditionNode;

  std::vector<ConditionNode*> m_subnodes;

 private:
  void OnInit(const NodeState* state) override;
  bool OnEnter() override;
  bool OnUpdate(float dt) override;
};

class ConditionConjunctionNode : public CombiningConditionNode {
  RT_CLASS(ConditionConjunctionNode, ConditionNode)
 public:
  ConditionConjunctionNode() : CombiningConditionNode("conditionConjunctionNode", 3) {}
  bool conditionResult() const override;
  float conditionResultRelative() const override;
  bool ConsumeResult() override;
};

class ConditionDisjunctionNode : public CombiningConditionNode {
  RT_CLASS(ConditionDisjunctionNode, ConditionNode)
 public:
  ConditionDisjunctionNode() : CombiningConditionNode("conditionDisjunctionNode", 3) {}
  bool conditionResult() const override;
  bool ConsumeResult() override;
};

// False without an input.
class ConditionInvertNode : public CombiningConditionNode {
  RT_CLASS(ConditionInvertNode, ConditionNode)
 public:
  ConditionInvertNode() : CombiningConditionNode("conditionInvertNode", 1) {}
  std::string_view objectPointerID() const override;
  bool conditionResult() const override;
  float conditionResultRelative() const override;
  bool ConsumeResult() override;
};

// --- Conditions that query the game when they are read

// Holds once `delay` seconds have passed since it was entered. Its time runs only in a TriggerNode, which updates it;
// in an IfNode or a task it stands still.
class ConditionNode_Delay : public ConditionNode {
  RT_CLASS(ConditionNode_Delay, ConditionNode)
 public:
  float delay = 0;

  ConditionNode_Delay() : ConditionNode("conditionDelayNode") {}
  bool conditionResult() const override { return delay <= m_time; }
  float conditionResultRelative() const override;

 private:
  bool OnEnter() override;
  bool OnUpdate(float dt) override;

  float m_time = 0;
};

class ConditionNode_GameMode : public ConditionNode {
  RT_CLASS(ConditionNode_GameMode, ConditionNode)
 public:
  game::GameMode gameMode{};

  ConditionNode_GameMode() : ConditionNode("conditionGameModeNode") {}
  bool conditionResult() const override { return gameMode == callbacks->gameMode; }
};

class ConditionNode_Item : public ConditionNode {
  RT_CLASS(ConditionNode_Item, ConditionNode)
 public:
  enum class CompOp { GreaterOrEqual, Greater, Less, LessOrEqual, Equal };
  RT_NESTED_ENUM(CompOp, GreaterOrEqual, Greater, Less, LessOrEqual, Equal)

  std::string itemID;
  int amount = 0;
  CompOp compOp{};

  ConditionNode_Item() : ConditionNode("conditionItemNode") {}
  bool conditionResult() const override;
  float conditionResultRelative() const override;
};

class ConditionNode_ItemEquipped : public ConditionNode {
  RT_CLASS(ConditionNode_ItemEquipped, ConditionNode)
 public:
  std::string itemID;

  ConditionNode_ItemEquipped() : ConditionNode("conditionItemEquippedNode") {}
  bool conditionResult() const override;
};

class ConditionNode_ObjectTrigger : public ConditionNode {
  RT_CLASS(ConditionNode_ObjectTrigger, ConditionNode)
 public:
  std::string triggerID;
  std::string objectID;

  ConditionNode_ObjectTrigger() : ConditionNode("conditionObjectTriggerNode") {}
  // the object; or the trigger, if the object is a hero or somebody carries it
  std::string_view objectPointerID() const override;
  bool conditionResult() const override;
};

class ConditionNode_ObjectTriggerItemType : public ConditionNode {
  RT_CLASS(ConditionNode_ObjectTriggerItemType, ConditionNode)
 public:
  std::string triggerID;
  std::string itemID;

  ConditionNode_ObjectTriggerItemType() : ConditionNode("conditionObjectTriggerItemTypeNode") {}
  // The trigger, not the item: an item's id names a kind, which has no position.
  std::string_view objectPointerID() const override { return triggerID; }
  bool conditionResult() const override;
};

class ConditionNode_ObjectTriggerRegex : public ConditionNode {
  RT_CLASS(ConditionNode_ObjectTriggerRegex, ConditionNode)
 public:
  std::string triggerID;
  std::string pattern;

  ConditionNode_ObjectTriggerRegex() : ConditionNode("conditionObjectTriggerRegexNode") {}
  bool conditionResult() const override;

  static QuestCallbacks::Pattern Compile(const std::string& pattern);  // null if it isn't a valid regular expression

 private:
  void OnInit(const NodeState* state) override;

  QuestCallbacks::Pattern m_regex;
};

class ConditionNode_Variable : public ConditionNode {
  RT_CLASS(ConditionNode_Variable, ConditionNode)
 public:
  std::string name;
  std::string value;

  ConditionNode_Variable() : ConditionNode("conditionVariableNode") {}
  bool conditionResult() const override;
};

// --- Conditions that subscribe to events of one object

class ObjectConditionNode : public ConditionNode {
 public:
  std::string objectID;

  std::string_view objectPointerID() const override { return objectID; }

 protected:
  using ConditionNode::ConditionNode;
};

class ConditionNode_Death : public ObjectConditionNode {
  RT_CLASS(ConditionNode_Death, ConditionNode)
 public:
  class ThisNodeState : public NodeState {
    RT_CLASS(ThisNodeState, NodeState)
   public:
    bool dead = false;
  };

  ConditionNode_Death() : ObjectConditionNode("conditionDeathNode") {}
  bool conditionResult() const override { return m_dead; }
  std::shared_ptr<NodeState> GetState() const override { return MakeStateWith(&ThisNodeState::dead, m_dead); }

 private:
  void OnInit(const NodeState* state) override;
  void OnDead(const ev::S2S_Dead&) { m_dead = true; }

  bool m_dead = false;
};

class ConditionNode_Interaction : public ObjectConditionNode {
  RT_CLASS(ConditionNode_Interaction, ConditionNode)
 public:
  class ThisNodeState : public NodeState {
    RT_CLASS(ThisNodeState, NodeState)
   public:
    bool interacted = false;
  };

  ConditionNode_Interaction() : ObjectConditionNode("conditionInteractionNode") {}
  bool conditionResult() const override { return m_interacted; }
  std::shared_ptr<NodeState> GetState() const override {
    return MakeStateWith(&ThisNodeState::interacted, m_interacted);
  }

 private:
  void OnInit(const NodeState* state) override;
  void OnInteracted(const ev::M2A_Interacted&);

  bool m_interacted = false;
};

class ConditionNode_ObjectPicked : public ObjectConditionNode {
  RT_CLASS(ConditionNode_ObjectPicked, ConditionNode)
 public:
  class ThisNodeState : public NodeState {
    RT_CLASS(ThisNodeState, NodeState)
   public:
    bool picked = false;
  };

  ConditionNode_ObjectPicked() : ObjectConditionNode("conditionObjectPickedNode") {}
  bool conditionResult() const override { return m_picked; }
  std::shared_ptr<NodeState> GetState() const override { return MakeStateWith(&ThisNodeState::picked, m_picked); }

 private:
  void OnInit(const NodeState* state) override;
  void OnPicked(const ev::M2A_ItemPicked& e);

  bool m_picked = false;
};

// Holds once for each use of the object.
class ConditionNode_OnInteraction : public ObjectConditionNode {
  RT_CLASS(ConditionNode_OnInteraction, ConditionNode)
 public:
  ConditionNode_OnInteraction() : ObjectConditionNode("conditionOnInteractionNode") {}
  bool conditionResult() const override { return m_interacted; }
  bool ConsumeResult() override { return std::exchange(m_interacted, false); }

 private:
  void OnInit(const NodeState* state) override;
  void OnInteracted(const ev::M2A_Interacted&) { m_interacted = true; }

  bool m_interacted = false;
};

class ConditionNode_InterSM_State : public ObjectConditionNode {
  RT_CLASS(ConditionNode_InterSM_State, ConditionNode)
 public:
  std::string state;

  ConditionNode_InterSM_State() : ObjectConditionNode("conditionInterSMStateNode") {}
  bool conditionResult() const override { return m_currentState == state; }

 private:
  void OnInit(const NodeState*) override;
  void OnStateSet(const ev::M2A_SMStateSet& e);

  std::string m_currentState;
};

// --- Conditions that subscribe to events of the location. Saves don't keep what they remember.

class ConditionNode_LocationEnter : public ConditionNode {
  RT_CLASS(ConditionNode_LocationEnter, ConditionNode)
 public:
  ConditionNode_LocationEnter() : ConditionNode("conditionLocationEnterNode") {}
  bool conditionResult() const override { return m_entered; }

 private:
  void OnInit(const NodeState* state) override;
  void OnLocationEnter(const ev::M2A_OnLocationEnter&) { m_entered = true; }

  bool m_entered = false;
};

class ConditionNode_LocationExit : public ConditionNode {
  RT_CLASS(ConditionNode_LocationExit, ConditionNode)
 public:
  std::string toLocationID;  // empty: any location

  ConditionNode_LocationExit() : ConditionNode("conditionLocationExitNode") {}
  bool conditionResult() const override { return m_exited; }

 private:
  void OnInit(const NodeState* state) override;
  void OnLocationExit(const ev::M2A_OnLocationExit& e);

  bool m_exited = false;
};

class ConditionNode_QuestEvent : public ConditionNode {
  RT_CLASS(ConditionNode_QuestEvent, ConditionNode)
 public:
  std::string eventName;

  ConditionNode_QuestEvent() : ConditionNode("conditionQuestEventNode") {}
  bool conditionResult() const override { return m_fired; }

 private:
  void OnInit(const NodeState* state) override;
  void OnQuestEvent(const ev::M2M_QuestEvent& e);

  bool m_fired = false;
};

}  // namespace rpg::questsystem
