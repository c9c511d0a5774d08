#pragma once

#include <string_view>
#include <vector>

namespace rpg::questsystem {

class Node;

// The current nodes of a graph, or the open tasks of a quest. A node that is done hands on to the nodes that it chose,
// and they run at once, each at most once in a step.
//
// An NPC has one live dialogue: its start, a choice and its end drop all of the NPC's other dialogue nodes.
//
// `i` is the place of the walk in Update. It is kept right while nodes below it are dropped.
class NodeProcessor {
 public:
  NodeProcessor();

  const std::vector<Node*>& currentNodes() const { return m_currentNodes; }  // in the order they became current
  bool Contains(const Node* node) const;
  bool IsCurrentNode(const Node* node) const;  // here, or in the graph of a current subquest

  void Update(float dt);

  bool AddCurrentNode(Node* node, int& i);  // false for none, for a current one, and for one that refuses
  bool AddCurrentNode(Node* node);          // outside the walk
  void AddWithoutEntering(Node& node) { m_currentNodes.push_back(&node); }
  void RemoveDialogNodes(std::string_view forNPC, int& i);
  void Clear() { m_currentNodes.clear(); }

 private:
  bool ProcessNode(Node& node, int& i, float dt);  // true when it was done
  void CloseDeadEnd(const Node& left, int& i);

  std::vector<Node*> m_currentNodes;
  std::vector<const Node*> m_seenNodes;     // updated in this step
  std::vector<const Node*> m_enteredNodes;  // since the walk came to its place
};

}  // namespace rpg::questsystem
