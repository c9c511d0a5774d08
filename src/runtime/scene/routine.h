#pragma once

#include <coroutine>
#include <functional>
#include <memory>
#include <string_view>
#include <utility>

namespace rt {

// A coroutine, for work that is spread over frames:
//   rt::Routine Door::Open() {
//     while (angle < 90) { Turn(); co_await rt::NextFrame(); }
//     co_await rt::Seconds(2);
//     Close();
//   }
//   ...  Start(Open());
// An exception ends the routine and is logged.

struct RoutineState;

class Routine {
 public:
  struct promise_type;
  Routine(Routine&& other) noexcept : m_frame(std::exchange(other.m_frame, {})) {}
  Routine& operator=(Routine&&) = delete;
  ~Routine();

 private:
  friend struct RoutineState;
  explicit Routine(std::coroutine_handle<promise_type> frame) : m_frame(frame) {}
  std::coroutine_handle<promise_type> m_frame;
};

// A condition that a routine waits for. `ready` is called in every frame at that moment, until it returns true.
struct Wait {
  enum Moment { Update, EndOfFrame } moment = Update;
  std::function<bool()> ready;

  bool await_ready() const { return false; }
  void await_suspend(std::coroutine_handle<Routine::promise_type> frame);
  void await_resume() const {}
};

// A started routine, to be waited for or stopped.
class RoutineHandle {
 public:
  RoutineHandle() = default;
  explicit RoutineHandle(std::shared_ptr<RoutineState> state) : m_state(std::move(state)) {}
  bool isRunning() const;
  void Stop();
  void Step(Wait::Moment moment);  // called by the frame

 private:
  std::shared_ptr<RoutineState> m_state;
};

Wait NextFrame();
Wait EndOfFrame();            // after the late updates of this frame
Wait Seconds(float seconds);  // scaled time
Wait RealSeconds(float seconds);
Wait Until(std::function<bool()> condition);  // asked once a frame, from the next one on
Wait Finished(RoutineHandle routine);

struct Routine::promise_type {
  RoutineState* state = nullptr;
  Routine get_return_object() { return Routine(std::coroutine_handle<promise_type>::from_promise(*this)); }
  std::suspend_always initial_suspend() { return {}; }
  std::suspend_always final_suspend() noexcept { return {}; }
  void return_void() {}
  void unhandled_exception();
};

struct RoutineState {
  std::coroutine_handle<Routine::promise_type> frame;
  Wait wait;
  int waitStartFrame = 0;  // the frame in which the routine began to wait
  bool done = false, stepping = false;

  explicit RoutineState(Routine routine) : frame(std::exchange(routine.m_frame, {})) { frame.promise().state = this; }
  ~RoutineState();
  // Runs the routine on to its next wait, if it waits for this moment and its condition holds.
  void Step(Wait::Moment moment);
  void Resume();
  void Stop();
};

// Whether a parameter only refers to a value of the caller, which may be gone when the routine goes on.
template <class T>
constexpr bool kIsBorrowed = std::is_same_v<T, std::string_view> ||
                             (std::is_reference_v<T> && std::is_const_v<std::remove_reference_t<T>>);

}  // namespace rt

// `First` may be the object whose member function the routine is.
template <class First, class... Parameters>
struct std::coroutine_traits<rt::Routine, First, Parameters...> {
  static_assert(!(rt::kIsBorrowed<Parameters> || ...), "a routine outlives its call: take texts and records by value");
  using promise_type = rt::Routine::promise_type;
};
