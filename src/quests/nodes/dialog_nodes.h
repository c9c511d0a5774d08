#pragma once

#include <unordered_set>

#include "quests/node.h"

namespace rpg::ev {
struct M2A_DialogNext;
}

// Dialogues. The nodes don't touch the screen: they send events to the NPC's id, and each waits for an M2A_DialogNext
// that is addressed to its own node id.
//
//   start: the NPC is available -> a hero uses the NPC -> next -> a line -> next -> ... -> end
namespace rpg::questsystem {

class DialogSpeechNode;

class DialogNode : public Node {
  RT_CLASS(DialogNode, Node)
 public:
  using SeenNodes = std::unordered_set<const Node*>;

  // set by Init in a start node, and in the nodes behind it when the start is used
  const std::string& npc() const { return m_npc; }

  // Sets the NPC of this node and of those behind it, up to the dialogue's end. A start keeps its own NPC.
  void SetNPC(const std::string& npcID, SeenNodes& seenNodes);

  // A DialogOneSpeechNode is both a start and an end.
  static bool IsDialogStartNode(const Node* node);
  static bool IsDialogEndNode(const Node* node);
  static bool IsDialogNodeOf(const Node* node, std::string_view npc);  // whether it is a dialogue node of this NPC

 protected:
  explicit DialogNode(std::string_view nodeType, int inCount = 1, int outCount = 1)
      : Node(nodeType, inCount, outCount) {}

  void SetNPCOfNextNodes(SeenNodes& seenNodes);
  void SendAvailable(bool available) const;
  void AwaitNext();  // Calls OnNext at each M2A_DialogNext to this node, until the node is left.
  virtual void OnNext() { PassNode(); }

  std::string m_npc;

 private:
  void OnDialogNext(const ev::M2A_DialogNext&) { OnNext(); }
  void OnLeave() final;

  bool m_awaitsNext = false;
};

class DialogStartNode : public DialogNode {
  RT_CLASS(DialogStartNode, DialogNode)
 public:
  std::string npcID;
  bool needInteraction = false;  // a sign over the NPC invites heroes to talk

  DialogStartNode() : DialogNode("dialogStartNode") {}
  bool IsHeroMonolog() const;  // whether the hero speaks every line

 private:
  void OnInit(const NodeState*) override { m_npc = npcID; }
  bool OnEnter() override;
  void OnNext() override;
};

class DialogEndNode : public DialogNode {
  RT_CLASS(DialogEndNode, DialogNode)
 public:
  DialogEndNode() : DialogNode("dialogEndNode") {}

 private:
  bool OnEnter() override;
};

// The flow goes on through output 0 if the condition on input 1 holds, else through output 1.
class DialogIfNode : public DialogNode {
  RT_CLASS(DialogIfNode, DialogNode)
 public:
  DialogIfNode() : DialogNode("dialogIfNode", 2, 2) {}

 private:
  bool OnEnter() override;
};

class DialogSwitchNode : public DialogNode {
  RT_CLASS(DialogSwitchNode, DialogNode)
 public:
  DialogSwitchNode() : DialogNode("dialogSwitchNode", 4, 4) {}

 private:
  bool OnUpdate(float dt) override;
};

// --- Lines and choices

// Nodes that may stand on an output of a DialogBranchNode.
class DialogSpeechProviderNode : public DialogNode {
  RT_CLASS(DialogSpeechProviderNode, DialogNode)
 public:
  virtual DialogSpeechNode* GetSpeech() = 0;  // the line that this node offers as an answer; may be null

 protected:
  using DialogNode::DialogNode;
};

class DialogSpeechNode : public DialogSpeechProviderNode {
  RT_CLASS(DialogSpeechNode, DialogSpeechProviderNode)
 public:
  std::string speechID;  // a text id
  bool hero = false;     // as stored; heroSpeaks() also knows the kinds that the hero always speaks

  DialogSpeechNode() : DialogSpeechProviderNode("dialogSpeechNode") {}
  DialogSpeechNode* GetSpeech() override { return this; }
  virtual bool heroSpeaks() const { return hero; }

 protected:
  using DialogSpeechProviderNode::DialogSpeechProviderNode;
  void SendSpeech(bool branch = false) const;

 private:
  bool OnEnter() override;
};

// A question with up to six answers and an exit. It offers the answers that were never chosen; and then the exit, once
// one answer has been chosen, or with `exitAfterAll` only when no answer is left. Answers that the player doesn't pick
// stay current until the NPC's next start, question or end.
class DialogBranchNode : public DialogSpeechNode {
  RT_CLASS(DialogBranchNode, DialogSpeechNode)
 public:
  static constexpr int SPEECH_COUNT = 7;  // answers and exit
  static constexpr int SPEECH_EXIT = 3;   // the exit's output
  static constexpr int SPEECH_MAX = 3;    // answer outputs on each side of the exit

  bool exitAfterAll = false;
  // offers the exit first: for questions where a careless press on an answer would throw something away
  bool exitFirst = false;

  DialogBranchNode() : DialogSpeechNode("dialogBranchNode", 1, SPEECH_COUNT) {}

 private:
  bool OnEnter() override;
};

class DialogBranchSpeechNode : public DialogSpeechNode {
  RT_CLASS(DialogBranchSpeechNode, DialogSpeechNode)
 public:
  DialogBranchSpeechNode() : DialogSpeechNode("dialogBranchSpeechNode") {}
  bool heroSpeaks() const override { return true; }
};

// Lets several questions offer the same answer.
class DialogBranchJoinNode : public DialogSpeechProviderNode {
  RT_CLASS(DialogBranchJoinNode, DialogSpeechProviderNode)
 public:
  DialogBranchJoinNode() : DialogSpeechProviderNode("dialogBranchJoinNode", 4, 1) {}
  DialogSpeechNode* GetSpeech() override { return GetOutNode<DialogSpeechNode>(0); }

 private:
  bool OnUpdate(float dt) override;
};

// Offers the answer on output 0 when the condition on input 1 holds, else the one on output 1.
class DialogBranchIfNode : public DialogSpeechProviderNode {
  RT_CLASS(DialogBranchIfNode, DialogSpeechProviderNode)
 public:
  DialogBranchIfNode() : DialogSpeechProviderNode("dialogBranchIfNode", 2, 2) {}
  DialogSpeechNode* GetSpeech() override;

 private:
  bool OnEnter() override;
};

// A whole dialogue of one line: the first "next" shows it, the second closes it.
class DialogOneSpeechNode : public DialogSpeechNode {
  RT_CLASS(DialogOneSpeechNode, DialogSpeechNode)
 public:
  std::string npcID;

  DialogOneSpeechNode() : DialogSpeechNode("dialogOneSpeechNode") {}

 protected:
  using DialogSpeechNode::DialogSpeechNode;

 private:
  void OnInit(const NodeState*) override { m_npc = npcID; }
  bool OnEnter() override;
  void OnNext() override;
  void OfferDialog();
  virtual void OnHeard() { PassNode(); }

  int m_nextCounter = 0;
};

// Stays current after the line was heard, so that it can be heard again and again.
class DialogOneSpeechLoopedNode : public DialogOneSpeechNode {
  RT_CLASS(DialogOneSpeechLoopedNode, DialogOneSpeechNode)
 public:
  DialogOneSpeechLoopedNode() : DialogOneSpeechNode("dialogOneSpeechLoopedNode") {}

 private:
  void OnHeard() override {}
};

// --- Rewards: each is shown like a line

class DialogRewardNode : public DialogNode {
 public:
  // Call it when the dialogue breaks off, and will begin anew: then this reward is passed over.
  void MarkAsGiven();

 protected:
  using DialogNode::DialogNode;

 private:
  bool OnEnter() final;
  virtual bool GiveReward() = 0;
};

class DialogExperienceNode : public DialogRewardNode {
  RT_CLASS(DialogExperienceNode, DialogNode)
 public:
  std::string experienceID;

  DialogExperienceNode() : DialogRewardNode("dialogExperienceNode") {}

 private:
  bool GiveReward() override;
};

// Gives the items on its inputs 1 and 2.
class DialogGiveItemsNode : public DialogRewardNode {
  RT_CLASS(DialogGiveItemsNode, DialogNode)
 public:
  DialogGiveItemsNode() : DialogRewardNode("dialogGiveItemsNode", 3, 1) {}

 private:
  bool GiveReward() override;
};

class DialogGiveItemNode : public DialogNode {
  RT_CLASS(DialogGiveItemNode, DialogNode)
 public:
  std::string itemID;
  int amount = 0;

  DialogGiveItemNode() : DialogNode("dialogGiveItemNode", 0, 1) {}
};

}  // namespace rpg::questsystem
