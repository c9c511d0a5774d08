/*
 * Runs coroutines in stretches, one per wait. A co_await stores its Wait and the frame number in
 * the RoutineState; Step later tests these and lets Resume run on to the next wait. The state
 * takes the coroutine over from Routine and destroys it at its end, on Stop or in its destructor.
 */
#include "runtime/scene/routine.h"

#include "runtime/core/clock.h"
#include "runtime/core/log.h"

namespace rt {

Routine::~Routine() {
  if (m_frame) m_frame.destroy();
}

void Routine::promise_type::unhandled_exception() {
  LogCaughtException("routine");
}

void Wait::await_suspend(std::coroutine_handle<Routine::promise_type> frame) {
  RoutineState& state = *frame.promise().state;
  state.wait = *this;
  state.waitStartFrame = Clock::current().frame;
}

Wait NextFrame() {
  return {};
}
Wait EndOfFrame() {
  return {Wait::EndOfFrame, nullptr};
}
Wait Seconds(float seconds) {
  return {Wait::Update, [due = Clock::current().time + seconds] { return Clock::current().time >= due; }};
}
Wait RealSeconds(float seconds) {
  return {Wait::Update,
          [due = Clock::current().unscaledTime + seconds] { return Clock::current().unscaledTime >= due; }};
}
Wait Until(std::function<bool()> condition) {
  return {Wait::Update, std::move(condition)};
}
Wait Finished(RoutineHandle routine) {
  return {Wait::Update, [routine] { return !routine.isRunning(); }};
}

RoutineState::~RoutineState() {
  if (frame) frame.destroy();
}

void RoutineState::Step(Wait::Moment moment) {
  if (done || stepping || wait.moment != moment) return;
  // A wait for Update that began in frame 10 is first tested in frame 11. Without this, NextFrame,
  // which has no condition, could go on in the same frame.
  if (moment == Wait::Update && waitStartFrame == Clock::current().frame) return;
  bool ready = true;
  if (wait.ready && !CatchAndLog("routine", [&] { ready = wait.ready(); })) return Stop();
  if (ready) Resume();
}

void RoutineState::Resume() {
  stepping = true;
  // Cleared before resuming, because the next co_await writes its own wait here during the call.
  wait = {};
  frame.resume();
  stepping = false;
  if (frame.done()) done = true;
  if (!done) return;
  frame.destroy();
  frame = {};
}

void RoutineState::Stop() {
  done = true;
  if (stepping || !frame) return;  // a routine that stops itself ends at its next wait
  frame.destroy();
  frame = {};
}

bool RoutineHandle::isRunning() const {
  return m_state && !m_state->done;
}

void RoutineHandle::Step(Wait::Moment moment) {
  if (m_state) m_state->Step(moment);
}

void RoutineHandle::Stop() {
  if (m_state) m_state->Stop();
}

}  // namespace rt
