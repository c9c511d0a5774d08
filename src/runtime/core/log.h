#pragma once

#include <fmt/format.h>

#include <functional>
#include <string>
#include <string_view>

namespace rt {

enum class Severity { Info, Warning, Error };

// Where the program's log lines end up: standard output (errors: standard error), and the listeners. Callable from any
// thread; a listener is called on the thread that writes.
class LogSink {
 public:
  using Listener = std::function<void(Severity severity, std::string_view text, std::string_view stack)>;

  static void Write(Severity severity, std::string_view text, std::string_view stack = {});
  static int Listen(Listener listener);  // returns the number that Unlisten takes
  static void Unlisten(int number);
  static void SetQuiet(bool quiet);  // true: lines go only to the listeners, not to standard output or error; for tests
};

template <class... Args>
void LogInfo(fmt::format_string<Args...> format, Args&&... args) {
  LogSink::Write(Severity::Info, fmt::format(format, std::forward<Args>(args)...));
}
template <class... Args>
void LogWarning(fmt::format_string<Args...> format, Args&&... args) {
  LogSink::Write(Severity::Warning, fmt::format(format, std::forward<Args>(args)...));
}
template <class... Args>
void LogError(fmt::format_string<Args...> format, Args&&... args) {
  LogSink::Write(Severity::Error, fmt::format(format, std::forward<Args>(args)...));
}

// Logs the error that is being handled, with `where` in front.
void LogCaughtException(std::string_view where) noexcept;

// Runs one callback: an error that it throws is logged with `where` and ends only the callback.
template <class Callback>
bool CatchAndLog(std::string_view where, Callback&& callback) {
  try {
    callback();
    return true;
  } catch (...) {
    LogCaughtException(where);
    return false;
  }
}

}  // namespace rt
