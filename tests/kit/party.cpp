#include "kit/party.h"

#include <gtest/gtest.h>

#include "foundation/game_time.h"
#include "foundation/log.h"
#include "foundation/thread_helper.h"
#include "runtime/scene/world.h"

namespace kit {

using namespace rpg::game;

Party::Member::Member(MemoryRoom* room) {
  rt::Peer::Scope scope(peer);
  server = &rt::World::current().Create("@NetServer").Add<rpg::NetServer>();
  TQEvents::sendEvent.Bind([this](std::string_view receiver, TQEventType type, rt::Value&& data) {
    if (!server) return;  // objects that end with the peer still send
    m_events.push_back(IEvent(receiver, type, rt::Value(data)).ToString());
    m_moved = true;
    server->SendGameEvent(receiver, type, std::move(data));
  });
  if (room) room->Join(*server);
}

void Party::Member::ProcessEvents() {
  server->ProcessEvents();
  while (auto e = server->PopEvent()) {
    if (e->eventCode != rpg::CoopEvents::GameEvent) continue;
    if (e->senderID != 0) m_events.push_back("< " + e->gameEvent.ToString());
    if (maySend(e->gameEvent)) GameEvents::SendEvent(std::move(e->gameEvent));
    else vald::LOG::Error("refused " + e->gameEvent.ToString());
  }
  m_moved |= !GameEvents::idle();
}

bool Party::Member::Frame(float dt) {
  rt::Peer::Scope scope(peer);
  rt::World::current().Frame(dt);
  vald::GameTime::Update(false);
  vald::engine::ThreadHelper::Run();
  ProcessEvents();
  for (float seconds : {dt, 0.0f, 0.0f}) {
    step(seconds);
    ProcessEvents();
  }
  server->SendEvents();
  return std::exchange(m_moved, false);
}

Party::Party(int size) {
  for (int i = 0; i < size; ++i) m_members.emplace_back(size > 1 ? &m_room : nullptr);
  Settle();
}

void Party::Frames(int count, float dt) {
  for (int i = 0; i < count; ++i)
    for (Member& member : m_members) member.Frame(dt);
}

void Party::Settle() {
  int quietRounds = 0;  // after the first of them something may still be on its way
  for (int round = 0; round < 200; ++round) {
    bool moved = false;
    for (Member& member : m_members) moved |= member.Frame(0);
    quietRounds = moved ? 0 : quietRounds + 1;
    if (quietRounds == 2) return;
  }
  ADD_FAILURE() << "the events never end";
}

}  // namespace kit
