#pragma once

#include <fmt/format.h>

#include <exception>
#include <string>
#include <string_view>

#include "runtime/core/log.h"

namespace vald {

// The one log of the program. Every line starts with the number of the frame: "<12> text". Callable from any thread.
// Formats name their values by number, "{0} of {1}", and are checked by the compiler; described enumerations print as
// their names.
class LOG {
 public:
#ifdef NDEBUG
  static constexpr bool kDebug = false;
#else
  static constexpr bool kDebug = true;
#endif

  static void Log(std::string_view message) {
    Write(rt::Severity::Info, message);
  }
  static void Warning(std::string_view warning) {
    Write(rt::Severity::Warning, warning);
  }
  static void Error(std::string_view error) {
    Write(rt::Severity::Error, error);
  }
  static void Error(const char* error) {
    Error(TextOf(error));
  }

  template <class... Args>
  static void LogF(fmt::format_string<Args...> format, Args&&... args) {
    Log(fmt::format(format, std::forward<Args>(args)...));
  }
  template <class... Args>
  static void ErrorF(fmt::format_string<Args...> format, Args&&... args) {
    Error(fmt::format(format, std::forward<Args>(args)...));
  }
  // Logs the values as one text, without separators; a null pointer reads "null". For a format, use ErrorF.
  template <class... Values>
  static void ErrorJoined(const Values&... values) {
    if constexpr (sizeof...(Values) == 0) Error("null");
    else Error((TextOf(values) + ...));
  }

  // The message, then what the error and the errors nested in it say. Inside a catch block the error may be left out.
  static void Exception(std::string_view message, std::exception_ptr error = std::current_exception());
  template <class... Args>
  static void ExceptionF(std::exception_ptr error, fmt::format_string<Args...> format, Args&&... args) {
    Exception(fmt::format(format, std::forward<Args>(args)...), error);
  }

  // These do nothing in the players' build.
  static void Debug(std::string_view message) {
    if (kDebug) Log(message);
  }
  static void DebugW(std::string_view message) {
    if (kDebug) Warning(message);
  }
  static void DebugE(std::string_view message) {
    if (kDebug) Error(message);
  }
  static void Break(std::string_view message);  // an error line; a debugger that is attached stops here

  static void SetCurrentFrame(int currentFrame);
  // The newest few megabytes of the log, whoever has written them. Each text is followed by its stack trace, without
  // separators.
  static std::string GetLog();

 private:
  static void Write(rt::Severity severity, std::string_view message);
  static std::string TextOf(std::nullptr_t) {
    return "null";
  }
  static std::string TextOf(const char* text) {
    return text ? text : "null";
  }
  template <class T>
  requires(!std::is_convertible_v<T, const char*>) static std::string TextOf(const T& value) {
    return fmt::format("{}", value);
  }
};

// Writes to the log with a prefix.
class Logger {
 public:
  explicit Logger(std::string prefix) : m_prefix(std::move(prefix)) {}

  void Log(std::string_view message) const { LOG::Log(Prefixed(message)); }
  void Warning(std::string_view warning) const { LOG::Warning(Prefixed(warning)); }
  void Error(std::string_view error) const { LOG::Error(Prefixed(error)); }
  void Exception(std::string_view message, std::exception_ptr error = std::current_exception()) const {
    LOG::Exception(Prefixed(message), error);
  }

  // Logs with the name of the calling function: "NetServer[OnLeftRoom]:text".
  void LogWMN(std::string_view message, std::string_view memberName = __builtin_FUNCTION()) const {
    LOG::Log(Prefixed(message, memberName));
  }
  void ErrorWMN(std::string_view error, std::string_view memberName = __builtin_FUNCTION()) const {
    LOG::Error(Prefixed(error, memberName));
  }

  // These do nothing in any build: log calls that stay in the code for debugging.
  void Debug(std::string_view) const {}
  void DebugW(std::string_view) const {}
  void DebugE(std::string_view) const {}

 private:
  std::string Prefixed(std::string_view text) const;
  std::string Prefixed(std::string_view text, std::string_view memberName) const;

  std::string m_prefix;
};

}  // namespace vald
