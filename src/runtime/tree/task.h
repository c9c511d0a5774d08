#pragma once

#include <span>

#include "runtime/core/log.h"
#include "runtime/tree/variables.h"

namespace rt {
class BehaviorTree;
}

namespace rt::tree {

struct Node;

enum class Status { Running, Success, Failure };
RT_ENUM(Status, Running, Success, Failure)

constexpr Status SuccessIf(bool holds) {
  return holds ? Status::Success : Status::Failure;
}

// A node of a behaviour tree: one line of its file. That can set the members in the task's class description; the
// others keep their initial values. An exception in a hook is logged with that line, and the task fails.
class Task : public Object {
  RT_CLASS(Task, Object)
 public:
  static constexpr bool kCreatedOnlyByContent = true;  // only content creates them, never a save or a peer

  BehaviorTree& tree() const { return *m_tree; }
  SceneObject& object() const { return *m_object; }  // the one with the tree
  Transform& transform() const { return m_object->transform(); }
  SceneObject& ObjectOrOwn(const SharedObject& slot) const { return *slot ? **slot : *m_object; }
  bool isRunning() const { return m_running; }
  std::string place() const;  // "MoveToTarget (Trees/creature.tree:31)"

  // For its parent task
  Status Tick();     // starts the task unless it is running, and ends it when it is done
  void Interrupt();  // ends the task, if it is running

  // Hooks, in the order in which they are called. When the tree's object is destroyed, its tasks end without any of
  // them. ValidationError names an error in the task's line, or none; it's called when the file is read, before there
  // is a tree.
  virtual const char* ValidationError() const { return nullptr; }
  virtual void OnLoad() {}        // once, also if it never runs; the tree's owner has set its variables
  virtual void OnFirstStart() {}  // once, before OnStart
  virtual void OnStart() {}
  virtual Status OnUpdate() = 0;  // at every tick, until it returns Success or Failure
  virtual void OnEnd() {}         // also when it is interrupted; after that of its children
  virtual void OnPause(bool) {}
  virtual void OnComplete() {}  // the whole tree has ended; the task hears no more events

  // Trigger contacts of the tree's object, also while the task is not running
  virtual void OnTriggerEnter(Collider&) {}
  virtual void OnTriggerExit(Collider&) {}

  // Whether a Priority interrupts its running child before this task starts.
  virtual bool interrupts() const { return false; }

 protected:
  std::span<Task* const> children() const { return m_children; }
  bool starting() const { return m_starting; }  // this is the first tick of a run
  virtual void InterruptLowerPriority() {}      // called before a task below this one starts and interrupts others

 private:
  friend class rt::BehaviorTree;
  friend struct Plan;
  void Begin();
  void End();
  template <class Hook>
  void RunAndLogErrors(Hook hook) {
    try {
      if (alive()) hook();
    } catch (...) {
      LogCaughtException(place());
    }
  }

  BehaviorTree* m_tree = nullptr;
  SceneObject* m_object = nullptr;
  const Node* m_node = nullptr;
  Task* m_parent = nullptr;
  std::vector<Task*> m_children;
  std::optional<Status> m_lastStatus;  // none: the task has never run
  bool m_running = false, m_starting = false;
};

// A task with an effect: before it starts, a Priority interrupts its running child.
class Action : public Task {
  RT_CLASS(Action, Task)
 public:
  bool interrupts() const override { return true; }
};

// Only writes variables, and doesn't interrupt a running task. So it may stand among the conditions at the beginning of
// a branch.
class Calculation : public Action {
  RT_CLASS(Calculation, Action)
 public:
  bool interrupts() const override { return false; }
};

// A condition: changes nothing while it doesn't hold.
class Conditional : public Task {
  RT_CLASS(Conditional, Task)
};

// Has tasks below it.
class Composite : public Task {
  RT_CLASS(Composite, Task)
};

// Has one child; several lines below it become a sequence.
class Decorator : public Composite {
  RT_CLASS(Decorator, Composite)
 public:
  Status OnUpdate() override;

 protected:
  Task& child() const { return *children()[0]; }
  // Asked before each run of the child; the next one starts in the same tick.
  virtual bool MayRun() { return !m_result; }
  virtual void OnChildEnded(Status) {}
  // `last`: the result of the child's last run; Success if it never ran
  virtual Status Result(Status last) const { return last; }

 private:
  std::optional<Status> m_result;
};

}  // namespace rt::tree
