/*
 * Runs the dialogue part of a quest graph as steps that send events to an NPC's id. A node that
 * needs the player calls AwaitNext on entry; each "next" then arrives in OnNext, whose default
 * passes the flow on, and OnLeave ends the subscription. A used start first hands its NPC to the
 * nodes behind it, because their events are addressed to m_npc. Questions, conditions and joins
 * don't wait: they pick outputs and pass the flow on.
 */
#include "quests/nodes/dialog_nodes.h"

#include "game/events/game_events.h"
#include "game/events/story.h"
#include "quests/nodes/condition_nodes.h"

RT_DESCRIBE(rpg::questsystem::DialogNode) {}
RT_DESCRIBE(rpg::questsystem::DialogStartNode) {
  type.stored("npcID", &RtSelf::npcID).stored("needInteraction", &RtSelf::needInteraction);
}
RT_DESCRIBE(rpg::questsystem::DialogEndNode) {}
RT_DESCRIBE(rpg::questsystem::DialogIfNode) {}
RT_DESCRIBE(rpg::questsystem::DialogSwitchNode) {}
RT_DESCRIBE(rpg::questsystem::DialogSpeechProviderNode) {}
RT_DESCRIBE(rpg::questsystem::DialogSpeechNode) {
  type.stored("speechID", &RtSelf::speechID).stored("hero", &RtSelf::hero);
}
RT_DESCRIBE(rpg::questsystem::DialogBranchNode) {
  type.stored("exitAfterAll", &RtSelf::exitAfterAll).stored("exitFirst", &RtSelf::exitFirst);
}
RT_DESCRIBE(rpg::questsystem::DialogBranchSpeechNode) {}
RT_DESCRIBE(rpg::questsystem::DialogBranchJoinNode) {}
RT_DESCRIBE(rpg::questsystem::DialogBranchIfNode) {}
RT_DESCRIBE(rpg::questsystem::DialogOneSpeechNode) {
  type.stored("npcID", &RtSelf::npcID);
}
RT_DESCRIBE(rpg::questsystem::DialogOneSpeechLoopedNode) {}
RT_DESCRIBE(rpg::questsystem::DialogExperienceNode) {
  type.stored("experienceID", &RtSelf::experienceID);
}
RT_DESCRIBE(rpg::questsystem::DialogGiveItemsNode) {}
RT_DESCRIBE(rpg::questsystem::DialogGiveItemNode) {
  type.stored("itemID", &RtSelf::itemID).stored("amount", &RtSelf::amount);
}

namespace rpg::questsystem {

using game::GameEvents;
namespace TQEvents = game::TQEvents;

namespace {

// Searches depth-first for one line that the hero doesn't speak. Nodes outside the dialogue and
// nodes already seen count as true, which also ends loops. The line is tested before the end,
// since a DialogOneSpeechNode is both.
bool HeroSpeaksAll(const Node* node, DialogNode::SeenNodes& seenNodes) {
  if (!dynamic_cast<const DialogNode*>(node) || !seenNodes.insert(node).second) return true;
  if (auto* speech = dynamic_cast<const DialogSpeechNode*>(node); speech && !speech->heroSpeaks()) return false;
  return DialogNode::IsDialogEndNode(node) ||
         std::ranges::all_of(node->outNodes(), [&](const Node* next) { return HeroSpeaksAll(next, seenNodes); });
}

// May recurse: a DialogBranchIfNode answers GetSpeech by calling this for the port it chooses, so
// chained conditions resolve down to one line, or to null.
DialogSpeechNode* SpeechAtPort(const Node& node, int port) {
  auto* provider = node.GetOutNode<DialogSpeechProviderNode>(port);
  return provider ? provider->GetSpeech() : nullptr;
}

}  // namespace

bool DialogNode::IsDialogStartNode(const Node* node) {
  return dynamic_cast<const DialogStartNode*>(node) || dynamic_cast<const DialogOneSpeechNode*>(node);
}

bool DialogNode::IsDialogEndNode(const Node* node) {
  return dynamic_cast<const DialogEndNode*>(node) || dynamic_cast<const DialogOneSpeechNode*>(node);
}

// Behind a start, m_npc is set only when that start is used, so before that these nodes don't
// match its NPC. A null node gives false.
bool DialogNode::IsDialogNodeOf(const Node* node, std::string_view npc) {
  auto* dialog = dynamic_cast<const DialogNode*>(node);
  return dialog && dialog->m_npc == npc;
}

// The check for a start keeps the walk from running into another dialogue that the graph leads to.
// An end still gets the NPC, which it needs for its own events, but nothing behind it does.
void DialogNode::SetNPC(const std::string& npcID, SeenNodes& seenNodes) {
  if (IsDialogStartNode(this) || !seenNodes.insert(this).second) return;
  m_npc = npcID;
  if (!IsDialogEndNode(this)) SetNPCOfNextNodes(seenNodes);
}

void DialogNode::SetNPCOfNextNodes(SeenNodes& seenNodes) {
  for (Node* node : outNodes())
    if (auto* next = dynamic_cast<DialogNode*>(node)) next->SetNPC(m_npc, seenNodes);
}

void DialogNode::SendAvailable(bool available) const {
  TQEvents::SendM2A_DialogAvailable(m_npc, {nodeID, available});
}

void DialogNode::AwaitNext() {
  m_awaitsNext = true;
  GameEvents::SubscribeForReceiver<&DialogNode::OnDialogNext>(nodeID, this);
}

// Clearing the flag here lets nodes that never waited skip the unsubscribing, and lets a node that
// is entered again start afresh.
void DialogNode::OnLeave() {
  if (std::exchange(m_awaitsNext, false)) GameEvents::UnsubscribeReceiver(nodeID, this);
}

bool DialogStartNode::IsHeroMonolog() const {
  SeenNodes seenNodes;
  return HeroSpeaksAll(this, seenNodes);
}

bool DialogStartNode::OnEnter() {
  SendAvailable(true);
  if (needInteraction) TQEvents::SendM2A_DialogNeedTalk(npcID, true);
  AwaitNext();
  return true;
}

// The NPC must be set before the flow is passed, since the next node may send to m_npc as soon as
// it is entered. A node behind two starts takes the NPC of the one used last.
void DialogStartNode::OnNext() {
  SeenNodes seenNodes;
  SetNPCOfNextNodes(seenNodes);
  PassNode();
}

bool DialogEndNode::OnEnter() {
  TQEvents::SendM2A_DialogEnd(nodeID, m_npc);
  SendAvailable(false);
  PassNode();
  return true;
}

bool DialogIfNode::OnEnter() {
  PassNode(ConditionNode::ChoosePort(*this));
  return true;
}

bool DialogSwitchNode::OnUpdate(float) {
  PassNode();
  return true;
}

// --- Lines and choices

void DialogSpeechNode::SendSpeech(bool branch) const {
  // A hero's line goes to the NPC's id as well; only actorID tells who speaks. Ask heroSpeaks(),
  // not the field: DialogBranchSpeechNode overrides the method and leaves `hero` alone.
  std::string actor = heroSpeaks() ? TQEvents::DialogSpeechParams::HERO_ID : m_npc;
  TQEvents::SendM2A_DialogSetSpeech(m_npc, {.actorID = actor, .text = speechID, .senderID = nodeID, .branch = branch});
}

// Without a text id the entry is refused, and nothing is sent or awaited. Subscribing comes before
// sending, so that even an immediate answer to the line finds the node listening.
bool DialogSpeechNode::OnEnter() {
  if (speechID.empty()) return false;
  AwaitNext();
  SendSpeech();
  return true;
}

// Shows the question and opens its answers in the same step. For example, with lines on ports 0, 1
// and 4, an exit on 3 and answer 0 already passed, `offered` becomes {1, 4}, then {1, 4, 3}, or
// {3, 1, 4} with exitFirst. With exitAfterAll it stays {1, 4} until those are passed too, and then
// is {3}.
bool DialogBranchNode::OnEnter() {
  SendSpeech(/*branch=*/true);
  std::vector<int> offered;
  bool someChosen = false;
  for (int port = 0; port < SPEECH_COUNT; ++port) {
    const DialogSpeechNode* option = port == SPEECH_EXIT ? nullptr : SpeechAtPort(*this, port);
    if (!option) continue;
    // `passed` belongs to the line itself, not to the port, so an answer that several questions
    // share through a join counts as chosen in all of them.
    if (option->passed) someChosen = true;
    else offered.push_back(port);
  }
  if (SpeechAtPort(*this, SPEECH_EXIT) && (exitAfterAll ? offered.empty() : someChosen)) offered.push_back(SPEECH_EXIT);
  // Compares lines, not port numbers, so a port that leads to the exit's own line moves to the
  // front with it. The partition is stable to keep the other answers in port order.
  if (exitFirst)
    std::ranges::stable_partition(
        offered, [&](int port) { return SpeechAtPort(*this, port) == SpeechAtPort(*this, SPEECH_EXIT); });
  PassNode(offered);
  return true;
}

bool DialogBranchJoinNode::OnUpdate(float) {
  PassNode();
  return true;
}

// The port is chosen afresh on each call and once more in OnEnter, so the line that was offered is
// the one entered only while the condition stays the same.
DialogSpeechNode* DialogBranchIfNode::GetSpeech() {
  return SpeechAtPort(*this, ConditionNode::ChoosePort(*this));
}

bool DialogBranchIfNode::OnEnter() {
  PassNode(ConditionNode::ChoosePort(*this));
  return true;
}

bool DialogOneSpeechNode::OnEnter() {
  if (speechID.empty()) return false;
  AwaitNext();
  OfferDialog();
  return true;
}

// The first "next" finds the counter at 0 and shows the line; the second finds 1 and closes the
// dialogue. In a looped node OnHeard does nothing, so the subscription stays, and the counter that
// OfferDialog resets to 0 makes a third "next" show the line again.
void DialogOneSpeechNode::OnNext() {
  if (m_nextCounter++ == 0) return SendSpeech();
  OnHeard();
  TQEvents::SendM2A_DialogEnd(nodeID, npcID);
  OfferDialog();
}

void DialogOneSpeechNode::OfferDialog() {
  m_nextCounter = 0;
  SendAvailable(true);
}

// --- Rewards

// Marks the reward as given. Saves keep this mark, too: only here is a node passed, but without next nodes.
void DialogRewardNode::MarkAsGiven() {
  passed = true;
  nextNodes.reset();
}

bool DialogRewardNode::OnEnter() {
  // Being passed is not enough to skip the reward: a node passed in the usual way has next nodes,
  // and gives its reward again when the flow returns.
  if (!passed || nextNodes) return GiveReward();
  PassNode();
  return true;
}

bool DialogExperienceNode::GiveReward() {
  if (experienceID.empty()) return false;
  AwaitNext();
  TQEvents::SendM2M_QuestAddExperience(m_npc, experienceID);
  TQEvents::SendM2A_DialogSetSpeech(m_npc, {.actorID = m_npc, .senderID = nodeID, .experienceID = experienceID});
  return true;
}

// Each item takes two events, one to give it and one to show it to the NPC's listeners. The
// closing line has no text, but carries this node's id as sender. It is sent even if both inputs
// are empty.
bool DialogGiveItemsNode::GiveReward() {
  AwaitNext();
  for (int port : {1, 2}) {
    auto* item = GetInNode<DialogGiveItemNode>(port);
    if (!item) continue;
    TQEvents::SendM2M_DialogGiveItem(nodeID, {item->itemID, item->amount});
    TQEvents::SendM2A_DialogSetGiveItem(m_npc, {item->itemID, item->amount});
  }
  TQEvents::SendM2A_DialogSetSpeech(m_npc, {.actorID = m_npc, .senderID = nodeID});
  return true;
}

}  // namespace rpg::questsystem
