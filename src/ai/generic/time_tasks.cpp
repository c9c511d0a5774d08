// Tasks that use the game clock or count frames; and Failure, which always fails.

#include "ai/generic/variables.h"
#include "foundation/game_time.h"
#include "runtime/core/clock.h"
#include "runtime/tree/task.h"

using namespace rt::tree;

namespace vald::behaviortree {

namespace tasks::gametime {

class GetTime : public Calculation {
  RT_CLASS(GetTime, Calculation)
 public:
  SharedDouble _Time;

  Status OnUpdate() override {
    _Time = GameTime::gameTime();
    return Status::Success;
  }
};
RT_DESCRIBE(vald::behaviortree::tasks::gametime::GetTime) {
  RT_EDITOR(_Time);
}

class IsTimePassed : public Conditional {
  RT_CLASS(IsTimePassed, Conditional)
 public:
  SharedFloat _Delay;
  SharedDouble _SinceTime;

  Status OnUpdate() override { return SuccessIf(*_Delay <= 0 || GameTime::gameTime() >= *_SinceTime + *_Delay); }
};
RT_DESCRIBE(vald::behaviortree::tasks::gametime::IsTimePassed) {
  RT_EDITOR(_Delay, _SinceTime);
}

// The time runs on while the tree is paused.
class Wait : public Action {
  RT_CLASS(Wait, Action)
 public:
  SharedFloat _WaitTime;

  void OnStart() override { m_until = GameTime::gameTime() + *_WaitTime; }
  Status OnUpdate() override { return GameTime::gameTime() > m_until ? Status::Success : Status::Running; }

 private:
  double m_until = 0;
};
RT_DESCRIBE(vald::behaviortree::tasks::gametime::Wait) {
  RT_EDITOR(_WaitTime);
}

}  // namespace tasks::gametime

namespace tasks::engine::helpers {

// Waits for a number of whole frames. Those in which the tree is paused don't count.
class WaitFrame : public Action {
  RT_CLASS(WaitFrame, Action)
 public:
  SharedInt _WaitFrameCount = 1;

  void OnStart() override { m_lastFrame = frame() + *_WaitFrameCount; }
  Status OnUpdate() override { return frame() > m_lastFrame ? Status::Success : Status::Running; }
  void OnPause(bool paused) override {
    if (paused) m_pauseFrame = frame();
    else m_lastFrame += frame() - m_pauseFrame;
  }

 private:
  static std::int64_t frame() { return rt::Clock::current().frame; }

  std::int64_t m_lastFrame = 0, m_pauseFrame = frame();
};
RT_DESCRIBE(vald::behaviortree::tasks::engine::helpers::WaitFrame) {
  RT_EDITOR(_WaitFrameCount);
}

}  // namespace tasks::engine::helpers

namespace taskss {

class Failure : public Action {
  RT_CLASS(Failure, Action)
 public:
  bool interrupts() const override { return false; }
  Status OnUpdate() override { return Status::Failure; }
};
RT_DESCRIBE(vald::behaviortree::taskss::Failure) {}

}  // namespace taskss
}  // namespace vald::behaviortree
