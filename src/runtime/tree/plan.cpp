/*
 * Makes the variables and tasks of one running tree from a plan. MakeVariables copies the first
 * values, and MakeTasks then clones the prototypes and ties their slots to those copies, so the
 * variables must exist first. Bind does the tying by index; the reader uses it too, against the
 * plan's own values.
 */
#include "runtime/tree/plan.h"

#include "runtime/tree/behavior_tree.h"

namespace rt::tree {

std::string_view ShortName(const Type& type) {
  // Without a dot, rfind gives npos, and npos + 1 wraps to 0, so the whole name is returned.
  return std::string_view(type.name).substr(type.name.rfind('.') + 1);
}

bool IsSlot(const Type& type) {
  return type.base == &TypeOf<Slot>();
}

std::vector<Variable> Plan::MakeVariables() const {
  std::vector<Variable> variables;
  variables.reserve(firstValues.size());
  for (const Variable& first : firstValues) {
    // make() gives the tree storage of its own; copying the Variable itself would share the plan's
    // value among its trees.
    variables.push_back({first.kind, first.kind->make()});
    variables.back().CopyFrom(first);
  }
  return variables;
}

void Plan::Bind(Slot& slot, int index, std::span<const Variable> variables) {
  slot.m_index = index;
  if (slot.isBound()) slot.m_variable = variables[std::size_t(index)];
}

Task& Plan::MakeTasks(const Node& node, BehaviorTree& tree, std::span<const Variable> variables,
                      std::vector<std::unique_ptr<Task>>& tasks) {
  const Type& type = node.pattern->type();
  Task& task = *tasks.emplace_back(static_cast<Task*>(type.create()));
  task.m_tree = &tree;
  task.m_object = &tree.object();
  task.m_node = &node;

  auto bind = [&](void* slot) { Bind(*static_cast<Slot*>(slot), static_cast<Slot*>(slot)->m_index, variables); };
  for (const Member& member : type.members) {
    const Type& kind = *member.type;
    void* value = static_cast<char*>(type.self(&task)) + member.offset;
    kind.assign(value, static_cast<char*>(type.self(node.pattern.get())) + member.offset);
    // The copied slot still refers to the plan's value. Binding it again by the index it brought
    // along, say 2, switches it to variables[2] of this tree; with index -1 it keeps its copied
    // constant.
    if (IsSlot(kind)) bind(value);
    else if (kind.list && IsSlot(kind.element()))
      for (std::size_t i = 0; i < kind.list->size(value); ++i) bind(kind.list->at(value, i));
  }

  task.m_children.reserve(node.children.size());
  for (const Node& child : node.children)
    task.m_children.emplace_back(&MakeTasks(child, tree, variables, tasks))->m_parent = &task;
  return task;
}

}  // namespace rt::tree
