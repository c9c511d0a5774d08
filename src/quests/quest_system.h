#pragma once

#include "quests/node.h"
#include "quests/node_processor.h"

namespace rpg::ev {
struct M2A_DialogEnd;
struct M2A_DialogNext;
}  // namespace rpg::ev

namespace rpg::questsystem {

class TaskNode;

// The saved state of a graph: "<location>.queststate". A subquest's state lies inside the state of its node.
class QuestSystemState : public rt::Record {
  RT_CLASS(QuestSystemState, rt::Record)
 public:
  rt::OrderedMap<std::string, std::shared_ptr<NodeState>> nodeStates;  // by node id
  std::vector<std::string> currentNodes;
};

// The quest graph of a location, "Locations/<location>.quest", or of one of its subquests,
// "Locations/<location>.<subquest>.quest". Both files are generated from the location's script: see script/script.h.
//
// Once it is read, call Init; then the game model calls Update at the start of each of its steps. Online only the
// master's graph runs: its nodes send events to all peers, and net/coop_tasks.h syncs its tasks to the guests.
//
// An M2A_DialogEnd without a node id means that the hero in the dialogue has left the game: the dialogue goes back to
// its start, and the answers chosen on the way can be chosen again.
class QuestSystem : public rt::Object, public std::enable_shared_from_this<QuestSystem> {
  RT_CLASS(QuestSystem, rt::Object)
 public:
  using Callbacks = QuestCallbacks;

  QuestSystem() = default;  // a graph without nodes
  explicit QuestSystem(std::vector<std::shared_ptr<Node>> nodes) : m_nodes(std::move(nodes)) {}

  // Without a state, the graph starts at its beginning. With one, the nodes that were current are entered again, and an
  // unfinished dialogue goes back to its start.
  void Init(const QuestSystemState* state, std::shared_ptr<const Callbacks> callbacks, std::string_view path = {});
  void Update(float dt);
  void ResetOpenDialogs();  // Resets open dialogues to their starts: for a save that can't wait until they end.
  std::shared_ptr<QuestSystemState> GetState() const;

  // These see only this graph, not its subquests.
  const std::vector<std::shared_ptr<Node>>& nodes() const { return m_nodes; }
  int currentNodeCount() const { return int(m_currentNodes.currentNodes().size()); }
  Node* GetNode(std::string_view id) const;

  // These see the subquests, too. Their nodes follow right after the node that runs them.
  Node* GetNodeInChildren(std::string_view id) const;
  // always false for a task: see IsUnderway
  bool IsCurrentNode(const Node* node) const { return m_currentNodes.IsCurrentNode(node); }
  bool IsUnderway(const TaskNode& task) const;  // the task's quest is current; on a guest, as the master last sent it
  bool IsOnDialog() const;                      // some dialogue is past its start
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
  // The NPC of a dialogue whose hero has left the game. The next Update resets that dialogue.
  std::string m_abandonedNPC;
};

}  // namespace rpg::questsystem
