#include "quests/node.h"

#include "foundation/log.h"

RT_DESCRIBE(rpg::questsystem::NodeState) {
  type.stored("passed", &NodeState::passed).stored("next", &NodeState::next);
}

RT_DESCRIBE(rpg::questsystem::Node) {
  type.stored("nodeID", &Node::nodeID).stored("in", &Node::in).stored("out", &Node::out).beforeWrite(&Node::StorePorts);
}

namespace rpg::questsystem {

Node::Node(std::string_view nodeType, int inCount, int outCount)
    : m_nodeType(nodeType), m_inNodes(inCount), m_outNodes(outCount) {}

bool Node::terminal() const {
  return std::ranges::count(m_outNodes, nullptr) == std::ssize(m_outNodes);
}

Node* Node::NodeAt(const std::vector<Node*>& ports, int index) {
  return std::size_t(index) < ports.size() ? ports[index] : nullptr;
}

void Node::SetIn(int index, Node* node) {
  if (std::size_t(index) < m_inNodes.size()) m_inNodes[index] = node;
}

void Node::SetOut(int index, Node* node) {
  if (std::size_t(index) < m_outNodes.size()) m_outNodes[index] = node;
}

void Node::StorePorts() {
  auto idsOf = [](const std::vector<Node*>& ports) {
    std::vector<std::string> ids;
    for (const Node* node : ports) ids.push_back(node ? node->nodeID : "");
    return ids;
  };
  in = idsOf(m_inNodes);
  out = idsOf(m_outNodes);
}

void Node::Init(const NodeState* state, std::shared_ptr<const QuestCallbacks> questCallbacks,
                std::string_view questPath) {
  callbacks = std::move(questCallbacks);
  path = questPath;
  if (state) {
    passed = state->passed;
    nextNodes = state->next;
  }
  if (nextNodes && std::erase_if(*nextNodes, [&](int port) { return std::size_t(port) >= m_outNodes.size(); }))
    vald::LOG::ErrorF("the saved state of quest node {0} names a port that the node doesn't have", nodeID);
  OnInit(state);
}

std::shared_ptr<NodeState> Node::GetState() const {
  auto state = std::make_shared<NodeState>();
  state->passed = passed;
  state->next = nextNodes;
  return state;
}

bool Node::Enter() {
  m_leaveOnUpdate = false;
  return OnEnter();
}

bool Node::Update(float dt) {
  return m_leaveOnUpdate || OnUpdate(dt);
}

void Node::PassNode() {
  int ports[kMaxPorts];
  std::size_t count = 0;
  for (int port = 0; port < std::ssize(m_outNodes); ++port)
    if (m_outNodes[port]) ports[count++] = port;

  bool sameAgain =
      passed && nextNodes && nextNodes->size() >= count && std::equal(ports, ports + count, nextNodes->begin());
  if (sameAgain) m_leaveOnUpdate = true;
  else PassNode(std::span(ports, count));
}

void Node::PassNode(std::span<const int> ports) {
  if (!nextNodes) nextNodes.emplace();
  nextNodes->assign(ports.begin(), ports.end());
  passed = m_leaveOnUpdate = true;
}

}  // namespace rpg::questsystem
