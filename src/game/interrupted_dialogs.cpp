#include "game/interrupted_dialogs.h"

#include <algorithm>
#include <map>
#include <set>
#include <string>

#include "foundation/rate_monitor.h"
#include "runtime/core/clock.h"
#include "runtime/core/peer.h"

namespace rpg::game {

struct DialogHistory {
  int count = 0;
  double nextAt = 0;  // unscaled time from which the hero may talk again
  std::set<std::string, std::less<>> heard;
  vald::RateMonitor heardAgain{4, 30};
};

static rt::PerPeer<std::map<std::string, DialogHistory, std::less<>>> s_history;  // by hero
// By character: the node with which its next dialogue begins.
static rt::PerPeer<std::map<std::string, std::string, std::less<>>> s_nextDialogs;

void RecordNextDialog(std::string_view npcID, std::string_view nodeID) {
  (*s_nextDialogs)[std::string(npcID)] = nodeID;
}

void RecordStartedDialog(std::string_view heroID, std::string_view nodeID) {
  DialogHistory& history = (*s_history)[std::string(heroID)];
  if (!history.heard.emplace(nodeID).second) history.heardAgain.Note(rt::Clock::current().unscaledTime);
}

void RecordInterruptedDialog(std::string_view heroID) {
  // seconds to wait after the second cut, doubled by each further one; after the first, the hero may talk again at once
  constexpr double kBaseWaitSeconds = 15;
  constexpr int kMaxDoublings = 8;  // limits the wait to about half an hour
  DialogHistory& history = (*s_history)[std::string(heroID)];
  const int repeats = std::min(history.count++, kMaxDoublings);
  if (repeats > 0) history.nextAt = rt::Clock::current().unscaledTime + kBaseWaitSeconds * (1 << (repeats - 1));
}

bool MayStartDialogAgain(std::string_view heroID, std::string_view npcID) {
  const double now = rt::Clock::current().unscaledTime;
  const auto found = s_history->find(heroID);
  if (found == s_history->end()) return true;
  const DialogHistory& history = found->second;
  const auto offer = s_nextDialogs->find(npcID);
  const bool isNew = offer == s_nextDialogs->end() || !history.heard.contains(offer->second);
  return now >= history.nextAt && (isNew || !history.heardAgain.isExceeded(now));
}

}  // namespace rpg::game
