#pragma once

#include "net/net_event.h"
#include "runtime/core/ordered_map.h"

namespace rpg {

class Coop;
class NetServer;
namespace game {
class Transformation;
}

// On the master: who may join, and when. A joiner misses all events that were sent before his copy of the game was
// made. So all that he sends waits until these have been handled, but for a second at most.
class CoopAdmission {
 public:
  struct Hero {  // one who has been admitted; kept for a reconnect after his player has left
    std::string heroID, secret;
    std::shared_ptr<game::Transformation> place;  // where he was when he left; null once the party has moved on
    int playerID = 0;  // actor id of the only player who may play this hero here; changes when he reconnects
  };

  explicit CoopAdmission(const Coop& coop) : m_coop(coop) {}

  bool HoldBack(NetEvent& e);  // keeps Connect, and what its sender sends after it; false for all other events
  std::vector<NetEvent> TakeDueEvents(const NetServer& server);
  void RestartWait();
  // Kicks joiners who don't send Connect within 10 seconds, and players who are still loading after two minutes: they
  // would take up a place for ever, and delay each change of location.
  void KickSilentJoiners(NetServer& server);

  Hero* FindHero(std::string_view heroID);
  const Hero* AddHero(std::string_view heroID, int playerID);  // null if there are too many
  void ForgetPlaces();

 private:
  bool MayAdmit(const NetServer& server) const;

  const Coop& m_coop;
  std::vector<NetEvent> m_events;  // Connect, and all after it, of players not yet admitted
  double m_waitSince = 0, m_lastAdmission = -1;
  rt::OrderedMap<int, double> m_silentSince;  // since when a player has been in the room without Connect, by actor id
  std::vector<Hero> m_heroes;                 // the latest is last
};

}  // namespace rpg
