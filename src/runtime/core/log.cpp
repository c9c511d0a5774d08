/*
 * Passes log lines through an optional per-thread limit and a size cut, prints them unless quiet,
 * then hands them to the listeners. The listener list and the quiet flag are shared by all threads
 * and guarded by one lock, while the limit belongs to the writing thread.
 */
#include "runtime/core/log.h"

#include <cstdio>
#include <exception>
#include <memory>
#include <mutex>
#include <utility>
#include <vector>

#include "runtime/core/log_limits.h"

namespace rt {

namespace {
struct Sink {
  std::recursive_mutex lock;
  std::vector<std::pair<int, std::shared_ptr<LogSink::Listener>>> listeners;
  int nextListenerNumber = 1;
  bool quiet = false;
};
Sink& sink() {
  static Sink* s = new Sink;  // never deleted: it must outlive every thread that may still write
  return *s;
}
// Points at the caller's counter, or is null without a limit. The counter must outlive the
// ScopedLogLimit. A nested limit replaces the outer one until it ends, so its lines don't count
// against the outer.
thread_local int* t_logLinesLeft = nullptr;
}  // namespace

ScopedLogLimit::ScopedLogLimit(int& lines) : m_outerLimit(std::exchange(t_logLinesLeft, &lines)) {}

ScopedLogLimit::~ScopedLogLimit() {
  t_logLinesLeft = m_outerLimit;
}

void LogSink::Write(Severity severity, std::string_view text, std::string_view stack) {
  if (t_logLinesLeft && *t_logLinesLeft <= 0) return;
  if (t_logLinesLeft) --*t_logLinesLeft;
  std::string shortened;
  if (text.size() > kMaxLogLineSize) {
    std::size_t keptSize = kMaxLogLineSize;
    while (keptSize > 0 && (text[keptSize] & 0xC0) == 0x80) --keptSize;  // doesn't cut a UTF-8 character in two
    // `text` is only a view, so `shortened` has to live until the listeners have run.
    text = shortened = fmt::format("{}... ({} bytes more)", text.substr(0, keptSize), text.size() - keptSize);
  }
  // Listeners are called from this copy after the lock is released, so a slow one doesn't hold up
  // other threads. The shared pointers keep a listener alive if Unlisten removes it meanwhile.
  std::vector<std::shared_ptr<Listener>> listeners;
  {
    std::lock_guard guard(sink().lock);
    if (!sink().quiet) {
      std::FILE* out = severity == Severity::Error ? stderr : stdout;
      std::fwrite(text.data(), 1, text.size(), out);
      std::fputc('\n', out);
      if (!stack.empty()) std::fwrite(stack.data(), 1, stack.size(), out), std::fputc('\n', out);
    }
    for (auto& [number, listener] : sink().listeners) listeners.push_back(listener);
  }
  for (auto& listener : listeners) (*listener)(severity, text, stack);
}

int LogSink::Listen(Listener listener) {
  std::lock_guard guard(sink().lock);
  sink().listeners.emplace_back(sink().nextListenerNumber, std::make_shared<Listener>(std::move(listener)));
  return sink().nextListenerNumber++;
}

void LogSink::Unlisten(int number) {
  std::lock_guard guard(sink().lock);
  std::erase_if(sink().listeners, [&](auto& entry) { return entry.first == number; });
}

void LogSink::SetQuiet(bool quiet) {
  std::lock_guard guard(sink().lock);
  sink().quiet = quiet;
}

void LogCaughtException(std::string_view where) noexcept {
  try {
    // Rethrows to find out the type, so this must run inside a catch block: with no exception
    // being handled, `throw` ends the program.
    throw;
  } catch (const std::exception& error) {
    LogError("{}: {}", where, error.what());
  } catch (...) {
    LogError("{}: unknown error", where);
  }
}

}  // namespace rt
