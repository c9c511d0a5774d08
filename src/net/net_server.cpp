#include "net/net_server.h"

#include "runtime/scene/world.h"

RT_DESCRIBE(rpg::NetServer) {}

namespace rpg {

void NetServer::OnCreate() {
  rt::World& world = rt::World::current();
  world.KeepAlive(object());
  // With the devices: what has arrived is there for the steps of this frame.
  world.Join(rt::World::Stage::Devices, [me = rt::Ref(this)] {
    if (me) me->m_relay->Service(*me);
  });
}

void NetServer::UseRelay(std::unique_ptr<rt::RelayClient> relay) {
  Clear();
  m_relay = std::move(relay);
  m_isCoop = !offlineMode();
}

void NetServer::Clear() {
  m_isCoop = false;
  m_isMaster = true;
  m_otherPlayers.clear();
  m_toSendEvents.clear();
  m_gameEventsToMerge.clear();
  m_receivedEvents.clear();
}

void NetServer::OnJoinedRoom() {
  m_isMaster = netPlayerID() == masterID();
}

void NetServer::OnPlayerJoined(int actorID) {
  m_otherPlayers.push_back(actorID);
}

void NetServer::OnPlayerLeft(int actorID) {
  std::erase(m_otherPlayers, actorID);
}

}  // namespace rpg
