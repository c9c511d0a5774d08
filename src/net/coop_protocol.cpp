// Sends and receives the online game's events; the table says who may send and who handles each.

#include "foundation/log.h"
#include "foundation/record_json.h"
#include "game/events/event_sender.h"
#include "game/events/game_events.h"
#include "game/events/items.h"
#include "game/events/things.h"
#include "game/events/tq_event_names.h"
#include "game/game.h"
#include "game/game_levels.h"
#include "game/location/object_makers.h"
#include "net/coop.h"
#include "net/coop_objects.h"
#include "net/coop_tasks.h"
#include "net/coop_trust.h"
#include "net/coop_views.h"
#include "net/net_server.h"
#include "runtime/core/clock.h"
#include "runtime/core/log_limits.h"
#include "shell/app.h"
#include "shell/game_starts.h"

namespace rpg {

using vald::LOG;

struct Coop::EventRule {
  enum From { Master, Admitted, Anybody };  // Admitted: has a CoopPlayer here
  enum At { AtMaster, AtGuest, AtAll };
  enum Then { GoOn, Stop };  // Stop: the events after it wait for the next update

  Events code;
  From from;
  At at;
  std::function<void(Coop&, const NetEvent&)> handle;
  Then then = GoOn;

  static const EventRule* For(Events code);
};

const Coop::EventRule* Coop::EventRule::For(Events code) {
  using enum CoopEvents;
  auto effects = [](void (CoopObjects::*handler)(const NetEvent&, const Player&, Gate&)) {
    return [=](Coop& me, const NetEvent& e) {
      (*me.m_objects.*handler)(e, *me.GetPlayerInt(e.senderID), me.m_server->gate);
    };
  };
  auto animator = [](Coop& me, const NetEvent& e) { me.m_views->OnAnimatorState(e); };
  auto tasks = [](Coop&, const NetEvent& e) {
    ByteStreamBuffer in(e.Get<vald::Bytes>());
    CoopTasks::Read(in);
  };
  auto seenMap = [](Coop&, const NetEvent& e) {
    const auto json = e.Get<std::string>();
    const auto received = vald::FromJSON<game::FogOfWarData>(json);
    const auto own = App::game() ? App::game()->fogOfWar() : nullptr;
    if (received && own && received->HasSameGridAs(*own))
      vald::FromJSON(rt::TypeOf<game::FogOfWarData>(), own.get(), json);
  };
  auto viewIDs = [](Coop&, const NetEvent& e) {
    game::GameEvents::SendEvent("", game::TQEventType::LocalServerEvent, rt::Value::Box(e));
  };
  // clang-format off
  static const EventRule rules[] = {
      {Connect,             Anybody,  AtMaster, &Coop::OnConnect},
      {LoadGame,            Master,   AtGuest,  &Coop::OnLoadGame, Stop},
      {SetGameVariables,    Master,   AtGuest,  &Coop::OnSetGameVariables},
      {LoadLevel,           Master,   AtGuest,  &Coop::OnLoadLevelEvent, Stop},
      {LoadScene,           Master,   AtGuest,  &Coop::OnLoadSceneEvent, Stop},
      {AddHero,             Master,   AtGuest,  &Coop::OnAddHero},
      {SetNetViewIDs,       Master,   AtGuest,  viewIDs},
      {ReadyToPlay,         Admitted, AtAll,    &Coop::OnReadyToPlayEvent},
      {AgreeToExit,         Admitted, AtAll,    &Coop::OnAgreeToExit},
      {PlayerParams,        Admitted, AtAll,    &Coop::OnPlayerParams},
      {CreateGameObject,    Admitted, AtAll,    effects(&CoopObjects::OnCreateGameObject)},
      {DestroyGameObject,   Admitted, AtAll,    effects(&CoopObjects::OnDestroyGameObject)},
      {GameObjectMessage,   Admitted, AtAll,    effects(&CoopObjects::OnGameObjectMessage)},
      {Map_GetHeroPos,      Admitted, AtMaster, &Coop::OnMapEvent},
      {Map_SetHeroPos,      Master,   AtGuest,  &Coop::OnMapEvent},
      {Map_SetFocusedLevel, Master,   AtGuest,  &Coop::OnMapEvent},
      {Map_OpenTreasure,    Master,   AtGuest,  &Coop::OnMapEvent},
      {Map_LoadEncounter,   Master,   AtGuest,  &Coop::OnMapEvent},
      {AnimatorState,       Admitted, AtAll,    animator},
      {OnUI,                Admitted, AtAll,    &Coop::OnOnUI},
      {PlayerPlatform,      Admitted, AtAll,    &Coop::OnPlayerPlatform},
      {Restart,             Master,   AtGuest,  &Coop::OnRestart, Stop},
      {Tasks,               Master,   AtGuest,  tasks},
      {Pass,                Master,   AtGuest,  &Coop::OnPass},
      {ComeBack,            Anybody,  AtMaster, &Coop::OnComeBack},
      {SeenMap,             Master,   AtGuest,  seenMap},
      {HeroInUse,           Master,   AtGuest,  &Coop::OnHeroInUse, Stop},
      {Difficulty,          Master,   AtGuest,  &Coop::OnDifficulty},
      {Wounds,              Master,   AtGuest,  &Coop::OnWounds},
      {DropReceived,        Master,   AtGuest,  &Coop::OnDropReceived},
      {DropSettled,         Admitted, AtMaster, &Coop::OnDropSettled},
  };
  // clang-format on
  auto* found = std::ranges::find(rules, code, &EventRule::code);
  return found == std::end(rules) ? nullptr : found;
}

// --- Receiving

bool Coop::ProcessEvent(NetEvent& e) {
  if (e.eventCode == Events::GameEvent) {
    ProcessGameEvent(e);
    return true;
  }
  // An unknown sender has left, or has sent the event before this peer was admitted.
  bool admitted = e.senderID == 0 || GetPlayerInt(e.senderID);
  const EventRule* rule = EventRule::For(e.eventCode);
  if (!rule || rule->at == (m_isMaster ? EventRule::AtGuest : EventRule::AtMaster)) return true;
  if (rule->from == EventRule::Admitted && !admitted) {
    if (e.eventCode == Events::PlayerParams) PostponeIfEarly(e);
    return true;
  }
  rt::ScopedLogLimit logLimit(logLinesLeft());
  if (rule->from == EventRule::Master && e.senderID != m_masterID) {
    LOG::ErrorF("Coop: refused {0} of player {1}, who is not the master", e.eventCode, e.senderID);
    return true;
  }

  try {
    rule->handle(*this, e);
  } catch (...) {
    bool loads =
        e.eventCode == Events::Restart || (rule->at == EventRule::AtGuest && e.eventCode < Events::ReadyToPlay);
    LOG::ExceptionF(std::current_exception(), "Coop.{0}: event={1}", loads ? "UpdateNonMaster" : "ProcessEvent",
                    e.eventCode);
  }
  return rule->then == EventRule::GoOn;
}

// Another player has sent the event while the master was making the copy of the game for this peer. If it isn't in that
// copy, it is handled once the game has been loaded.
void Coop::PostponeIfEarly(NetEvent& e) {
  if (!m_isMaster && m_state == State::None && e.senderID != m_masterID && m_server->FindPlayer(e.senderID))
    m_server->Postpone(std::move(e));
}

// Attacks, deaths and drops: they count only in the place where they have happened.
static bool CountsOnlyInItsLocation(const game::IEvent& e) {
  using enum game::AllowedSender;
  using enum game::TQEventType;
  if (e.eventType() == S2S_Dead || e.eventType() == S2S_DeathShown) return true;
  const game::AllowedSender sender = game::AllowedSenderOf(e.eventType());
  return sender == OwnHeroFights || sender == OwnHeroOrThing || sender == OwnHeroDrops;
}

// Answers a guest's refused request, so that it costs him nothing. Otherwise what he has dropped or built would be
// lost, what he has tried to pick up would stay invisible to him, and his hero would work on for nothing.
void Coop::AnswerRefusedRequest(const game::IEvent& request, const Player& guest) {
  using enum game::TQEventType;
  namespace TQEvents = game::TQEvents;
  if (!m_isMaster) return;
  if (!MaySend(request, m_masterID, m_server->actorOfHero)) return;  // a forgery: no honest guest's game sends it
  const std::string& heroID = guest.hero->instanceID();
  switch (request.eventType()) {
    case A2M_PickItem: return TQEvents::SendM2P_PickItemFailed(heroID, request.data().text());
    case A2M_Interact: return TQEvents::SendM2A_InteractionFailed(heroID, request.data().text());
    case A2M_PlaceFromHand: return TQEvents::SendA2M_DropFromHand(heroID, App::game()->InHand(heroID));
    case A2O_ItemDropped:
      // Not if something with this id is in the location: then the same drop was accepted before.
      if (!App::game()->GetHeroTransform(request.receiver()))
        App::game()->ReturnDropToGuest(ev::A2O_ItemDropped(request));
      return;
    default: return;
  }
}

void Coop::ProcessGameEvent(NetEvent& e) {
  Player* sender = GetPlayerInt(e.senderID);
  if (e.senderID != 0 && !sender) return PostponeIfEarly(e);
  if (!App::game()) return;
  if (e.number > 0 && e.refusedAt == 0 &&
      std::exchange(sender->lastHandledEventNumber, std::max(sender->lastHandledEventNumber, e.number)) >= e.number)
    return;
  // Ignores attacks, deaths and drops from a player who is still in the previous scene: if the same place is loaded
  // again, they would affect the new objects there. The master's events are never late: its change of scene arrives
  // after them.
  const Player& speaker = sender ? *sender : *m_player;
  if (speaker.inPreviousScene && speaker.playerID != m_masterID && CountsOnlyInItsLocation(e.gameEvent)) {
    AnswerRefusedRequest(e.gameEvent, speaker);
    return;
  }
  // Gives nothing to a player who has left: it would be lost.
  const game::TQEventType type = e.gameEvent.eventType();
  if (speaker.leftAt &&
      (type == game::TQEventType::A2M_PickItem || type == game::TQEventType::A2M_TakeToHandFromBackpack))
    return;
  const double now = rt::Clock::current().unscaledTime;
  if (type == game::TQEventType::A2M_PickItem) {
    // Waits for a moment if the thing still belongs to the guest who has dropped it.
    constexpr double kMaxWaitForOwner = 1;  // seconds
    const std::string_view loid = e.gameEvent.data().text(), heroID = speaker.hero->instanceID();
    if (m_drops.IsForOwnerOnly(loid) && location::MakerOf(loid) != heroID) {
      if (e.refusedAt == 0) e.refusedAt = now;
      if (now < e.refusedAt + kMaxWaitForOwner) return m_server->Postpone(std::move(e));
      return game::TQEvents::SendM2P_PickItemFailed(heroID, loid);
    }
  }
  if (!sender || m_server->gate.MayAct(e.gameEvent, *sender, m_server->actorOfHero))
    return game::GameEvents::SendEvent(std::move(e.gameEvent));
  // Ignores a creature's death without an error if it still lives here, and the sender is too far away to have killed
  // it: another player's hit may still be on its way.
  if (type == game::TQEventType::A2A_Die && !GetPlayerInt(e.gameEvent.receiver())) return;
  // After a connection has stalled, a hero's event may arrive just before the position from which it was sent: tries
  // again for a moment.
  constexpr double kRetrySeconds = 0.25;
  if (e.refusedAt == 0) e.refusedAt = now;
  if (now < e.refusedAt + kRetrySeconds) return m_server->Postpone(std::move(e));
  AnswerRefusedRequest(e.gameEvent, *sender);
  rt::ScopedLogLimit logLimit(logLinesLeft());
  LOG::ErrorF("Coop: refused {0} of player {1}, which it may not send, or not from that place", e.gameEvent.ToString(),
              e.senderID);
}

// A rate limit, so that no joiner can flood the others' logs.
int& Coop::logLinesLeft() {
  constexpr int kLogLinesPerSecond = 8;
  if (int now = int(rt::Clock::current().unscaledTime); std::exchange(m_logSecond, now) != now)
    m_logLinesLeft = kLogLinesPerSecond;
  return m_logLinesLeft;
}

Coop::Player* Coop::FindPlayerConcerned(const NetEvent& e, int playerID) const {
  if (playerID != e.senderID && e.senderID != m_masterID) throw std::runtime_error("it is about another player");
  return GetPlayerInt(playerID);
}

// --- Sending

ByteStreamBuffer& Coop::NewPayload() {
  m_streamBuffer.Reset();
  return m_streamBuffer;
}

rt::Value Coop::Payload() {
  return rt::Value::Box(m_streamBuffer.CloneData());
}

void Coop::Send(Events code, rt::Value value, int playerID) {
  const EventRule& rule = *EventRule::For(code);
  bool isOurs = m_isMaster ? rule.at != EventRule::AtMaster : rule.from != EventRule::Master;
  if (!isOurs || !m_server) return;
  if (playerID == kOthers) m_server->SendEvent(code, std::move(value), NetServer::ReceiverGroup::Others);
  else m_server->SendEvent(code, std::move(value), std::vector{playerID});
}

// --- The world map

void Coop::SendMap_GetHeroPos() {
  Send(Events::Map_GetHeroPos, {}, m_masterID);
}

void Coop::SendMap_SetHeroPos(game::Position pos, int playerID) {
  Send(Events::Map_SetHeroPos, pos, playerID);
}

void Coop::SendMap_SetFocusedLevel(std::string_view levelUID) {
  Send(Events::Map_SetFocusedLevel, levelUID);
}

void Coop::SendMap_OpenTreasure(std::string_view levelID, std::string_view levelUID) {
  ByteStreamBuffer& out = NewPayload();
  out.WriteString(levelID);
  out.WriteString(levelUID);
  Send(Events::Map_OpenTreasure, Payload());
}

void Coop::SendMap_LoadEncounter(std::string_view levelUID) {
  Send(Events::Map_LoadEncounter, levelUID);
}

void Coop::OnMapEvent(const NetEvent& e) {
  if (e.eventCode == Events::Map_SetHeroPos) e.Get<rt::Vec3>();
  if (e.eventCode == Events::Map_SetFocusedLevel && !e.obj.empty()) e.Get<std::string>();
  if (e.eventCode == Events::Map_OpenTreasure) {
    ByteStreamBuffer in(e.Get<vald::Bytes>());
    in.ReadString(), in.ReadString();
  }
  if (e.eventCode == Events::Map_LoadEncounter) {
    const std::string& scene = e.Get<std::string>();
    if (!game::GameLevels::IsRoadEncounter(scene) || !App::IsSceneNameValid(scene))
      throw std::runtime_error("this is no random encounter");
  }
  onMapEvent(e);
}

}  // namespace rpg
