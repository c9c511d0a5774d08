#pragma once

#include <deque>
#include <map>

#include "net/coop_trust.h"
#include "net/net_event.h"
#include "runtime/core/math.h"
#include "runtime/core/ordered_map.h"

namespace rt {
class NavPath;
}

namespace rt::net {
class RelayClient;
class View;
struct Pose;
}  // namespace rt::net

namespace rpg {

struct CoopPlayer;

// Anti-cheat and rate limits: checks every event from another peer twice. IsAccepted, when it arrives: its size, and
// how often such events come. MayAct, before it is handled: whether its sender may send it, and whether the sender's
// hero is near enough. MayMove lets a hero get only where it can have run to. An event without a row in gate_table.h is
// refused.
class Gate {
 public:
  // Rate limits: what one peer may still cost. Limits with a rate refill by that much a second, up to the number here.
  // `logLines` is full again each second, `memory` each frame, but more slowly while a level loads. Together with the
  // buffer for unpacking, a peer's events take less than 64 MB. When a player leaves, the next one to join takes over
  // its used-up limits: otherwise rejoining under a new actor id would reset them.
  struct Allowance {
    std::size_t memory = 36 << 20, unpacked = 4 << 20;
    double events = 100;   // cost of the events that are handled at once (HandlingCostOf); the others wait
    double requests = 40;  // for the ownership of network views; each costs a reply
    int logLines = 4;      // in this second
    double eventsPerSecond = 300, requestsPerSecond = 10, unpackedPerSecond = 1 << 20;

    static Allowance OfMaster() {
      return {.unpacked = 16 << 20, .events = 300, .eventsPerSecond = 2000, .unpackedPerSecond = 4 << 20};
    }
  };

  explicit Gate(const rt::net::RelayClient& relay) : m_relay(&relay) {}
  // Remembers the master of the running game. After it has left, the relay names another player as master, but events
  // that the old one sent before still count.
  void OnGameStarted(int masterID) { m_masterOfGame = masterID; }

  // --- When an event arrives
  Allowance& AllowanceOf(int actorID);
  void RefillAllowances(bool eventsWait);  // once a frame
  void OnPlayerJoined(int actorID);
  void OnPlayerLeft(int actorID);
  int HandlingCostOf(const NetEvent& e) const;  // how much the event takes from its sender's Allowance::events
  bool IsAccepted(const NetEvent& e);           // false if the event comes too often, is too long or makes no sense

  // --- Before an event is handled
  bool MayRestart() { return m_restarts.Allows(kMaxStallSeconds); }  // for masters who restart again and again
  void OnPeerEnteredLocation();                                      // call it when this peer has entered a location
  void OnPlayerRemoved(int actorID);                            // call it when the game has no such player any more
  void OnHeroPlaced(const CoopPlayer& player, rt::Vec3 place);  // call it when the master has placed a hero
  bool MayAct(const game::IEvent& event, const CoopPlayer& sender, const ActorOfHero& actorOfHero);
  // Where a player's hero has really got to. His game can say that he stands a step further, in a shut gate or over a
  // pit, so that the nearest ground is the one beyond it. Null if he isn't in the location.
  std::optional<rt::Vec3> VerifiedPlaceOf(const CoopPlayer& player) const;
  // If the view can't have got as far as `pose` yet, moves `pose` back to the furthest point that it can have reached.
  bool MayMove(const rt::net::View& view, const CoopPlayer& player, rt::net::Pose& pose);
  // Anti-cheat: whether a player may create an effect, or show one, at this place. Right in front of another player's
  // camera it would hide everything.
  bool MayCreateEffect(const CoopPlayer& player, std::string_view effect, rt::Vec3 place);
  bool MayShowEffect(const CoopPlayer& player, rt::Vec3 place) const;
  // True for a moment after this peer has loaded. What a player did meanwhile is then allowed even far away from him:
  // he may have moved on since.
  bool hasJustLoaded() const;

 private:
  static constexpr int kNextJoiner = 0;  // key of the limits that the next player to join takes over
  // Seconds that a connection can stall. Then all that was sent meanwhile arrives at once.
  static constexpr double kMaxStallSeconds = 10;

  // For one kind of event. After a pause it allows at once what fits into kMaxStallSeconds.
  class RateLimit {
   public:
    bool Allows(double seconds);

   private:
    double m_lastAllowedAt = -kMaxStallSeconds;
  };
  struct RecentWalk {  // where a guest's hero has been lately
    struct Place {
      rt::Vec3 at;
      double time = 0;
    };
    std::deque<Place> places;            // on the ground; the latest is kept however old it is
    double arrival = -kMaxStallSeconds;  // the earliest time at which it can have reached the latest place

    // Goes along the way from the latest place, as far as the hero can have got by now. Returns metres.
    float Follow(const rt::NavPath& way, float pace);
  };
  RateLimit m_restarts;

  int masterID() const;
  bool IsMaster(int actorID) const { return actorID == masterID(); }
  std::optional<rt::Vec3> PlaceOf(const CoopPlayer& player, rt::Vec3 near) const;
  Allowance FullAllowance(int actorID) const { return IsMaster(actorID) ? Allowance::OfMaster() : Allowance(); }
  bool IsNear(const CoopPlayer& player, rt::Vec3 place, float reach) const;
  bool IsNearGround(const CoopPlayer& player, rt::Vec3 place) const;

  const rt::net::RelayClient* m_relay;
  int m_masterOfGame = 0;  // 0 before a game has started
  double m_refilledAt = 0, m_arrivedAt = 0;
  // By actor id
  rt::OrderedMap<int, Allowance> m_allowances;
  std::map<int, std::map<int, RateLimit>> m_rateLimits;  // by actor id, then by the number of the event
  std::map<int, RecentWalk> m_walks;
  std::map<int, std::map<std::string, RateLimit, std::less<>>> m_effects;  // by actor id, then by the effect's template
};

}  // namespace rpg
