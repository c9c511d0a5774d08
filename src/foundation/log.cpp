#include "foundation/log.h"

#include <fmt/chrono.h>

#include <atomic>
#include <csignal>
#include <ctime>
#include <mutex>

namespace vald {

namespace {

// One for the whole program, not for each peer: threads that know no peer write to the log, too.
std::atomic<int> s_currentFrame = 0;

void WriteLine(rt::Severity severity, std::string_view message) {
  rt::LogSink::Write(severity, fmt::format("<{0}> {1}", s_currentFrame.load(std::memory_order_relaxed), message));
}

struct RecentLog {
  static constexpr std::size_t kMinBytesKept = 2 << 20;  // bytes; it holds at least these, and at most twice as many
  std::mutex lock;
  std::string text;

  RecentLog() {
    text.reserve(0x20000);
    rt::LogSink::Listen([this](rt::Severity, std::string_view line, std::string_view stack) {
      std::lock_guard guard(lock);
      text.append(line).append(stack);
      if (text.size() > 2 * kMinBytesKept) text.erase(0, text.size() - kMinBytesKept);
    });
    std::time_t now = std::time(nullptr);
    std::tm local{};
    WriteLine(rt::Severity::Info, localtime_r(&now, &local) ? fmt::format("DateTime.Now test: {:%F %T}", local)
                                                            : "DateTime.Now test failed");
  }
};

RecentLog& recentLog() {
  static RecentLog* log = new RecentLog;  // outlives every thread that may still write
  return *log;
}

// Exceptions carry no stack trace here, so that part stays empty.
std::string ExceptionMessage(std::exception_ptr error) {
  if (!error) return {};
  try {
    std::rethrow_exception(error);
  } catch (const std::exception& caught) {
    auto* outer = dynamic_cast<const std::nested_exception*>(&caught);
    return fmt::format("\nEXCEPTION: {}\nSTACK: {}", caught.what(),
                       ExceptionMessage(outer ? outer->nested_ptr() : nullptr));
  } catch (...) {
    return "\nEXCEPTION: unknown error\nSTACK: ";
  }
}

}  // namespace

void LOG::Write(rt::Severity severity, std::string_view message) {
  recentLog();
  WriteLine(severity, message);
}

void LOG::Exception(std::string_view message, std::exception_ptr error) {
  Error(std::string(message) + ExceptionMessage(error));
}

void LOG::Break(std::string_view message) {
  if (!kDebug) return;
  Error(message);
  auto before = std::signal(SIGTRAP, SIG_IGN);  // an attached debugger still stops here; without one nothing happens
  std::raise(SIGTRAP);
  std::signal(SIGTRAP, before);
}

void LOG::SetCurrentFrame(int currentFrame) {
  recentLog();
  s_currentFrame.store(currentFrame, std::memory_order_relaxed);
}

std::string LOG::GetLog() {
  RecentLog& log = recentLog();
  std::lock_guard guard(log.lock);
  return log.text;
}

std::string Logger::Prefixed(std::string_view text) const {
  return fmt::format("{}: {}", m_prefix, text);
}

std::string Logger::Prefixed(std::string_view text, std::string_view memberName) const {
  return fmt::format("{}[{}]:{}", m_prefix, memberName, text);
}

}  // namespace vald
