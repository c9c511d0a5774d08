// The master's side of an online game: admits joiners, and announces every change of scene.

#include "foundation/record_json.h"
#include "game/events/game_events.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "game/events/tq_event_names.h"
#include "game/game.h"
#include "game/identifiers.h"
#include "game/location/interaction_kinds.h"
#include "game/location/location.h"
#include "game/location/object_makers.h"
#include "game/location/targets.h"
#include "game/storage/interfaces.h"
#include "net/coop.h"
#include "net/coop_pass.h"
#include "net/coop_tasks.h"
#include "net/coop_views.h"
#include "net/net_server.h"
#include "runtime/core/clock.h"
#include "shell/add_hero_point.h"
#include "shell/app.h"
#include "shell/saves/saves.h"
#include "shell/saves/slot_backups.h"

namespace rpg {

using game::GameLevels, game::TQEventType, game::Transformation;
namespace TQEvents = game::TQEvents;
using vald::ToJSON;

void Coop::UpdateMaster() {
  if (game::Game* game = App::game()) {
    std::vector<int> levels;
    for (auto& hero : game->heroes()) levels.push_back(hero->level());
    levels.resize(GlobalParams::MAX_PLAYERS);
    m_server->UpdateCurrentGameParams(game->difficulty(), std::move(levels));
    if (std::exchange(m_lastSentDifficulty, game->difficulty()) != game->difficulty())
      Send(Events::Difficulty, int(game->difficulty()));
  }

  RemoveAbsentPlayers();
  while (std::optional<NetEvent> e = m_server->PopDueEvent())
    if (!m_admission.HoldBack(*e)) ProcessEvent(*e);
  for (NetEvent& e : m_admission.TakeDueEvents(*m_server)) ProcessEvent(e);
  m_admission.KickSilentJoiners(*m_server);
  m_drops.ReturnThingsOutOfReach(*m_views, m_masterID);
  SendWounds();
}

// Removes players a second after they have left. After a connection has stalled, their last events arrive together with
// the news that they have left: this is enough time to pull a lever or to open a chest.
void Coop::RemoveAbsentPlayers() {
  constexpr double kRemovalDelaySeconds = 1;
  const double now = rt::Clock::current().unscaledTime;
  for (std::size_t i = m_players.size(); m_server->inGame() && i-- > 0;) {
    Player& player = *m_players[i];
    if (m_server->FindPlayer(player.playerID)) continue;
    if (!player.leftAt) player.leftAt = now;
    else if (now > *player.leftAt + kRemovalDelaySeconds) RemovePlayer(player.playerID);
  }
}

// Sends the guests the health of all creatures that have been hit. A creature's full health depends on the number of
// players. If one peer applies a hit before somebody joins or leaves, and another peer after that, the hit takes
// different shares of the creature's health there.
void Coop::SendWounds() {
  constexpr double kWoundsInterval = 1;  // seconds
  const double now = rt::Clock::current().unscaledTime;
  if (!onLevel() || playerCount() < 2 || !App::game()->onLocation() || now < m_woundsSentAt + kWoundsInterval) return;
  m_woundsSentAt = now;
  ByteStreamBuffer& out = NewPayload();
  for (const auto& [loid, object] : App::game()->location()->objects) {
    const auto* creature = object->behaviorAs<location::Creature>();
    if (!creature || creature->damageTaken <= 0 || !creature->alive()) continue;
    out.WriteString(loid);
    out.WriteFloat(creature->health() / creature->maxHealth());
    out.WriteFloat(creature->damageTaken);
  }
  if (!out.empty()) Send(Events::Wounds, Payload());
}

void Coop::OnThingThrown(std::string_view heroID, std::string_view loid) {
  const Player* player = GetPlayerInt(heroID);
  const std::optional<rt::Vec3> from = player ? m_server->gate.VerifiedPlaceOf(*player) : std::nullopt;
  if (from) m_drops.OnThrown(loid, *from);  // else the hero has left, and RemovePlayer has called this function before
}

void Coop::OnItemDropped(const std::string& loid) {
  const Player* owner = GetPlayerInt(location::MakerOf(loid));
  if (!owner || owner == m_player) return;
  m_drops.OnReceived(loid);
  Send(Events::DropReceived, loid, owner->playerID);
}

void Coop::OnDropSettled(const NetEvent& e) {
  const std::string& loid = e.Get<std::string>();
  const std::string& heroID = GetPlayerInt(e.senderID)->hero->instanceID();
  if (location::MakerOf(loid) == heroID) m_drops.OnSettled(loid);
  App::game()->OnReturnConfirmed(heroID, loid);
}

// --- Admitting

void Coop::OnConnect(const NetEvent& e) {
  game::Game& game = *App::game();
  const rt::net::Player* netPlayer = m_server->FindPlayer(e.senderID);
  int coopID = 1;
  while (std::ranges::count(m_players, coopID, &Player::coopID)) ++coopID;
  if (!netPlayer || GetPlayerInt(e.senderID) || coopID >= GlobalParams::MAX_PLAYERS) return;
  SharedHero hero = vald::FromJSON<gameitem::Hero>(e.obj.text());
  if (!hero) return;
  const std::string& id = hero->instanceID();
  const CoopAdmission::Hero* admitted = m_admission.FindHero(id);
  if (!game::UniqueIDGenerator::IsID(id) || game.GetHero(id) || game.GetHeroTransform(id) ||
      (admitted && admitted->playerID != e.senderID))
    return Send(Events::HeroInUse, {}, e.senderID);  // his game gives the hero another id, and sends Connect again

  constexpr std::chrono::seconds kMinBackupAge(
      10);  // a limit, since strangers can join and leave as often as they like
  if (App::AgeOfNewestBackup(App::currentSaveIndex()) > kMinBackupAge) App::BackUpRunningSlot();
  // The joiner's HUD reads its tasks and its arrow from the game's variables. This stores them there.
  if (onLevel() && game.onLocation()) App::SaveLocationSpecific(game.currentLocationID());

  const Player& newcomer = AddPlayer(*netPlayer, hero, coopID);
  if (!admitted) admitted = m_admission.AddHero(id, newcomer.playerID);
  if (admitted) Send(Events::Pass, admitted->secret, newcomer.playerID);

  Transformation place = admitted && admitted->place ? *admitted->place : GameHelpers::FindAddHeroPoint();
  ByteStreamBuffer& out = NewPayload();
  out.WriteString(ToJSON(hero));
  out.WriteString(ToJSON(game));
  out.WriteTransformation(&place);
  Send(Events::LoadGame, Payload(), newcomer.playerID);

  std::vector<int> others;
  for (auto& other : m_players)
    if (other.get() != &newcomer && other.get() != m_player) others.push_back(other->playerID);
  SendAddHero(newcomer, place, std::move(others));
  game.AddHero(hero, false, place.Clone());
  onHeroAdded(newcomer);

  for (auto& player : m_players) {
    game::ITransformation* where = game.GetHeroTransform(player->hero->instanceID());
    SendAddHero(
        *player, where ? *where : Transformation(), {newcomer.playerID},
        player->lastHandledEventNumber - m_server->LastEventNumberBeforeJoin(newcomer.playerID, player->playerID));
    SendPlayerPlatform(*player, newcomer.playerID);
  }
  SendCurrentScene(newcomer.playerID);
}

// A player reconnects. Its old connection may still be open: after a crash it takes seconds to time out.
void Coop::OnComeBack(const NetEvent& e) {
  ByteStreamBuffer in(e.Get<vald::Bytes>());
  const std::string heroID = in.ReadString(), proof = in.ReadString();
  CoopAdmission::Hero* admitted = m_admission.FindHero(heroID);
  if (!admitted) return;
  if (proof != CoopPass::ProofOf(admitted->secret)) throw std::runtime_error("the pass is another's");
  if (const Player* ghost = GetPlayerInt(heroID); ghost && ghost->playerID != e.senderID) {
    m_server->CloseConnection(ghost->playerID);
    RemovePlayer(ghost->playerID);
  }
  admitted->playerID = e.senderID;
}

void Coop::SendAddHero(const Player& about, game::ITransformation& place, std::vector<int> playerIDs,
                       int lastHandledEventNumber) {
  ByteStreamBuffer& out = NewPayload();
  out.WriteString(ToJSON(about.hero));
  out.WriteInt(about.playerID);
  out.WriteInt(about.coopID);
  out.WriteTransformation(&place);
  out.WriteInt(lastHandledEventNumber);
  m_server->SendEvent(Events::AddHero, Payload(), std::move(playerIDs));
}

void Coop::SendCurrentScene(int playerID) {
  game::Game& game = *App::game();
  if (m_state == State::SceneLoading || m_state == State::OnScene)
    return Send(Events::LoadScene, m_loadScene, playerID);
  // Sends nothing yet while the scene isn't ready: a dungeon is announced to everybody once it has been generated, and
  // the view ids once the level has loaded.
  if (m_state == State::None || game.regenerateCurrentLocation()) return;
  SendLoadLevel(game.currentLocationID(), game.currentEnterID(), onLevel(), playerID);
  if (!onLevel()) return;

  if (!game.currentLocationMap()) {
    for (auto& hero : game.heroes())
      if (game::ITransformation* where = game.GetHeroTransform(hero->instanceID())) {
        TQEvents::GameItemAddedParams added{.hero = true, .loid = hero->instanceID(), .position = where->position};
        m_server->SendGameEvent("", TQEventType::M2A_GameItemAdded, game::PackedRecord::Pack(added), playerID);
      }
    for (auto& hero : game.heroes())
      if (std::string held = game.InHand(hero->instanceID());
          game.location()->GetBehavior<location::Interactable_Transportable>(held) ||
          (!held.empty() && !game.location()->Exist(held)))  // a wall that the hero is about to build
        m_server->SendGameEvent(hero->instanceID(), TQEventType::M2A_TakenToHand, held, playerID);
    SendTasks(playerID);
    for (auto& player : m_players)
      if (player->ready) Send(Events::ReadyToPlay, player->playerID, playerID);
    for (const game::IEvent& e : m_dialogEvents)
      m_server->SendGameEvent(e.receiver(), e.eventType(), rt::Value(e.data()), playerID);
  }
  m_views->SendAllViewIDs(playerID);
}

void Coop::SendTasks(int playerID) {
  if (!onLevel() || playerCount() < 2) return;
  ByteStreamBuffer& out = NewPayload();
  if (playerID == kOthers) m_tasks->WriteChanges(out);
  else CoopTasks::WriteAll(out);
  if (!out.empty()) Send(Events::Tasks, Payload(), playerID);
}

void Coop::OnDialogEvent(const game::IEvent& e) {
  if (e.eventType() == TQEventType::M2A_DialogEnd) m_dialogEvents.clear();
  else m_dialogEvents.push_back(e);
}

// --- Announcing

void Coop::OnLoadLevel(std::string_view locationID, std::string_view enterID) {
  if (!m_isMaster) return;
  m_state = State::LevelLoading;
  m_sceneReachedAt = INFINITY;
  m_admission.ForgetPlaces();
  AnnounceGameVariables();
  // Lets each guest confirm what he has just got back from the last location: he answers with DropSettled.
  for (const auto& player : m_players)
    if (const auto* data = App::game()->GetHeroData(player->hero->instanceID()))
      for (const auto& [loid, returned] : data->unconfirmedReturns) Send(Events::DropReceived, loid, player->playerID);
  if (playerCount() > 1) SendLoadLevel(locationID, enterID, false, kOthers);
  ResetPlayersStates();
}

void Coop::OnLoadScene(std::string_view sceneName) {
  if (!m_isMaster) return;
  m_loadScene = sceneName;
  m_state = State::SceneLoading;
  AnnounceGameVariables();
  if (playerCount() > 1) Send(Events::LoadScene, sceneName);
  ResetPlayersStates();
}

void Coop::AnnounceGameVariables() {
  std::string variables = ToJSON(App::game()->gameVariables());
  if (playerCount() > 1 && variables != m_lastSentGameVariables) Send(Events::SetGameVariables, variables);
  m_lastSentGameVariables = std::move(variables);
}

// The location's live state, for a late joiner. A save holds less, and its map is as old as the save.
static std::string StateForLateJoiner(const game::Game& game) {
  std::shared_ptr<location::LocationState> state = game.GetCurrentLocationState();
  if (!state) return {};
  auto seen = std::make_shared<game::LocationData>();
  seen->fogOfWar = game.fogOfWar();
  state->customData = seen;
  game.location()->AddDamagedTargets(*state);
  return ToJSON(state);
}

void Coop::SendLoadLevel(std::string_view locationID, std::string_view enterID, bool onLevel, int playerID) {
  std::string state;
  if (locationID == GameLevels::mapLocationID)
    state = App::currentSave()->LoadString(GlobalParams::MAP_PARAMS_SAVE_NAME);
  else if (onLevel) state = StateForLateJoiner(*App::game());
  else state = App::LoadLocationState(locationID);
  ByteStreamBuffer& out = NewPayload();
  out.WriteString(locationID);
  out.WriteString(enterID);
  out.WriteString(state);
  Send(Events::LoadLevel, Payload(), playerID);
}

void Coop::OnLocationLoaded() {
  m_state = State::OnLevel;
  if (m_server) m_server->gate.OnPeerEnteredLocation();
  m_player->ready = true;
  // The quests begin in this frame. Lets joiners wait until their first events have been handled: otherwise the joiners
  // would miss the first tasks.
  m_admission.RestartWait();
  if (!m_isMaster || playerCount() < 2) return;
  // Sends all view ids again: the other players have dropped those that came before a generated dungeon was announced.
  m_views->SendAllViewIDs(kOthers);

  game::Game& game = *App::game();
  if (!game.onLocation()) return;
  for (auto& player : m_players) {
    if (player.get() == m_player) continue;
    const std::string& heroID = player->hero->instanceID();
    if (const auto* present = game.location()->GetObject(heroID); present && present->gameItem() != player->hero) {
      // Disconnects a player whose hero has the id of a thing in this location: he can't be put there. No honest
      // player's hero has such an id.
      m_server->CloseConnection(player->playerID);
      continue;
    }
    Transformation place = GameHelpers::FindAddHeroPoint();
    game.location()->SetObjectState_Transform(heroID, place);
    TQEvents::SendM2A_Transform(heroID, place);
  }
}

}  // namespace rpg
