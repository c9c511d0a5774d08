#pragma once

#include <string_view>
#include <vector>

namespace rpg::questsystem {

class DialogNode;
class Node;

// Runs the current nodes of a graph, or the open tasks of a quest. When a node is done, the nodes that it chose become
// current and run in the same step, each at most once a step.
//
// An NPC has one dialogue at a time: when its start, a question or its end is reached, all other dialogue nodes of the
// NPC are dropped.
//
// `i` is the loop index of Update. Code that drops nodes below it must adjust it.
class NodeProcessor {
 public:
  NodeProcessor();

  const std::vector<Node*>& currentNodes() const { return m_currentNodes; }  // in the order they became current
  bool Contains(const Node* node) const;
  bool IsCurrentNode(const Node* node) const;  // here or in the graph of a current subquest

  void Update(float dt);

  // false for null, for a node that is current already, and if its Enter refuses
  bool AddCurrentNode(Node* node, int& i);
  bool AddCurrentNode(Node* node);  // for calls from outside Update
  void AddWithoutEntering(Node& node) { m_currentNodes.push_back(&node); }
  void RemoveDialogNodes(std::string_view forNPC, int& i);
  void Clear() { m_currentNodes.clear(); }

 private:
  bool ProcessNode(Node& node, int& i, float dt);  // true when it was done
  void LogInterruptedThread(const DialogNode& start) const;
  void EndDialogWithoutNextNode(const Node& left, int& i);

  std::vector<Node*> m_currentNodes;
  std::vector<const Node*> m_seenNodes;     // updated in this step
  std::vector<const Node*> m_enteredNodes;  // entered since the loop in Update came to its present node
};

}  // namespace rpg::questsystem
