#pragma once

#include "runtime/tree/task.h"

namespace rt::tree {

struct Place {
  std::string file;  // empty: the tree's own file, not one that it names with "like"
  int line = 0;
};

struct Node {
  std::unique_ptr<Task> pattern;  // a prototype that never runs; its slots refer to variables by index
  Place place;
  std::vector<Node> children;
};

// A tree file, read and checked, with what it inherits through "like". Each running tree is a copy of it.
struct Plan {
  std::vector<std::string> names;  // names of the variables; empty for the constant of an AnySlot
  std::vector<Variable> firstValues;
  std::vector<Node> roots;  // the task that is ticked, then the listeners

  std::vector<Variable> MakeVariables() const;
  // Adds the node's task and then those below it to `tasks`.
  static Task& MakeTasks(const Node& node, BehaviorTree& tree, std::span<const Variable> variables,
                         std::vector<std::unique_ptr<Task>>& tasks);
  static void Bind(Slot& slot, int index, std::span<const Variable> variables);
};

std::string_view ShortName(const Type& type);  // without its namespaces
bool IsSlot(const Type& type);

}  // namespace rt::tree
