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

// One line of a tree. Its described members are what the line may set; what it leaves out keeps its initial value.
// An error thrown by a hook is logged with that line, and the task fails.
class Task : public Object {
  RT_CLASS(Task, Object)
 public:
  static constexpr bool kMadeByContent = true;  // never by a save or a peer

  BehaviorTree& tree() const { return *m_tree; }
  SceneObject& object() const { return *m_object; }  // that carries the tree
  Transform& transform() const { return m_object->transform(); }
  SceneObject& ObjectOrOwn(const SharedObject& slot) const { return *slot ? **slot : *m_object; }
  bool running() const { return m_running; }
  std::string place() const;  // "MoveToTarget (Trees/creature.tree:31)"

  // For the task above it
  Status Tick();     // starts it unless it is running, and ends it unless it goes on
  void Interrupt();  // ends it, if it is running

  // In the order of a task's life. When the tree's object ends, its tasks end with it and are told nothing.
  virtual const char* Mistake() const { return nullptr; }  // in its line; asked when the file is read, without a tree
  virtual void OnLoad() {}        // once, also if it never runs; the tree's owner has set its variables
  virtual void OnFirstStart() {}  // once, before OnStart
  virtual void OnStart() {}
  virtual Status OnUpdate() = 0;  // at every tick from its start on, until it says how it went
  virtual void OnEnd() {}         // also when it is interrupted; after those below it
  virtual void OnPause(bool) {}
  virtual void OnComplete() {}  // the whole tree has ended; the task hears no more events

  // Of the tree's object, also while the task is not running
  virtual void OnTriggerEnter(Collider&) {}
  virtual void OnTriggerExit(Collider&) {}

  // Whether what it takes the place of must end before it starts: see Priority.
  virtual bool interrupts() const { return false; }

 protected:
  std::span<Task* const> children() const { return m_children; }
  bool starting() const { return m_starting; }  // this is the first tick of a run
  virtual void MakeWay() {}                     // a task below it that interrupts is about to start

 private:
  friend class rt::BehaviorTree;
  friend struct Plan;
  void Begin();
  void End();
  template <class Hook>
  void Guard(Hook hook) {
    try {
      if (alive()) hook();
    } catch (...) {
      LogCaught(place());
    }
  }

  BehaviorTree* m_tree = nullptr;
  SceneObject* m_object = nullptr;
  const Node* m_node = nullptr;
  Task* m_parent = nullptr;
  std::vector<Task*> m_children;
  std::optional<Status> m_last;  // none: it has never run
  bool m_running = false, m_starting = false;
};

// Does something.
class Action : public Task {
  RT_CLASS(Action, Task)
 public:
  bool interrupts() const override { return true; }
};

// Only writes variables, so it may stand among the questions at the beginning of a branch.
class Calculation : public Action {
  RT_CLASS(Calculation, Action)
 public:
  bool interrupts() const override { return false; }
};

// Asks something, and changes nothing as long as the answer is no.
class Conditional : public Task {
  RT_CLASS(Conditional, Task)
};

// Has tasks below it.
class Composite : public Task {
  RT_CLASS(Composite, Task)
};

// Has one task below it; several lines there are a sequence.
class Decorator : public Composite {
  RT_CLASS(Decorator, Composite)
 public:
  Status OnUpdate() override;

 protected:
  Task& child() const { return *children()[0]; }
  virtual bool MayRun() { return !m_result; }  // asked before each run of the child; they follow without a pause
  virtual void OnChildEnded(Status) {}
  virtual Status Result(Status last) const { return last; }  // a child that never ran has succeeded

 private:
  std::optional<Status> m_result;
};

}  // namespace rt::tree
