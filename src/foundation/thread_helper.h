#pragma once

#include <functional>
#include <memory>
#include <utility>

#include "runtime/core/peer.h"

namespace vald::engine {

// The queue of a peer's main thread. What is posted runs at the next Run, in order, and never inside the posting call.
//
// Other threads run no peer, and so can't know whose queue is meant. Give them a callback that knows:
//   service.Ask(ThreadHelper::OnGameThread([window](Status status) { ... }));
class ThreadHelper {
 public:
  static void RunOnGameThread(std::function<void()> action);  // posts to the running peer's queue

  // Returns a callback that any thread may call, copy and destroy, as often as it likes; make it on the main thread.
  // Each call posts `action` with copies of the arguments. No other thread touches what `action` holds (for instance an
  // rt::Ref) while the peer lives; later calls do nothing.
  template <class Action>
  static auto OnGameThread(Action action) {
    Queue queue = rt::Peer::current().mailbox();
    auto dropAtHome = [queue](Action* dropped) { Post(queue, [last = std::shared_ptr<Action>(dropped)] {}); };
    std::shared_ptr<Action> shared(new Action(std::move(action)), dropAtHome);
    return [queue, shared](auto... arguments) {
      Post(queue, [shared, ... arguments = std::move(arguments)]() mutable { (*shared)(std::move(arguments)...); });
    };
  }

  // Once a frame: runs what has been posted so far. An action that throws is logged, and the others still run.
  static void Run();

 private:
  using Queue = std::weak_ptr<rt::Peer::Mailbox>;
  static void Post(const Queue& queue, std::function<void()> action);
};

}  // namespace vald::engine
