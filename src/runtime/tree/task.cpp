/*
 * Runs a task from its first tick to its end. A parent calls Tick, which begins the task if it is
 * idle, calls OnUpdate and ends it on a result other than Running; Interrupt reaches the same End
 * from outside. Decorator builds the runs of its child on these calls.
 */
#include "runtime/tree/task.h"

#include "runtime/core/log.h"
#include "runtime/tree/behavior_tree.h"
#include "runtime/tree/plan.h"

RT_DESCRIBE(rt::tree::Task) {}
RT_DESCRIBE(rt::tree::Action) {}
RT_DESCRIBE(rt::tree::Calculation) {}
RT_DESCRIBE(rt::tree::Conditional) {}
RT_DESCRIBE(rt::tree::Composite) {}
RT_DESCRIBE(rt::tree::Decorator) {}

namespace rt::tree {

std::string Task::place() const {
  std::string file = m_node->place.file.empty() ? m_tree->file() : m_node->place.file;
  return fmt::format("{} ({}:{})", ShortName(type()), file, m_node->place.line);
}

Status Task::Tick() {
  // Failure stands if a hook throws, since the assignment from OnUpdate is then not reached.
  Status status = Status::Failure;
  m_starting = !m_running;
  if (m_starting && interrupts())
    for (Task* above = m_parent; above; above = above->m_parent) above->InterruptLowerPriority();
  RunAndLogErrors([&] {
    if (m_starting) Begin();
    if (alive()) status = OnUpdate();
  });
  // The task's object has been destroyed meanwhile. "Running" keeps the tasks above it from starting anything else.
  if (!alive()) return Status::Running;

  // Conditions are checked at every tick: logs them only when the result has changed.
  if (m_tree->m_tracing && m_children.empty() && (status != m_lastStatus || (m_starting && interrupts())))
    m_tree->Trace(fmt::format("{}: {}", place(), status));
  m_lastStatus = status;
  if (status != Status::Running) End();
  return status;
}

void Task::Begin() {
  m_running = true;
  // The first tick sets m_lastStatus, even if only to Running or after an exception, so
  // OnFirstStart isn't repeated.
  if (!m_lastStatus) OnFirstStart();
  OnStart();
}

void Task::Interrupt() {
  if (!m_running) return;
  if (m_tree->m_tracing && m_children.empty()) m_tree->Trace(place() + ": interrupted");
  End();
}

void Task::End() {
  for (Task* child : m_children) child->Interrupt();
  m_running = false;
  RunAndLogErrors([&] { OnEnd(); });
}

Status Decorator::OnUpdate() {
  if (starting()) m_result.reset();
  // A running child is continued without asking MayRun. With the default MayRun, a child that
  // returns Running and then Failure gets one call in each of two ticks; m_result then holds
  // Failure and the loop stops.
  while (child().isRunning() || MayRun()) {
    Status status = child().Tick();
    if (status == Status::Running) return status;
    m_result = status;
    OnChildEnded(status);
  }
  return Result(m_result.value_or(Status::Success));
}

}  // namespace rt::tree
