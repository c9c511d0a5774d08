/*
 * Turns the plan of a tree asset into live variables and tasks, and drives them from three sides:
 * a step of the frame ticks the root task, trigger contacts go to all tasks, and events go to
 * their listeners. Run has to come first, since ticks and task hooks do nothing before it has
 * loaded the tree. Names in the plan and variables share their indices, which is how a name finds
 * its variable.
 */
#include "runtime/tree/behavior_tree.h"

#include "runtime/core/clock.h"
#include "runtime/core/log.h"
#include "runtime/scene/component_list.h"
#include "runtime/scene/world.h"
#include "runtime/tree/plan.h"
#include "runtime/tree/tree_asset.h"
#include "runtime/tree/tree_globals.h"

RT_DESCRIBE(rt::BehaviorTree) {}

namespace rt {

using tree::Task;

namespace {

// The step keeps `this`, so this object has to stay where it is for as long as the step is
// registered.
struct Trees {
  Trees() {
    World::current().RegisterStep(World::Stage::Trees, [this] {
      tickedTrees.ForEach([](Component& tree) { static_cast<BehaviorTree&>(tree).Tick(); });
    });
  }
  ComponentList tickedTrees;
  std::string tracedName;
};
PerPeer<Trees> s_trees;

}  // namespace

// --- running

template <class Hook>
void BehaviorTree::ForEachTask(Hook hook) {
  if (!m_loaded) return;
  for (auto& task : m_tasks) task->RunAndLogErrors([&] { hook(*task); });
}

void BehaviorTree::Run(const TreeAsset* asset) {
  if (!asset) return;
  // m_plan doubles as the mark that the tree was started, so a second call leaves everything as it
  // is.
  if (m_plan) return LogError("{}: can't run {}, its tree has been started before", name(), asset->path());
  m_plan = asset->plan;
  m_path = asset->path();
  m_variables = m_plan->MakeVariables();
  for (const tree::Node& root : m_plan->roots) tree::Plan::MakeTasks(root, *this, m_variables, m_tasks);
  // Globals replace the plan's own initial values, and do so before onStart, whose handlers thus
  // have the last word. Those that this tree doesn't declare are skipped.
  for (auto& [name, value] : *treeGlobals) SetVariable(name, value);

  UpdateTracing();
  CatchAndLog(m_path, onStart);
  // Set after onStart, whose handlers therefore can't tick the tree, but before OnLoad, because
  // ForEachTask skips a tree that isn't loaded.
  m_loaded = true;
  ForEachTask([](Task& task) { task.OnLoad(); });
}

void BehaviorTree::Tick() {
  // m_ticking keeps a task that ticks its own tree from entering the root again.
  if (!m_loaded || m_completed || m_ticking) return;
  UpdateTracing();
  m_ticking = true;
  tree::Status status = m_tasks.front()->Tick();
  m_ticking = false;
  if (status != tree::Status::Running) Complete();
}

void BehaviorTree::Complete() {
  if (m_tracing) Trace("complete");
  // Set before the hooks run, so that a Tick called from one of them returns at once.
  m_completed = true;
  ForEachTask([](Task& task) { task.OnComplete(); });
  EndTasks();
}

// This also ends all subscriptions that the tasks own, here and elsewhere.
void BehaviorTree::EndTasks() {
  for (auto& task : m_tasks) task->EndLife();
}

void BehaviorTree::SetPaused(bool paused) {
  m_paused = paused;
  // Ending a pause while the component is disabled only clears m_paused; OnEnable then resumes.
  SetTicked(!paused && isRunning());
}

void BehaviorTree::SetTicked(bool ticked) {
  // An unchanged state returns here, so OnPause reports real changes only and the tree isn't
  // listed twice.
  if (std::exchange(m_isTicked, ticked) == ticked) return;
  if (ticked) s_trees->tickedTrees.Add(*this);
  else s_trees->tickedTrees.Remove(*this);
  if (m_tracing) Trace(ticked ? "goes on" : "paused");
  ForEachTask([&](Task& task) { task.OnPause(!ticked); });
}

void BehaviorTree::OnTriggerEnter(Collider& other) {
  ForEachTask([&](Task& task) { task.OnTriggerEnter(other); });
}

void BehaviorTree::OnTriggerExit(Collider& other) {
  ForEachTask([&](Task& task) { task.OnTriggerExit(other); });
}

// --- variables

int BehaviorTree::IndexOf(std::string_view name) const {
  if (!m_plan || name.empty()) return -1;
  auto found = std::ranges::find(m_plan->names, name);
  return found == m_plan->names.end() ? -1 : int(found - m_plan->names.begin());
}

void BehaviorTree::Bind(tree::Slot& slot, std::string_view name, const Type& held) const {
  int index = IndexOf(name);
  // Nothing is converted here: a variable of another type leaves the slot unbound.
  if (index >= 0 && &m_variables[index].kind->type() == &held) tree::Plan::Bind(slot, index, m_variables);
}

void BehaviorTree::SetVariable(std::string_view variable, const Value& value) {
  int index = IndexOf(variable);
  if (index >= 0 && !m_variables[index].Set(value))
    LogError("{}: ${} of {} takes only {}", name(), variable, file(), m_variables[index].kind->name);
}

// --- events

void BehaviorTree::Listen(std::string_view event, Object* owner, std::function<void()> handler) {
  // Both overloads share one signal per event, and a null argument tells them apart:
  // SendEvent("hit") runs this handler, SendEvent("hit", 3) the one below.
  m_events[event].Add(owner, [where = std::string(event), handler](const Value* argument) {
    if (!argument) CatchAndLog(where, handler);
  });
}

void BehaviorTree::Listen(std::string_view event, Object* owner, std::function<void(const Value&)> handler) {
  m_events[event].Add(owner, [where = std::string(event), handler](const Value* argument) {
    if (argument) CatchAndLog(where, [&] { handler(*argument); });
  });
}

void BehaviorTree::Unlisten(std::string_view event, const Object* owner) {
  if (Handlers* handlers = m_events.Get(event)) handlers->Remove(owner);
}

void BehaviorTree::Send(std::string_view event, const Value* argument) {
  if (m_tracing) Trace(fmt::format("event {}", event));
  if (Handlers* handlers = m_events.Get(event)) (*handlers)(argument);
}

// --- tracing

void BehaviorTree::SetTracing(std::string namePart) {
  s_trees->tracedName = std::move(namePart);
}

void BehaviorTree::UpdateTracing() {
  const std::string& tracedName = s_trees->tracedName;
  m_tracing = !tracedName.empty() && (tracedName == "*" || name().find(tracedName) != std::string::npos);
}

void BehaviorTree::Trace(std::string_view what) const {
  LogInfo("Tree: frame={} {}#{}: {}", Clock::current().frame, name(), object().id(), what);
}

std::vector<const Task*> BehaviorTree::RunningTasks() const {
  std::vector<const Task*> result;
  for (auto& task : m_tasks)
    if (task->isRunning() && task->m_children.empty()) result.push_back(task.get());
  return result;
}

}  // namespace rt
