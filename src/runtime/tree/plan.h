#pragma once

#include "runtime/tree/task.h"

namespace rt::tree {

struct Place {
  std::string file;  // empty: the one that was asked for, and not one that it is like
  int line = 0;
};

struct Node {
  std::unique_ptr<Task> pattern;  // never runs; its slots know their variables by number
  Place place;
  std::vector<Node> children;
};

// A tree file, read and checked, with all that it has from the files that it is like. Each tree is a copy of it.
struct Plan {
  std::vector<std::string> names;  // of the variables; empty for a constant in a slot of any kind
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
