/*
 * Puts actions into a peer's mailbox and runs them when that peer calls Run.
 */
#include "foundation/thread_helper.h"

#include "foundation/log.h"

namespace vald::engine {

void ThreadHelper::RunOnGameThread(std::function<void()> action) {
  if (!action) return;
  if (!rt::Peer::exists()) return LOG::Error("ThreadHelper: no game runs on this thread; use OnGameThread");
  rt::Peer::current().mailbox()->Post(std::move(action));
}

void ThreadHelper::Post(const Queue& queue, std::function<void()> action) {
  // The queue is held weakly: once the mailbox is gone, lock gives null and the action is dropped
  // without being run.
  if (auto mailbox = queue.lock()) mailbox->Post(std::move(action));
}

void ThreadHelper::Run() {
  rt::Peer::Mailbox& mailbox = *rt::Peer::current().mailbox();
  if (mailbox.empty()) return;
  for (auto& action : mailbox.Take()) {
    try {
      action();
    } catch (...) {
      LOG::Exception("ThreadHelper.Run:");
    }
  }
}

}  // namespace vald::engine
