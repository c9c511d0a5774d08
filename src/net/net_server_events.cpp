// Sends and receives the network server's events.

#include <stdexcept>

#include "foundation/log.h"
#include "foundation/zip.h"
#include "game/events/event_sender.h"
#include "game/events/fights.h"
#include "game/events/game_events.h"
#include "game/events/items.h"
#include "game/events/tq_event_names.h"
#include "net/net_server.h"
#include "runtime/core/clock.h"
#include "runtime/core/log_limits.h"
#include "runtime/net/views.h"

namespace rpg {

using game::IEvent, game::Route, game::TQEventType;
namespace TQEvents = game::TQEvents;
using vald::LOG;

constexpr std::size_t kMinBytesToCompress = 150;  // bytes

// --- Queueing --------------------------------------------------------------------------------------------------------

void NetServer::SendEvent(CoopEvents code, rt::Value value, ReceiverGroup group) {
  QueueCoopEvent(code, std::move(value), {group});
}

void NetServer::SendEvent(CoopEvents code, rt::Value value, std::vector<int> receivers) {
  if (!receivers.empty()) QueueCoopEvent(code, std::move(value), {.targetActors = std::move(receivers)});
}

void NetServer::QueueCoopEvent(CoopEvents code, rt::Value value, Options options) {
  if (Events(code) == Events::GameEvent || Events(code) == Events::GameEvent_Complex)
    return LOG::ErrorF("NetServer.RaiseToMergeGameEvents: invalid event type {0}", Events(code));
  m_toSendEvents.emplace_back(code, std::move(options), "", TQEventType::Invalid, std::move(value));
}

void NetServer::SendGameEvent(std::string_view receiver, TQEventType type, rt::Value&& data) {
  Route route = RouteOf(type);
  if (IsMasterOnly(route) && !m_isMaster)
    return game::GameEvents::Trace("dropped, only the master sends it", receiver, type, data);
  switch (route) {
    case Route::A2A:
    case Route::M2A: return SendGameEvent(ReceiverGroup::All, receiver, type, std::move(data));
    case Route::A2M:
    case Route::M2M: return SendGameEvent(ReceiverGroup::MasterClient, receiver, type, std::move(data));
    case Route::A2O:
    case Route::M2O: return SendGameEvent(ReceiverGroup::Others, receiver, type, std::move(data));
    case Route::S2S: return SendGameEvent(ReceiverGroup::Self, receiver, type, std::move(data));
    case Route::M2P: return SendToPlayerOfHero(receiver, type, std::move(data));
    case Route::None: return;
  }
}

void NetServer::SendToPlayerOfHero(std::string_view heroID, TQEventType type, rt::Value&& data) {
  if (isLocalHero && isLocalHero(heroID)) return SendGameEvent(ReceiverGroup::Self, heroID, type, std::move(data));
  if (!m_isCoop) return;
  if (std::optional<int> actor = actorOfHero ? actorOfHero(heroID) : std::nullopt)
    return SendGameEvent(heroID, type, std::move(data), *actor);
  LOG::ErrorF("NetServer.SendGameEvent: player with id '{0}' not found. eventType={1}", heroID, type);
}

void NetServer::SendGameEvent(ReceiverGroup group, std::string_view receiver, TQEventType type, rt::Value&& data) {
  m_toSendEvents.emplace_back(CoopEvents::GameEvent, Options{group}, receiver, type, std::move(data));
}

void NetServer::SendGameEvent(std::string_view receiver, TQEventType type, rt::Value&& data, int playerID) {
  if (!m_isMaster) return;
  m_toSendEvents.emplace_back(CoopEvents::GameEvent, Options{.targetActors = {playerID}}, receiver, type,
                              std::move(data));
}

// --- Processing ------------------------------------------------------------------------------------------------------

// Only moves events into other queues: no handler runs, so nothing is sent meanwhile.
void NetServer::ProcessEvents() {
  bool offline = !m_isCoop;  // true also between two connections
  for (ServerEvent& e : m_toSendEvents) {
    try {
      if (e.options.group > ReceiverGroup::Self && (offline || e.options.targetActors.empty()))
        LOG::ErrorF("NetServer.ProcessEvents: invalid receiver group '{0}'", int(e.options.group));
      else if (offline) ProcessOffline(e);
      else ProcessOnline(e);
    } catch (...) {
      LOG::ExceptionF(std::current_exception(), "NetServer.SendEvents: event={0}", e.eventType());
    }
  }
  m_toSendEvents.clear();
}

void NetServer::ProcessOffline(ServerEvent& e) {
  if (!e.isGameEvent()) return;
  if (e.options.group != ReceiverGroup::Others) return game::GameEvents::SendEvent(std::move(e.content));
  game::GameEvents::Trace("dropped, there are no others", e.content.receiver(), e.content.eventType(),
                          e.content.data());
}

void NetServer::ProcessOnline(ServerEvent& e) {
  auto deliver = [&](IEvent content) {
    if (e.isGameEvent()) m_receivedEvents.push_back({.eventCode = e.code, .gameEvent = std::move(content)});
  };
  ReceiverGroup& group = e.options.group;
  if (e.options.targetActors.empty()) {
    if (group == ReceiverGroup::Self || (group == ReceiverGroup::MasterClient && m_isMaster))
      return deliver(std::move(e.content));
    if (group == ReceiverGroup::All) {
      deliver(e.content);
      group = ReceiverGroup::Others;
    }
  }
  if (m_relay.otherPlayerCount() > 0) m_gameEventsToMerge.push_back(std::move(e));
}

// --- Raising ---------------------------------------------------------------------------------------------------------

void NetServer::SendEvents() {
  if (m_isMaster && m_otherPlayers.empty()) m_gameEventsToMerge.clear();
  if (m_gameEventsToMerge.empty()) return;
  try {
    // How many arrays it would take to send the events in their order. The master's answers to several players
    // alternate, and an array for each would exceed the relay's rate limit: if there are many, each player gets all of
    // its events together.
    std::size_t runs = 1;
    for (std::size_t i = 1; i < m_gameEventsToMerge.size(); ++i)
      runs += m_gameEventsToMerge[i].options != m_gameEventsToMerge[i - 1].options;
    constexpr std::size_t kMaxRuns = 4;
    if (!m_isMaster || runs <= kMaxRuns) SendGroupedByReceivers({});
    else
      for (int player : m_otherPlayers) SendGroupedByReceivers(player);
  } catch (...) {
    LOG::Exception("NetServer.SendEvents");
  }
  m_gameEventsToMerge.clear();
}

// Sends the events that are for `player`; without one all events, each run of them to its own receivers.
void NetServer::SendGroupedByReceivers(std::optional<int> player) {
  const Options toPlayer{.targetActors = {player.value_or(0)}};
  const Options* run = player ? &toPlayer : &m_gameEventsToMerge.front().options;
  m_outgoingEvents.clear();
  for (const ServerEvent& e : m_gameEventsToMerge) {
    const std::vector<int>& targets = e.options.targetActors;
    if (player && !targets.empty() && std::ranges::count(targets, *player) == 0) continue;
    if (!player && e.options != *run) SendEventArray(*std::exchange(run, &e.options));
    if (!WriteItem(e)) continue;
    vald::ByteView item = m_streamBuffer.data();
    if (m_outgoingEvents.size() + item.size() > kMaxArraySize) SendEventArray(*run);
    m_outgoingEvents.insert(m_outgoingEvents.end(), item.begin(), item.end());
  }
  SendEventArray(*run);
}

// Writes into a buffer of its own, so that an event that fails halfway leaves nothing in the array.
bool NetServer::WriteItem(const ServerEvent& e) {
  m_streamBuffer.Reset();
  try {
    if (e.isGameEvent()) {
      SerializeGameEvent(e.content, m_streamBuffer);
    } else {
      m_streamBuffer.WriteByte(std::uint8_t(e.code));
      m_streamBuffer.WriteObject(e.content.data());
    }
    return true;
  } catch (...) {
    LOG::ExceptionF(std::current_exception(), "NetServer.RaiseToMergeGameEvents: eventType={0} content type={1}",
                    e.eventType(),
                    e.isGameEvent() ? "rpg.game.GameEvents+Event" : ByteStream::TypeName(e.content.data()));
    return false;
  }
}

void NetServer::SerializeGameEvent(const IEvent& e, ByteStreamBuffer& buffer) {
  int token = TQEvents::GetSerializationToken(e.data());
  buffer.WriteByte(std::uint8_t(token < 0 ? Events::GameEvent : Events::GameEvent_Complex));
  buffer.WriteByte(std::uint8_t(e.eventType()));
  buffer.WriteString(e.receiver());
  if (token < 0) buffer.WriteObject(e.data());
  else TQEvents::SerializeParameter(token, e.data(), buffer);
}

void NetServer::SendEventArray(const Options& options) {
  if (m_outgoingEvents.empty()) return;
  Events code = Events::EventArray;
  vald::ByteView content = m_outgoingEvents;
  if (m_outgoingEvents.size() >= kMinBytesToCompress) {
    int size = 0;
    if (!vald::Zip::CompressInplace(m_outgoingEvents, zipBuffer(), size)) {
      LOG::ErrorF("NetServer.RaiseEvent: unable to compress event {0}", code);
    } else if (std::size_t(size) < m_outgoingEvents.size()) {
      code = Events::EventArray_Compressed;
      content = zipBuffer().first(std::size_t(size));
    }
  }
  m_relay.RaiseEvent(std::uint8_t(code), content, rt::net::Group(options.group), options.targetActors);
  m_outgoingEvents.clear();
}

// The buffer isn't initialised, so it takes real memory only as far as it is used.
vald::ByteBuffer NetServer::zipBuffer() {
  if (!m_buffer) m_buffer = std::make_unique_for_overwrite<std::uint8_t[]>(kMaxEventSize);
  return {m_buffer.get(), kMaxEventSize};
}

// --- Receiving -------------------------------------------------------------------------------------------------------

void NetServer::OnEvent(std::uint8_t code, vald::ByteView content, int senderID) {
  if (!m_isCoop) return;
  Gate::Allowance& allowance = gate.AllowanceOf(senderID);
  rt::ScopedLogLimit logLimit(allowance.logLines);
  try {
    PushReceivedEvent(Events(code), content, senderID, allowance);
  } catch (...) {
    LOG::ExceptionF(std::current_exception(), "NetServer.PushReceivedEvent: eventType={0} content type={1}",
                    Events(code), ByteStream::Type::ByteArray);
  }
}

void NetServer::PushReceivedEvent(Events eventType, vald::ByteView content, int senderID, Gate::Allowance& allowance) {
  if (views && views->IsViewEvent(std::uint8_t(eventType))) {
    if (std::uint8_t(eventType) == views->kOwnershipRequest) {
      if (allowance.requests < 1) throw std::runtime_error("too many requests");
      --allowance.requests;
    }
    return views->OnEvent(std::uint8_t(eventType), content, senderID);
  }
  if (content.size() > kMaxEventSize) throw std::runtime_error("too long");
  if (eventType == Events::EventArray) return ParseEventArray(content, senderID, allowance);
  if (eventType != Events::EventArray_Compressed) throw std::runtime_error("peers send only arrays");
  if (allowance.unpacked == 0) throw std::runtime_error("too much to unpack at once");
  vald::ByteBuffer room = zipBuffer().first(std::min(allowance.unpacked, kMaxEventSize));
  int size = 0;
  bool unpacked = vald::Zip::DecompressInplace(content, room, size);  // logs what is broken or too long
  allowance.unpacked -= unpacked ? std::size_t(size) : room.size();
  if (unpacked) ParseEventArray(zipBuffer().first(std::size_t(size)), senderID, allowance);
}

void NetServer::ParseEventArray(vald::ByteView array, int senderID, Gate::Allowance& allowance) {
  ByteStreamBuffer buffer(array);
  buffer.LimitMemory(allowance.memory);
  std::uint8_t code = 0;
  bool hasRefused = false;
  constexpr int kMaxPostponedEvents = 3000;  // events of one player: half a minute of wild play
  // Events of the master: four players cause as many in most of a minute, and they wait here while this peer loads.
  constexpr int kMaxPostponedOfMaster = 5000;
  int left = senderID == masterID() ? kMaxPostponedOfMaster : kMaxPostponedEvents;
  for (const Event& waiting : m_receivedEvents)
    if (waiting.senderID == senderID) left -= gate.HandlingCostOf(waiting);
  try {
    while (!buffer.end()) {
      if (--left < 0) throw std::runtime_error("too many events are waiting");
      code = buffer.ReadByte();
      Event e{.eventCode = CoopEvents(code), .senderID = senderID};
      if (Events(code) == Events::GameEvent || Events(code) == Events::GameEvent_Complex) {
        e.eventCode = CoopEvents::GameEvent;
        e.gameEvent = DeserializeGameEvent(buffer, Events(code) == Events::GameEvent_Complex);
        e.gameEvent.SetSenderID(senderID);
        const Route route = RouteOf(e.gameEvent.eventType());
        if (route == Route::A2A || route == Route::A2O) e.number = ++m_lastEventNumbers[senderID];
      } else {
        e.obj = buffer.ReadObject();
      }
      // After the master has left, requests that were meant for it may reach this peer: refuses them without a log
      // line.
      const bool masterHasLeft = m_masterDisconnected;
      if (MayReceive(e)) {
        left -= gate.HandlingCostOf(e) - 1;
        m_receivedEvents.push_back(std::move(e));
      } else if (!masterHasLeft && !std::exchange(hasRefused, true)) {  // logs only one refusal for each array
        LOG::ErrorF("NetServer.ParseEventArray: refused {0} of player {1}",
                    e.isGameEvent() ? rt::EnumName(e.gameEvent.eventType()) : rt::EnumName(e.eventCode), senderID);
      }
    }
  } catch (...) {
    LOG::ExceptionF(std::current_exception(), "NetServer.ParseEventArray: eventCode={0} coop eventType={1}", code,
                    CoopEvents(code));
    std::throw_with_nested(std::runtime_error("Can't parse all evetns"));
  }
}

IEvent NetServer::DeserializeGameEvent(ByteStreamBuffer& buffer, bool complex) {
  auto type = TQEventType(buffer.ReadByte());
  std::string receiver = buffer.ReadString();
  return {receiver, type, complex ? TQEvents::DeserializeParameter(buffer) : buffer.ReadObject()};
}

bool NetServer::MayReceive(const Event& e) {
  if (e.isGameEvent()) {
    const Route route = RouteOf(e.gameEvent.eventType());
    const game::AllowedSender sender = game::AllowedSenderOf(e.gameEvent.eventType());
    // Such events never leave their sender's peer.
    if (sender == game::AllowedSender::ThisPeerOnly || route == Route::M2M) return false;
    if (sender == game::AllowedSender::MasterOnly && (e.senderID != masterID() || m_masterDisconnected)) return false;
    if (route == Route::A2M && !m_isMaster) return false;
  }
  return gate.IsAccepted(e);
}

int NetServer::LastEventNumberBeforeJoin(int newcomerID, int speakerID) const {
  const auto* numbers = m_eventNumbersAtJoin.Get(newcomerID);
  const int* last = numbers ? numbers->Get(speakerID) : nullptr;
  return last ? *last : 0;
}

NetServer::Event* NetServer::PeekEvent() {
  return m_receivedEvents.empty() ? nullptr : &m_receivedEvents.front();
}

std::optional<NetServer::Event> NetServer::PopEvent() {
  if (m_receivedEvents.empty()) return {};
  Event e = std::move(m_receivedEvents.front());
  m_receivedEvents.pop_front();
  return e;
}

std::optional<NetServer::Event> NetServer::PopDueEvent() {
  while (std::optional<Event> e = PopEvent()) {
    if (e->senderID == 0) return e;
    double& left = gate.AllowanceOf(e->senderID).events;
    if (left >= 1) return left -= gate.HandlingCostOf(*e), e;
    m_postponedEvents.push_back(*std::move(e));
  }
  return {};
}

}  // namespace rpg
