#pragma once

#include <cstddef>

// So that what a stranger sends can't flood the log.
namespace rt {

constexpr std::size_t kLongestLogLine = 8192;  // bytes; a longer one is cut, and says so

// While it lives its thread may write only so many lines, and they are counted off.
class LogRation {
 public:
  explicit LogRation(int& lines);
  ~LogRation();
  LogRation(const LogRation&) = delete;

 private:
  int* m_outer;
};

}  // namespace rt
