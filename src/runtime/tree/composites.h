#pragma once

#include "runtime/tree/task.h"

// The inner nodes of behaviour trees. When one of them ends, whatever still runs below it is interrupted.
namespace rt::tree {

// --- one after the other

// Runs its children one after the other. Fails with the first that fails; succeeds when all have succeeded.
class Sequence : public Composite {
  RT_CLASS(Sequence, Composite)
 public:
  Status OnUpdate() override { return RunWhile(Status::Success, 0); }

 protected:
  Status RunWhile(Status result, std::size_t first);

 private:
  std::size_t m_childIndex = 0;
};

// A sequence that begins with a condition, which is checked once.
class If : public Sequence {
  RT_CLASS(If, Sequence)
};

// Like If, but checks the condition at every tick, and fails as soon as it no longer holds. This isn't a loop.
class While : public Sequence {
  RT_CLASS(While, Sequence)
 public:
  Status OnUpdate() override;
};

// Runs its children one after the other. Succeeds with the first that succeeds; fails when all have failed. Never
// interrupts a running child: see Priority.
class Selector : public Sequence {
  RT_CLASS(Selector, Sequence)
 public:
  Status OnUpdate() override { return RunWhile(Status::Failure, 0); }
};

// A selector that tries the children above the running one again at every tick; the first that doesn't fail replaces
// it. Their conditions are checked while the old child still runs. The old child is interrupted before the first action
// of the new one starts, so that its clean-up can't undo what the new one sets.
class Priority : public Composite {
  RT_CLASS(Priority, Composite)
 public:
  Status OnUpdate() override;

 private:
  void InterruptLowerPriority() override;
  Task* m_toInterrupt = nullptr;  // still runs, while a child above it is being tried
};

// --- side by side, ticked from top to bottom

// Fails with the first child that fails; succeeds when all have succeeded.
class Parallel : public Composite {
  RT_CLASS(Parallel, Composite)
 public:
  Status OnUpdate() override;
};

// Ends with the first child that ends, and has the same result.
class Race : public Composite {
  RT_CLASS(Race, Composite)
 public:
  Status OnUpdate() override;
};

// --- decorators

class Not : public Decorator {
  RT_CLASS(Not, Decorator)
  Status Result(Status last) const override { return SuccessIf(last == Status::Failure); }
};

// Succeeds, however its child ends.
class Try : public Decorator {
  RT_CLASS(Try, Decorator)
  Status Result(Status) const override { return Status::Success; }
};

// Runs its child again and again, whatever the results; each run starts at the tick after the last one's end.
class Repeat : public Decorator {
  RT_CLASS(Repeat, Decorator)
 public:
  SharedInt _Count;  // left out: for ever

  Status OnUpdate() override;

 private:
  int m_runCount = 0;
};

// Runs its child again and again until it succeeds.
class Until : public Decorator {
  RT_CLASS(Until, Decorator)
 public:
  Status OnUpdate() override { return child().Tick() == Status::Success ? Status::Success : Status::Running; }
};

// --- listeners

// An event listener. Runs inside the call that sends the event, with or without an argument and also in a pause: stores
// the argument, and ticks its children once, as a sequence. They can't wait: whatever takes time belongs into the tree,
// which can react to the variables that they set.
class On : public Sequence {
  RT_CLASS(On, Sequence)
 public:
  std::string _Event;
  AnySlot _Argument;

  const char* ValidationError() const override { return _Event.empty() ? "a listener needs an event" : nullptr; }
  void OnLoad() override;

 private:
  void HandleEvent(const Value& argument);
};

}  // namespace rt::tree
