/*
 * Ticks the children of inner nodes and combines their results. Nodes that keep a position or a
 * count between ticks reset it when starting() holds, so that a new run begins afresh. Listeners
 * aren't ticked by a parent here, but tick themselves when their event arrives.
 */
#include "runtime/tree/composites.h"

#include "runtime/core/log.h"
#include "runtime/tree/behavior_tree.h"

RT_DESCRIBE(rt::tree::Sequence) {}
RT_DESCRIBE(rt::tree::If) {}
RT_DESCRIBE(rt::tree::While) {}
RT_DESCRIBE(rt::tree::Selector) {}
RT_DESCRIBE(rt::tree::Priority) {}
RT_DESCRIBE(rt::tree::Parallel) {}
RT_DESCRIBE(rt::tree::Race) {}
RT_DESCRIBE(rt::tree::Not) {}
RT_DESCRIBE(rt::tree::Try) {}
RT_DESCRIBE(rt::tree::Until) {}
RT_DESCRIBE(rt::tree::Repeat) {
  RT_EDITOR(_Count);
}
RT_DESCRIBE(rt::tree::On) {
  RT_EDITOR(_Event, _Argument);
}

namespace rt::tree {

// A child that returns anything but `result` ends the loop with m_childIndex still on it: if child
// 0 succeeds and child 1 runs, the next tick begins at child 1.
Status Sequence::RunWhile(Status result, std::size_t first) {
  if (starting()) m_childIndex = first;
  for (; m_childIndex < children().size(); ++m_childIndex)
    if (Status status = children()[m_childIndex]->Tick(); status != result) return status;
  return result;
}

Status While::OnUpdate() {
  if (!children().empty() && children()[0]->Tick() == Status::Failure) return Status::Failure;
  return RunWhile(Status::Success, 1);
}

Status Priority::OnUpdate() {
  if (starting()) m_toInterrupt = nullptr;
  for (Task* child : children()) {
    // The child that ran last has its own turn now; if it stayed set, its own result would
    // interrupt it below.
    if (child == m_toInterrupt) m_toInterrupt = nullptr;
    Status status = child->Tick();
    if (status == Status::Failure) continue;
    InterruptLowerPriority();
    m_toInterrupt = child;
    return status;
  }
  return Status::Failure;
}

void Priority::InterruptLowerPriority() {
  if (m_toInterrupt) std::exchange(m_toInterrupt, nullptr)->Interrupt();
}

Status Parallel::OnUpdate() {
  Status result = Status::Success;
  for (Task* child : children()) {
    // After the first tick, a child that isn't running has succeeded, and another tick would start
    // it again.
    if (!starting() && !child->isRunning()) continue;
    Status status = child->Tick();
    if (status == Status::Failure) return status;
    if (status == Status::Running) result = status;
  }
  return result;
}

Status Race::OnUpdate() {
  for (Task* child : children())
    if (Status status = child->Tick(); status != Status::Running) return status;
  return Status::Running;
}

Status Repeat::OnUpdate() {
  if (starting()) m_runCount = 0;
  auto done = [&] { return !_Count.isUnbound() && m_runCount >= *_Count; };
  // With a count of 2, the child's first end returns Running and its second Success; a count of 0
  // succeeds without ticking the child.
  if (!done() && child().Tick() != Status::Running && !_Count.isUnbound()) ++m_runCount;
  return done() ? Status::Success : Status::Running;
}

void On::OnLoad() {
  tree().Listen(_Event, this, [this] { HandleEvent({}); });
  tree().Listen(_Event, this, [this](const Value& argument) { HandleEvent(argument); });
}

void On::HandleEvent(const Value& argument) {
  if (isRunning()) return LogError("{}: {} is sent again while its listeners run", place(), _Event);
  if (_Argument.isBound() && !_Argument->Set(argument))
    return LogError("{}: the argument of {} is no {}", place(), _Event, _Argument->kind->name);
  // The children may have ended this task's life, and then there is nothing to interrupt.
  if (Tick() != Status::Running || !alive()) return;
  LogError("{}: a listener can't wait", place());
  Interrupt();
}

}  // namespace rt::tree
