#pragma once

#include <deque>

#include "game/events/game_events.h"
#include "kit/memory_room.h"
#include "net/net_server.h"

namespace kit {

// Peers that play one game, without an application: one alone is offline, several share a room and the first is their
// master.
//
//   kit::Party party(2);
//   for (auto& member : party) member.Do([&] { ...make its model...; member.step = [](float dt) { ...step it... }; });
//   party[1].Do([] { TQEvents::SendA2M_PickItem("hero2", "drop"); });
//   party.Settle();
//   EXPECT_THAT(party[1].TakeEvents(), ...);
class Party {
 public:
  class Member {
    std::vector<std::string> m_events;  // outlives the peer, whose objects may still send while they are destroyed
    bool m_moved = false;

   public:
    explicit Member(MemoryRoom* room);

    // Runs something as this peer.
    decltype(auto) Do(auto action) {
      rt::Peer::Scope scope(peer);
      return action();
    }
    // The events that this peer has sent, or got from the others, since the last call: "A2M_PickItem hero2 drop", "<
    // M2A_ItemPicked ..."
    std::vector<std::string> TakeEvents() { return std::exchange(m_events, {}); }

    rt::Peer peer;
    rt::Ref<rpg::NetServer> server;
    // One step of its game model. The last thing in it must be SendAllEvents.
    std::function<void(float dt)> step = [](float) { rpg::game::GameEvents::SendAllEvents(); };
    // The co-op layer's check of events from other peers. A refused event leaves an error in the log.
    std::function<bool(const rpg::game::IEvent& e)> maySend = [](const auto&) { return true; };

   private:
    friend class Party;
    bool Frame(float dt);  // false if no event was sent, received or delivered
    void ProcessEvents();
  };

  explicit Party(int size = 1);

  Member& operator[](int index) { return m_members.at(index); }
  auto begin() { return m_members.begin(); }
  auto end() { return m_members.end(); }

  // Frames of each member in turn, in the application's order: the clock, the network, then three steps of the model.
  void Frames(int count = 1, float dt = 0.02f);
  // Frames in which no time passes, until nothing is queued anywhere. Fails the test when the events never end.
  void Settle();

 private:
  MemoryRoom m_room;
  std::deque<Member> m_members;
};

}  // namespace kit
