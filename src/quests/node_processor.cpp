#include "quests/node_processor.h"

#include "foundation/log.h"
#include "game/events/story.h"
#include "quests/nodes/dialog_nodes.h"
#include "quests/nodes/flow_nodes.h"

namespace rpg::questsystem {

NodeProcessor::NodeProcessor() {
  m_currentNodes.reserve(64);
}

bool NodeProcessor::Contains(const Node* node) const {
  return std::ranges::find(m_currentNodes, node) != m_currentNodes.end();
}

bool NodeProcessor::IsCurrentNode(const Node* node) const {
  return std::ranges::any_of(m_currentNodes, [&](const Node* current) {
    const QuestSystem* subquest = SubquestNode::FindSubquest(*current);
    return current == node || (subquest && subquest->IsCurrentNode(node));
  });
}

// Iterates backwards, so that nodes which are added meanwhile lie behind the loop.
void NodeProcessor::Update(float dt) {
  m_seenNodes.clear();
  for (int i = int(m_currentNodes.size()) - 1; i >= 0; --i) {
    Node& node = *m_currentNodes[i];
    m_enteredNodes.clear();
    if (ProcessNode(node, i, dt)) EndDialogWithoutNextNode(node, i);
  }
}

bool NodeProcessor::ProcessNode(Node& node, int& i, float dt) {
  m_seenNodes.push_back(&node);
  if (!node.Update(dt)) return false;

  node.Leave();
  if (auto* end = dynamic_cast<DialogEndNode*>(&node)) RemoveDialogNodes(end->npc(), i);
  else std::erase(m_currentNodes, &node);

  // Copies the followers first: in a cycle, running them enters this node again, which overwrites `nextNodes`.
  std::array<Node*, Node::kMaxPorts> followers{};
  for (std::size_t k = 0; node.nextNodes && k < std::min(node.nextNodes->size(), followers.size()); ++k)
    followers[k] = node.GetOutNode((*node.nextNodes)[k]);
  for (Node* next : followers)
    if (AddCurrentNode(next, i) && std::ranges::count(m_seenNodes, next) == 0) ProcessNode(*next, i, dt);
  return true;
}

bool NodeProcessor::AddCurrentNode(Node* node, int& i) {
  if (!node || Contains(node) || !node->Enter()) return false;
  if (DialogNode::IsDialogStartNode(node)) LogInterruptedThread(static_cast<DialogNode&>(*node));
  if (DialogNode::IsDialogStartNode(node) || dynamic_cast<DialogBranchNode*>(node))
    RemoveDialogNodes(static_cast<DialogNode*>(node)->npc(), i);
  m_currentNodes.push_back(node);
  m_enteredNodes.push_back(node);
  return true;
}

bool NodeProcessor::AddCurrentNode(Node* node) {
  int unusedIndex = 0;
  return AddCurrentNode(node, unusedIndex);
}

// Logs which lines of an NPC are replaced by a new one: their threads end for good. A script may mean that, but if it
// doesn't, nothing else shows it. Threads don't wait for a line that is repeated.
void NodeProcessor::LogInterruptedThread(const DialogNode& start) const {
  for (const Node* node : m_currentNodes)
    if (DialogNode::IsDialogNodeOf(node, start.npc()) && !dynamic_cast<const DialogOneSpeechLoopedNode*>(node))
      vald::LOG::LogF("quest line {0} is interrupted and its thread ends: {1} says line {2} instead", node->nodeID,
                      start.npc(), start.nodeID);
}

void NodeProcessor::RemoveDialogNodes(std::string_view forNPC, int& i) {
  for (int k = int(m_currentNodes.size()) - 1; k >= 0; --k) {
    if (!DialogNode::IsDialogNodeOf(m_currentNodes[k], forNPC)) continue;
    m_currentNodes[k]->Leave();
    m_currentNodes.erase(m_currentNodes.begin() + k);
    if (k < i) --i;
  }
}

// Ends a dialogue that has moved on to neither its end nor anything that the player could answer: its box would stay
// open for good.
void NodeProcessor::EndDialogWithoutNextNode(const Node& left, int& i) {
  auto* dialog = dynamic_cast<const DialogNode*>(&left);
  if (!dialog || DialogNode::IsDialogEndNode(dialog) || dialog->npc().empty()) return;
  const std::string& npc = dialog->npc();

  bool offersAnother = false;
  for (const Node* node : m_enteredNodes) {
    if (!DialogNode::IsDialogNodeOf(node, npc)) continue;
    if (DialogNode::IsDialogStartNode(node)) offersAnother = true;
    else if (DialogNode::IsDialogEndNode(node) || Contains(node)) return;
  }
  game::TQEvents::SendM2A_DialogEnd(left.nodeID, npc);
  if (offersAnother) return;
  game::TQEvents::SendM2A_DialogAvailable(npc, {left.nodeID, false});
  RemoveDialogNodes(npc, i);
}

}  // namespace rpg::questsystem
