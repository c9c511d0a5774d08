#include "quests/quest_system.h"

#include <fmt/ranges.h>

#include <set>

#include "foundation/log.h"
#include "game/events/game_events.h"
#include "game/events/story.h"
#include "quests/nodes/dialog_nodes.h"
#include "quests/nodes/flow_nodes.h"
#include "quests/nodes/task_nodes.h"

RT_DESCRIBE(rpg::questsystem::QuestSystemState) {
  type.stored("nodeStates", &QuestSystemState::nodeStates).stored("currentNodes", &QuestSystemState::currentNodes);
}

RT_DESCRIBE(rpg::questsystem::QuestSystem) {
  type.stored("m_nodes", &QuestSystem::m_nodes).afterRead(&QuestSystem::OnDeserialized);
}

namespace rpg::questsystem {

namespace {

using vald::LOG;

bool IsPendingStart(const Node& node) {
  return !node.passed && dynamic_cast<const StartNode*>(&node);
}

bool IsInsideDialog(const Node& node) {
  return dynamic_cast<const DialogNode*>(&node) && !DialogNode::IsDialogStartNode(&node);
}

// Of two nodes with the same id, only the first is listed.
std::unordered_map<std::string_view, Node*> ByID(const std::vector<std::shared_ptr<Node>>& nodes) {
  std::unordered_map<std::string_view, Node*> byID;
  for (auto& node : nodes)
    if (!node->nodeID.empty()) byID.try_emplace(node->nodeID, node.get());
  return byID;
}

// Walks a dialogue backwards, and collects its start nodes.
struct FindStartNodeOfDialogParams {
  std::vector<Node*> startNodes;
  std::unordered_set<Node*> seeingNodes;

  void Visit(Node* node) {
    if (!dynamic_cast<DialogNode*>(node) || !seeingNodes.insert(node).second) return;
    if (DialogNode::IsDialogStartNode(node)) return startNodes.push_back(node);
    for (Node* before : node->inNodes()) Visit(before);
  }
};

// For a node of a dialogue that goes back to its start. Its rewards aren't given again, but the answers on this path
// can be chosen again: there may be no other path to what follows them.
void Rewind(Node& node, bool isCurrent) {
  auto* reward = dynamic_cast<DialogRewardNode*>(&node);
  if (reward && (reward->passed || isCurrent)) reward->MarkAsGiven();
  else if (!DialogNode::IsDialogStartNode(&node)) node.passed = false;
}

Node& RepairSavedDialog(Node& node) {
  LOG::Error("detected save on dialog");
  FindStartNodeOfDialogParams walk;
  walk.Visit(&node);
  const std::vector<Node*>& starts = walk.startNodes;
  if (starts.size() != 1) {
    LOG::LogF("unable to fix saved dialog. found {0} start nodes. current node {1}", starts.size(), node.nodeID);
    return node;
  }
  LOG::LogF("preplacing node {0} with {1}", node.nodeID, starts[0]->nodeID);
  for (Node* seen : walk.seeingNodes) Rewind(*seen, seen == &node);
  return *starts[0];
}

}  // namespace

void QuestSystem::OnDeserialized() {
  for (auto& node : m_nodes)
    if (!node || !node->in || !node->out) throw std::runtime_error("a quest node is empty, or lacks \"in\" or \"out\"");
  std::unordered_map<std::string_view, Node*> byID = ByID(m_nodes);
  for (auto& node : m_nodes) {
    for (int port = 0; const std::string& id : *node->in) node->SetIn(port++, byID[id]);
    for (int port = 0; const std::string& id : *node->out) node->SetOut(port++, byID[id]);
  }
}

void QuestSystem::Init(const QuestSystemState* state, std::shared_ptr<const Callbacks> callbacks,
                       std::string_view path) {
  m_currentNodes.Clear();
  for (auto& node : m_nodes) {
    const std::shared_ptr<NodeState>* saved = state ? state->nodeStates.Get(node->nodeID) : nullptr;
    node->Init(saved ? saved->get() : nullptr, callbacks, path);
  }
  if (state) Restore(*state);

  for (auto& node : m_nodes) {
    const QuestSystem* subquest = SubquestNode::FindSubquest(*node);
    bool runs = subquest ? subquest->underway() : IsPendingStart(*node);
    if (runs && !m_currentNodes.Contains(node.get())) m_currentNodes.AddWithoutEntering(*node);
  }
  game::GameEvents::Subscribe<&QuestSystem::OnDialogNext, &QuestSystem::OnDialogEnd>(this);
}

void QuestSystem::Restore(const QuestSystemState& state) {
  std::unordered_map<std::string_view, Node*> byID = ByID(m_nodes);
  std::set<std::string_view> unknown;
  for (auto& [id, saved] : state.nodeStates)
    if (!byID.contains(id)) unknown.insert(id);
  for (const std::string& id : state.currentNodes) {
    Node* node = byID[id];
    if (!node) unknown.insert(id);
    else m_currentNodes.AddCurrentNode(IsInsideDialog(*node) ? &RepairSavedDialog(*node) : node);
  }
  if (!unknown.empty())
    LOG::Warning(
        fmt::format("a saved quest state names nodes that its graph doesn't have: {}", fmt::join(unknown, ", ")));
}

// Whether the graph has begun and isn't over. Its unpassed start nodes alone don't count: those of a subquest are
// current even before the flow has reached it.
bool QuestSystem::underway() const {
  const std::vector<Node*>& current = m_currentNodes.currentNodes();
  if (current.empty()) return false;
  return std::ranges::any_of(current, [](const Node* node) { return !IsPendingStart(*node); }) ||
         std::ranges::any_of(m_nodes, [](auto& node) { return node->passed; });
}

void QuestSystem::Update(float dt) {
  if (!m_abandonedNPC.empty()) RewindDialog(std::exchange(m_abandonedNPC, {}));
  m_currentNodes.Update(dt);
}

// Closes the player's dialogue box if the node that it waits for is no longer current: the NPC has got something new to
// say since the box opened.
void QuestSystem::OnDialogNext(const ev::M2A_DialogNext& e) {
  auto* asked = dynamic_cast<DialogNode*>(GetNode(e.receiver()));
  if (!asked || m_currentNodes.Contains(asked) || IsOnDialog()) return;
  game::TQEvents::SendM2A_DialogEnd(asked->nodeID, asked->npc());
}

void QuestSystem::OnDialogEnd(const ev::M2A_DialogEnd& e) {
  if (e.data().empty()) m_abandonedNPC = e.receiver();
}

void QuestSystem::ResetOpenDialogs() {
  for (Node* node : std::vector(m_currentNodes.currentNodes()))
    if (QuestSystem* subquest = SubquestNode::FindSubquest(*node)) subquest->ResetOpenDialogs();
    else if (IsInsideDialog(*node) && m_currentNodes.Contains(node))
      RewindDialog(static_cast<const DialogNode*>(node)->npc());
}

void QuestSystem::RewindDialog(std::string_view npc) {
  FindStartNodeOfDialogParams walk;
  for (Node* node : m_currentNodes.currentNodes())
    if (DialogNode::IsDialogNodeOf(node, npc)) walk.Visit(node);
  const std::vector<Node*>& starts = walk.startNodes;
  if (starts.empty()) return;
  for (Node* node : walk.seeingNodes) Rewind(*node, m_currentNodes.Contains(node));
  int unusedIndex = 0;
  m_currentNodes.RemoveDialogNodes(npc, unusedIndex);
  // If several starts lead to this dialogue, prefers one that has been used.
  auto used = std::ranges::find_if(starts, &Node::passed);
  m_currentNodes.AddCurrentNode(used == starts.end() ? starts[0] : *used);
}

std::shared_ptr<QuestSystemState> QuestSystem::GetState() const {
  auto state = std::make_shared<QuestSystemState>();
  for (auto& node : m_nodes) state->nodeStates[node->nodeID] = node->GetState();
  for (const Node* node : m_currentNodes.currentNodes()) state->currentNodes.push_back(node->nodeID);
  return state;
}

Node* QuestSystem::GetNode(std::string_view id) const {
  auto found = std::ranges::find(m_nodes, id, &Node::nodeID);
  return found == m_nodes.end() ? nullptr : found->get();
}

Node* QuestSystem::GetNodeInChildren(std::string_view id) const {
  for (auto& node : m_nodes) {
    if (node->nodeID == id) return node.get();
    if (const QuestSystem* subquest = SubquestNode::FindSubquest(*node))
      if (Node* found = subquest->GetNodeInChildren(id)) return found;
  }
  return nullptr;
}

bool QuestSystem::IsUnderway(const TaskNode& task) const {
  return task.receivedStatus ? task.receivedStatus->underway : IsCurrentNode(task.quest());
}

bool QuestSystem::IsOnDialog() const {
  bool onDialog = false;
  ForeachCurrentNode([&](const Node& node) { onDialog = onDialog || IsInsideDialog(node); });
  return onDialog;
}

void QuestSystem::ForeachCurrentNode(const std::function<void(Node&)>& action) const {
  for (Node* node : m_currentNodes.currentNodes()) {
    action(*node);
    if (const QuestSystem* subquest = SubquestNode::FindSubquest(*node)) subquest->ForeachCurrentNode(action);
  }
}

void QuestSystem::ForeachNode(const std::function<void(Node&)>& action) const {
  for (auto& node : m_nodes) {
    action(*node);
    if (const QuestSystem* subquest = SubquestNode::FindSubquest(*node)) subquest->ForeachNode(action);
  }
}

}  // namespace rpg::questsystem
