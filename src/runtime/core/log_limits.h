#pragma once

#include <cstddef>

// Limits for the log, so that strangers can't flood it with what they send.
namespace rt {

constexpr std::size_t kMaxLogLineSize = 8192;  // bytes; a longer line is cut, and ends with the number of missing bytes

// Rate limit: while this object lives, its thread can write only `lines` more lines to the log, and drops the rest.
// Each written line decreases `lines` by one.
class ScopedLogLimit {
 public:
  explicit ScopedLogLimit(int& lines);
  ~ScopedLogLimit();
  ScopedLogLimit(const ScopedLogLimit&) = delete;

 private:
  int* m_outerLimit;
};

}  // namespace rt
