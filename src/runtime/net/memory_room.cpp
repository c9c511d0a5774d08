/*
 * Lets clients in one process play together by leaving closures in each other's inboxes, with no
 * encoding. Joining, leaving and raising an event push into the inboxes of clients on the shared
 * list; a listener hears of it only when its own client's Service runs them in order. The shared
 * list changes at once, a client's own m_actors only as its inbox is worked off.
 */
#include "runtime/net/memory_room.h"

#include <algorithm>
#include <functional>
#include <utility>

namespace rt {

class MemoryRoom::Client final : public RelayClient {
 public:
  Client(std::shared_ptr<Clients> room, int actorID) : m_room(std::move(room)), m_actorID(actorID) {
    for (Client* other : *m_room) {
      m_actors.push_back(other->m_actorID);
      other->m_inbox.push_back([other, actorID](Listener& listener) {
        other->m_actors.push_back(actorID);
        listener.OnPlayerJoined(actorID);
      });
    }
    m_actors.push_back(actorID);
    m_inbox.push_back(&Listener::OnJoinedRoom);
    m_room->push_back(this);
  }

  ~Client() override {
    std::erase(*m_room, this);
    for (Client* other : *m_room) {
      // Takes the id by value, because this client is gone by the time the closure runs.
      other->m_inbox.push_back([other, actorID = m_actorID](Listener& listener) {
        std::erase(other->m_actors, actorID);
        listener.OnPlayerLeft(actorID);
      });
    }
  }

  bool offlineMode() const override { return false; }
  int actorID() const override { return m_actorID; }
  // Can lag behind: a master who has left stays in front until Service runs the notice, while
  // events for the master already go to his successor.
  int masterID() const override { return m_actors.front(); }
  int otherPlayerCount() const override { return int(m_actors.size()) - 1; }

  void RaiseEvent(std::uint8_t code, std::span<const std::uint8_t> content, Group group,
                  std::span<const int> targetActors) override {
    for (Client* client : *m_room) {
      if (!IsAddressed(*client, group, targetActors)) continue;
      client->m_inbox.push_back([code, bytes = std::vector(content.begin(), content.end()),
                                 sender = m_actorID](Listener& listener) { listener.OnEvent(code, bytes, sender); });
    }
  }

  void Service(Listener& listener) override {
    // Empties the inbox first: what listeners raise meanwhile waits for the next Service and can't
    // invalidate this loop.
    for (auto& tell : std::exchange(m_inbox, {})) tell(listener);
  }

 private:
  bool IsAddressed(const Client& client, Group group, std::span<const int> targetActors) const {
    if (!targetActors.empty()) return std::ranges::count(targetActors, client.m_actorID) > 0;
    if (group == Group::MasterClient) return &client == m_room->front();
    return group == Group::All || &client != this;
  }

  std::shared_ptr<Clients> m_room;
  int m_actorID;
  std::vector<int> m_actors;  // as far as this client has heard, in the order of joining
  std::vector<std::function<void(Listener&)>> m_inbox;
};

std::unique_ptr<RelayClient> MemoryRoom::Join() {
  return std::make_unique<Client>(m_clients, ++m_lastActorID);
}

}  // namespace rt
