#include "game/cut_talks.h"

#include <algorithm>
#include <map>
#include <string>

#include "runtime/core/clock.h"
#include "runtime/core/peer.h"

namespace rpg::game {

struct CutTalks {
  int count = 0;
  double nextAt = 0;  // unscaled time from which the hero may talk again
};

static rt::PerPeer<std::map<std::string, CutTalks, std::less<>>> s_cutTalks;  // by hero id

void NoteCutTalk(std::string_view heroID) {
  // seconds to wait after the second cut, doubled by each further one; after the first, the hero may talk again at once
  constexpr double kPause = 15;
  constexpr int kLongest = 8;  // limits the wait to about half an hour
  CutTalks& cut = (*s_cutTalks)[std::string(heroID)];
  const int again = std::min(cut.count++, kLongest);
  if (again > 0) cut.nextAt = rt::Clock::current().unscaledTime + kPause * (1 << (again - 1));
}

bool MayTalkAgain(std::string_view heroID) {
  const auto cut = s_cutTalks->find(heroID);
  return cut == s_cutTalks->end() || rt::Clock::current().unscaledTime >= cut->second.nextAt;
}

}  // namespace rpg::game
