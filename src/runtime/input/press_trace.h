#pragma once

#include "runtime/core/clock.h"
#include "runtime/core/log.h"
#include "runtime/core/peer.h"

// --trace-presses: logs what each press did, or why it was ignored, in the game and in windows.
namespace rt {

inline const PerPeer<bool> tracesPresses;

template <class... Args>
void TracePress(fmt::format_string<Args...> format, Args&&... args) {
  if (*tracesPresses)
    LogInfo("Press: frame={}: {}", Clock::current().frame, fmt::format(format, std::forward<Args>(args)...));
}

}  // namespace rt
