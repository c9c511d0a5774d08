#pragma once

#include <span>

#include "quests/quest_callbacks.h"

namespace rpg::questsystem {

// The saved state of a node. Kinds with a state class of their own leave both members unset.
class NodeState : public rt::Record {
  RT_CLASS(NodeState, rt::Record)
 public:
  bool passed = false;
  std::optional<std::vector<int>> next;
};

// One node of a quest graph. Output ports carry the flow; input ports beyond the first carry what the node reads: its
// condition, its delay, its items. A link is recorded at both of its ends.
//
//   Enter (may refuse) -> current: Update, until it is done -> Leave -> the nodes on the ports of `nextNodes`
class Node : public rt::Object, public std::enable_shared_from_this<Node> {
  RT_CLASS(Node, rt::Object)
 public:
  static constexpr int kMaxPorts = 8;

  std::string nodeID;
  std::optional<std::vector<std::string>> in, out;  // the ports as stored: node ids, "" for an empty port

  bool passed = false;                        // whether the flow has ever gone through it
  std::optional<std::vector<int>> nextNodes;  // the output ports that the node chose when it last passed, in order

  std::shared_ptr<const QuestCallbacks> callbacks;
  std::string path;  // the ids of the subquests around it, joined by "."

  std::string_view nodeType() const { return m_nodeType; }

  // Ports. One that this kind of node doesn't have reads as null, and setting it does nothing.
  const std::vector<Node*>& inNodes() const { return m_inNodes; }
  const std::vector<Node*>& outNodes() const { return m_outNodes; }
  bool terminal() const;  // no output port holds a node
  template <class T = Node>
  T* GetInNode(int index) const {
    return dynamic_cast<T*>(NodeAt(m_inNodes, index));
  }
  template <class T = Node>
  T* GetOutNode(int index) const {
    return dynamic_cast<T*>(NodeAt(m_outNodes, index));
  }
  void SetIn(int index, Node* node);
  void SetOut(int index, Node* node);

  // `state` may be null, or belong to another kind of node: then this kind's own saved member keeps its default.
  void Init(const NodeState* state, std::shared_ptr<const QuestCallbacks> questCallbacks, std::string_view questPath);
  virtual std::shared_ptr<NodeState> GetState() const;

  bool Enter();           // true if the node becomes current
  bool Update(float dt);  // true once the node is done
  void Leave() { OnLeave(); }

  // Ends the node at its next update. The flow goes on through all linked outputs, or only through `ports`.
  void PassNode();
  void PassNode(std::span<const int> ports);
  void PassNode(int port) { PassNode(std::span(&port, 1)); }

 protected:
  Node(std::string_view nodeType, int inCount, int outCount);

  virtual void OnInit(const NodeState*) {}
  virtual bool OnEnter() { return true; }
  virtual bool OnUpdate(float) { return false; }
  virtual void OnLeave() {}

  // Helpers for kinds whose state class has one member of its own.
  template <class State, class T>
  static std::shared_ptr<NodeState> MakeStateWith(T State::*member, const T& value) {
    auto state = std::make_shared<State>();
    (*state).*member = value;
    return state;
  }
  template <class State, class T>
  static T ReadStateMember(T State::*member, const NodeState* state) {
    auto* own = dynamic_cast<const State*>(state);
    return own ? own->*member : T();
  }

 private:
  static Node* NodeAt(const std::vector<Node*>& ports, int index);
  void StorePorts();

  std::string_view m_nodeType;
  std::vector<Node*> m_inNodes, m_outNodes;  // not owned: the graph owns all of its nodes
  bool m_leaveOnUpdate = false;
};

}  // namespace rpg::questsystem
