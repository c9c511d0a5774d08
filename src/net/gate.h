#pragma once

#include <deque>
#include <map>

#include "net/coop_trust.h"
#include "net/net_event.h"
#include "runtime/core/math.h"
#include "runtime/core/ordered_map.h"

namespace rt::net {
class RelayClient;
class View;
struct Pose;
}  // namespace rt::net

namespace rpg {

struct CoopPlayer;

// The one gate for whatever other peers send. An event is weighed as it comes in, by what it costs, and again before it
// acts, by who says it and from where: what a guest does happens where its hero is, and its hero is where heroes can
// have run to. What has no row in gate_table.h isn't let in.
class Gate {
 public:
  // What one peer may still cost in this frame. With the buffer for unpacking it stays under 64 MB. Who leaves hands it
  // down to those who join, or coming back under a new actor id would renew it.
  struct Allowance {
    std::size_t memory = 36 << 20, unpacked = 4 << 20;
    double events = 100;   // that are handled at once; the others wait
    double requests = 40;  // of views, each with an answer of its own
    int logLines = 4;
    double eventsASecond = 300, requestsASecond = 10;

    static Allowance OfMaster() { return {.unpacked = 8 << 20, .events = 300, .eventsASecond = 2000}; }
  };

  explicit Gate(const rt::net::RelayClient& relay) : m_relay(&relay) {}
  // Keeps the master of the running game: after it has left, the relay names another player, but what it said before
  // still counts.
  void OnGameStarted(int masterID) { m_masterOfGame = masterID; }

  // --- As it comes in
  Allowance& AllowanceOf(int actorID);
  void Renew(bool eventsWait);  // once a frame
  void OnPlayerJoined(int actorID);
  void OnPlayerLeft(int actorID);
  int WorkOf(const NetEvent& e) const;  // how much of its sender's `events` it uses up
  bool LetsIn(const NetEvent& e);       // false also for what makes no sense

  // --- Before it acts
  bool MayRestart() { return m_restarts.Allows(kStall); }  // or the master could keep a guest loading for good
  void OnArrival();                                        // in a location
  void OnPut(const CoopPlayer& player, rt::Vec3 place);    // a hero, by the master
  bool MayAct(const game::IEvent& event, const CoopPlayer& sender, const ActorOfHero& actorOfHero);
  // Leaves in `pose` how far it gets.
  bool MayMove(const rt::net::View& view, const CoopPlayer& player, rt::net::Pose& pose);
  // Of an effect: before another player's camera it would hide everything.
  bool MayMake(const CoopPlayer& player, std::string_view effect, rt::Vec3 place);
  bool MayShow(const CoopPlayer& player, rt::Vec3 place) const;

 private:
  static constexpr int kNextToJoin = 0;  // in place of an actor id
  static constexpr double kStall = 10;   // seconds that a line can stand still: then so much comes at once

  // Something that takes its time.
  class Pace {
   public:
    bool Allows(double seconds);

   private:
    double m_doneAt = -kStall;
  };
  struct Walk {  // of a guest's hero
    struct Place {
      rt::Vec3 at;
      double time = 0;
    };
    std::deque<Place> places;  // on the ground where it was lately, the last one for good
    double arrival = -kStall;  // there, at its best pace
  };
  Pace m_restarts;
  struct Drop {
    std::string loid;
    int frame = 0;
  };

  int masterID() const;
  bool IsMaster(int actorID) const { return actorID == masterID(); }
  bool wasLoading() const;
  std::optional<rt::Vec3> PlaceOf(const CoopPlayer& player, rt::Vec3 near) const;
  Allowance FullAllowance(int actorID) const { return IsMaster(actorID) ? Allowance::OfMaster() : Allowance(); }
  bool IsNear(const CoopPlayer& player, rt::Vec3 place, float reach) const;
  bool MayDrop(const CoopPlayer& player, const std::string& loid);

  const rt::net::RelayClient* m_relay;
  int m_masterOfGame = 0;  // none: no game yet
  double m_renewedAt = 0, m_arrivedAt = 0;
  // By actor id
  rt::OrderedMap<int, Allowance> m_allowances;
  std::map<int, std::map<int, Pace>> m_said;  // and by the number of the event
  std::map<int, Walk> m_walks;
  std::map<int, std::vector<Drop>> m_drops;                           // by co-op index, the latest last
  std::map<int, std::map<std::string, Pace, std::less<>>> m_effects;  // and by template
};

}  // namespace rpg
