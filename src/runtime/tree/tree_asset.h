#pragma once

#include "runtime/scene/resources.h"

namespace rt {

namespace tree {
struct Plan;
}

// A behaviour tree, in a file *.tree: what somebody does, with what comes first at the top. A mistake is logged with
// its file and line, and the tree isn't loaded.
//
//   var target SceneTarget  fills _SceneTarget _Target          # a remark
//   var dead bool
//   var patience float = 2
//
//   On setTarget $target
//   On onDie Set $dead true
//
//   Priority
//     If $dead
//       EnemyDeath _DeadBodyDelay=3
//     specials:
//     While IsTargetAlive
//       MoveToTarget
//       Wait $patience
//     EnemyIdle
//
// Tasks. A line names a task by its class, without namespaces; the lines indented below it are its children, and the
// first child may follow on the same line. Without indentation stand the root task, which is ticked, and the listeners
// ("On"), which run when their event comes. The runtime's own tasks are in composites.h and basic_tasks.cpp.
//
// Members. "_Name=value" sets one; values without a name fill the class's own members in their order. Lines below that
// begin with "_Name=" belong to the task above. A value is $variable, a word, "some words", or a list [a b c]; words
// are read as in all content (resources.h): numbers, true, enumerators, paths, vectors as lists.
//
// Variables. "var NAME KIND", with an initial value if wanted. "fills" names slots: the variable is bound to them in
// each line that doesn't set them, if the kind fits. A variable with the name of a global (tree_globals.h) starts with
// that one's value. As a task, "$dead" asks whether it is anything but false, 0 or empty, and "$phase < 2" compares
// (also with <= == != >= >).
//
// Inheritance. "specials:" marks a part, which other files can replace: the lines below it, if any, stand in its place.
// A file that begins with "like" inherits that other tree, and says what differs:
//
//   like Trees/creature
//   $patience = 0.5                  another initial value
//   var howled bool                  more variables, more listeners
//   specials:                        other lines for a part, which may have parts again
//     EnemyFlee
//     inherited                      the lines that the part had
class TreeAsset : public Asset {
  RT_CLASS(TreeAsset, Asset)
 public:
  std::shared_ptr<const tree::Plan> plan;
};

}  // namespace rt
