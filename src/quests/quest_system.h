#pragma once

#include "quests/node.h"
#include "quests/node_processor.h"

namespace rpg::ev {
struct M2A_DialogEnd;
struct M2A_DialogNext;
}  // namespace rpg::ev

namespace rpg::questsystem {

class TaskNode;

// What a save keeps of a graph: "<location>.queststate". A subquest's lies inside the state of its node.
class QuestSystemState : public rt::Record {
  RT_CLASS(QuestSystemState, rt::Record)
 public:
  rt::OrderedMap<std::string, std::shared_ptr<NodeState>> nodeStates;  // by node id
  std::vector<std::string> currentNodes;
};

// The quest graph of a location, "Locations/<location>.quest", or of one of its subquests,
// "Locations/<location>.<subquest>.quest". Writers don't write those: see script/script.h.
//
// It is read, bound once by Init, and stepped at the start of every step of the game model. Online only the master's
// runs: what its nodes send reaches everybody, and its tasks are told to the guests (net/coop_tasks.h).
//
// An M2A_DialogEnd that names no node says that the hero who was talking has gone: that dialogue goes back to its
// start, and the answers on its way are free again.
class QuestSystem : public rt::Object, public std::enable_shared_from_this<QuestSystem> {
  RT_CLASS(QuestSystem, rt::Object)
 public:
  using Callbacks = QuestCallbacks;

  QuestSystem() = default;  // without nodes
  explicit QuestSystem(std::vector<std::shared_ptr<Node>> nodes) : m_nodes(std::move(nodes)) {}

  // Without a state the graph starts afresh. With one, what was current is entered again, and a dialogue that was
  // running goes back to its start.
  void Init(const QuestSystemState* state, std::shared_ptr<const Callbacks> callbacks, std::string_view path = {});
  void Update(float dt);
  void LeaveTalks();  // back to their starts, before a save that can't wait for their ends
  std::shared_ptr<QuestSystemState> GetState() const;

  // Of this graph alone
  const std::vector<std::shared_ptr<Node>>& nodes() const { return m_nodes; }
  int currentNodeCount() const { return int(m_currentNodes.currentNodes().size()); }
  Node* GetNode(std::string_view id) const;

  // With its subquests, each right after its node
  Node* GetNodeInChildren(std::string_view id) const;
  bool IsCurrentNode(const Node* node) const { return m_currentNodes.IsCurrentNode(node); }  // a task never is
  bool IsUnderway(const TaskNode& task) const;  // its quest is current; a guest has that from the master
  bool IsOnDialog() const;                      // past its start
  void ForeachCurrentNode(const std::function<void(Node&)>& action) const;
  void ForeachNode(const std::function<void(Node&)>& action) const;
  template <class T>
  void ForeachNode(const std::function<void(T&)>& action) const {
    ForeachNode([&](Node& node) {
      if (auto* wanted = dynamic_cast<T*>(&node)) action(*wanted);
    });
  }

 private:
  void OnDeserialized();
  void Restore(const QuestSystemState& state);
  bool underway() const;
  void OnDialogNext(const ev::M2A_DialogNext& e);
  void OnDialogEnd(const ev::M2A_DialogEnd& e);
  void RewindDialog(std::string_view npc);

  std::vector<std::shared_ptr<Node>> m_nodes;
  NodeProcessor m_currentNodes;
  std::string m_abandonedNPC;  // whose hero has left the game in the middle of their dialogue
};

}  // namespace rpg::questsystem
