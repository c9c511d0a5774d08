#pragma once

#include "runtime/tree/task.h"

// The tasks that give a tree its shape. Whatever still runs below a task that ends is interrupted.
namespace rt::tree {

// --- one after the other

// Goes on while its children succeed.
class Sequence : public Composite {
  RT_CLASS(Sequence, Composite)
 public:
  Status OnUpdate() override { return GoOnWhile(Status::Success, 0); }

 protected:
  Status GoOnWhile(Status result, std::size_t first);

 private:
  std::size_t m_at = 0;
};

// A sequence that begins with a question, which is asked once.
class If : public Sequence {
  RT_CLASS(If, Sequence)
};

// The same, but the question is asked at every tick: it fails as soon as the answer is no. It does not repeat.
class While : public Sequence {
  RT_CLASS(While, Sequence)
 public:
  Status OnUpdate() override;
};

// Goes on while its children fail. The one that runs is left to finish.
class Selector : public Sequence {
  RT_CLASS(Selector, Sequence)
 public:
  Status OnUpdate() override { return GoOnWhile(Status::Failure, 0); }
};

// The same, but those above the one that runs are tried again at every tick, and the first that doesn't fail takes its
// place. Their questions are asked while it runs on; it ends before their first action starts, so what it tidies up is
// never what the newcomer has just set.
class Priority : public Composite {
  RT_CLASS(Priority, Composite)
 public:
  Status OnUpdate() override;

 private:
  void MakeWay() override;
  Task* m_threatened = nullptr;  // runs, and is not the one that is being ticked
};

// --- side by side, ticked from top to bottom

// Fails with the first child that fails; succeeds when all have.
class Parallel : public Composite {
  RT_CLASS(Parallel, Composite)
 public:
  Status OnUpdate() override;
};

// Ends as the first child that ends.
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

// Runs its child again at the tick after it has ended, however it did.
class Repeat : public Decorator {
  RT_CLASS(Repeat, Decorator)
 public:
  SharedInt _Count;  // left out: for ever

  Status OnUpdate() override;

 private:
  int m_runs = 0;
};

// The same, until it succeeds.
class Until : public Decorator {
  RT_CLASS(Until, Decorator)
 public:
  Status OnUpdate() override { return child().Tick() == Status::Success ? Status::Success : Status::Running; }
};

// --- listeners

// Inside the call that sends the event, with or without an argument and also in a pause: stores the argument, and gives
// its children one tick as a sequence. So they take note; what takes time is for the tree to do.
class On : public Sequence {
  RT_CLASS(On, Sequence)
 public:
  std::string _Event;
  AnySlot _Argument;

  const char* Mistake() const override { return _Event.empty() ? "a listener needs an event" : nullptr; }
  void OnLoad() override;

 private:
  void Hear(const Value& argument);
};

}  // namespace rt::tree
