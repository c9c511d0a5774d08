#pragma once

#include "runtime/core/signal.h"
#include "runtime/tree/task.h"

namespace rt {

class TreeAsset;
namespace tree {
struct Plan;
}

// Runs a behaviour tree on its object: one tick a frame, after the updates. After a pause it resumes where it was. When
// its root task has ended, the tree is complete and never runs again.
class BehaviorTree : public Component {
  RT_CLASS(BehaviorTree, Component)
 public:
  // --- running
  // Starts the tree, only once: makes variables and tasks, calls `onStart`, and then OnLoad of all tasks. Does nothing
  // without an asset.
  void Run(const TreeAsset* asset);
  void Tick();  // runs one tick now, also in a pause
  // In a pause, its tasks still receive events and trigger contacts. The tree is also paused while the component or the
  // object is disabled.
  void SetPaused(bool paused);
  bool isCompleted() const { return m_completed; }
  Signal<> onStart;

  // --- variables
  // Returns a slot that is bound to the variable, or an unbound one when the tree has none of that name and kind.
  template <class S>
  S Find(std::string_view name) const {
    S slot;
    Bind(slot, name, TypeOf<typename S::Held>());
    return slot;
  }
  bool Declares(std::string_view name) const { return IndexOf(name) >= 0; }
  // Converts as tree::Variable::Set does. A name that the tree doesn't declare is ignored; a value that doesn't fit is
  // logged.
  void SetVariable(std::string_view name, const Value& value);

  // --- events
  // Handlers run inside SendEvent, also in a pause, in the order in which they were added, for as long as their owner
  // lives. An event with an argument and one without are two events. Handlers that are added or removed meanwhile count
  // from the next event on.
  void Listen(std::string_view event, Object* owner, std::function<void()> handler);
  void Listen(std::string_view event, Object* owner, std::function<void(const Value&)> handler);
  void Unlisten(std::string_view event, const Object* owner);
  void SendEvent(std::string_view event) { Send(event, nullptr); }
  void SendEvent(std::string_view event, const Value& argument) { Send(event, &argument); }

  // --- for debugging, say a creature that stands still
  // Logs what the trees do whose objects have this in their name: "*" all, "" none.
  static void SetTracing(std::string namePart);
  std::vector<const tree::Task*> RunningTasks() const;  // only leaves, from top to bottom
  std::string file() const { return m_path + ".tree"; }

  void OnEnable() override { SetTicked(!m_paused); }
  void OnDisable() override { SetTicked(false); }
  void OnDestroy() override { EndTasks(); }
  void OnTriggerEnter(Collider& other) override;
  void OnTriggerExit(Collider& other) override;

 private:
  friend class tree::Task;
  using Handlers = Signal<const Value*>;  // null: no argument
  int IndexOf(std::string_view name) const;
  void Bind(tree::Slot& slot, std::string_view name, const Type& held) const;
  void Send(std::string_view event, const Value* argument);
  void SetTicked(bool ticked);
  void Complete();
  void EndTasks();
  template <class Hook>
  void ForEachTask(Hook hook);
  void UpdateTracing();
  void Trace(std::string_view what) const;

  std::shared_ptr<const tree::Plan> m_plan;
  std::string m_path;
  std::vector<tree::Variable> m_variables;
  std::vector<std::unique_ptr<tree::Task>> m_tasks;  // from top to bottom; the listeners last
  OrderedMap<std::string, Handlers> m_events;
  bool m_loaded = false, m_completed = false;
  bool m_paused = false, m_isTicked = false;  // going: the frame ticks it
  bool m_ticking = false, m_tracing = false;
};

}  // namespace rt
