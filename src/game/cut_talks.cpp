#include "game/cut_talks.h"

#include <algorithm>
#include <map>
#include <set>
#include <string>

#include "foundation/rate_monitor.h"
#include "runtime/core/clock.h"
#include "runtime/core/peer.h"

namespace rpg::game {

struct Talks {
  int count = 0;
  double nextAt = 0;  // unscaled time from which the hero may talk again
  std::set<std::string, std::less<>> heard;
  vald::RateMonitor heardAgain{4, 30};
};

// By character: the node with which its dialogue would begin.
static rt::PerPeer<std::map<std::string, Talks, std::less<>>> s_talks;
static rt::PerPeer<std::map<std::string, std::string, std::less<>>> s_offers;  // by character: the node it starts with

void NoteOffer(std::string_view npcID, std::string_view nodeID) {
  (*s_offers)[std::string(npcID)] = nodeID;
}

void NoteTalk(std::string_view heroID, std::string_view nodeID) {
  Talks& talks = (*s_talks)[std::string(heroID)];
  if (!talks.heard.emplace(nodeID).second) talks.heardAgain.Note(rt::Clock::current().unscaledTime);
}

void NoteCutTalk(std::string_view heroID) {
  // seconds to wait after the second cut, doubled by each further one; after the first, the hero may talk again at once
  constexpr double kPause = 15;
  constexpr int kLongest = 8;  // limits the wait to about half an hour
  Talks& cut = (*s_talks)[std::string(heroID)];
  const int again = std::min(cut.count++, kLongest);
  if (again > 0) cut.nextAt = rt::Clock::current().unscaledTime + kPause * (1 << (again - 1));
}

bool MayTalkAgain(std::string_view heroID, std::string_view npcID) {
  const double now = rt::Clock::current().unscaledTime;
  const auto found = s_talks->find(heroID);
  if (found == s_talks->end()) return true;
  const Talks& talks = found->second;
  const auto offer = s_offers->find(npcID);
  const bool isNew = offer == s_offers->end() || !talks.heard.contains(offer->second);
  return now >= talks.nextAt && (isNew || !talks.heardAgain.isExceeded(now));
}

}  // namespace rpg::game
