#pragma once

#include "quests/node.h"

namespace rpg::ev {
struct M2A_SMStateSet;
}

// The nodes that act on the game, each by sending an event.
namespace rpg::questsystem {

// Acts when it is entered, and never becomes current. It has no output.
class EffectNode : public Node {
 protected:
  explicit EffectNode(std::string_view nodeType) : Node(nodeType, 1, 0) {}

 private:
  bool OnEnter() final;
  virtual void ApplyEffect() = 0;
};

#define QUEST_EFFECT(Class, kind, member, always, send) \
  class Class : public EffectNode {                     \
    RT_CLASS(Class, Node)                               \
   public:                                              \
    std::string member;                                 \
    Class() : EffectNode(kind) {}                       \
                                                        \
   private:                                             \
    void ApplyEffect() override;                        \
  };
#include "quests/nodes/effect_table.h"

class GameObjectActivationNode : public EffectNode {
  RT_CLASS(GameObjectActivationNode, Node)
 public:
  std::string objectID;
  bool activate = false;

  GameObjectActivationNode() : EffectNode("gameObjectActivationNode") {}

 private:
  void ApplyEffect() override;
};

class VariableNode : public EffectNode {
  RT_CLASS(VariableNode, Node)
 public:
  std::string name;
  std::string value;

  VariableNode() : EffectNode("variableNode") {}

 private:
  void ApplyEffect() override;
};

// Counts a secret as found, once in a game.
class SecretFoundNode : public EffectNode {
  RT_CLASS(SecretFoundNode, Node)
 public:
  class ThisNodeState : public NodeState {
    RT_CLASS(ThisNodeState, NodeState)
   public:
    bool found = false;
  };

  bool found = false;

  SecretFoundNode() : EffectNode("secretFoundNode") {}
  std::shared_ptr<NodeState> GetState() const override { return MakeStateWith(&ThisNodeState::found, found); }

 private:
  void OnInit(const NodeState* state) override { found = ReadStateMember(&ThisNodeState::found, state); }
  void ApplyEffect() override;
};

// Takes an item from the hero in the dialogue. It is no DialogNode, since it has no NPC.
class DialogTakeItemNode : public EffectNode {
  RT_CLASS(DialogTakeItemNode, Node)
 public:
  std::string itemID;
  int amount = 0;

  DialogTakeItemNode() : EffectNode("dialogTakeItemNode") {}

 private:
  void ApplyEffect() override;
};

class ExperienceNode : public Node {
  RT_CLASS(ExperienceNode, Node)
 public:
  std::string experienceID;

  ExperienceNode() : Node("experienceNode", 1, 1) {}

 private:
  bool OnEnter() override;
};

// Sets the state of a state-machine object, unless the node knows that the object is in that state already.
class InterStateMachineNode_SetState : public Node {
  RT_CLASS(InterStateMachineNode_SetState, Node)
 public:
  std::string objectID;
  std::string state;

  InterStateMachineNode_SetState() : Node("interStateMachineSetStateNode", 1, 0) {}

 private:
  bool OnEnter() override;
  void OnStateSet(const ev::M2A_SMStateSet& e);

  bool m_initialized = false;
  std::string m_currentState;
};

}  // namespace rpg::questsystem
