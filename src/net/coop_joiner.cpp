// A guest's side of an online game: loads what the master sends.

#include "data/global_params.h"
#include "foundation/record_json.h"
#include "game/events/game_events.h"
#include "game/events/tq_event_names.h"
#include "game/game.h"
#include "game/location/location.h"
#include "game/location/targets.h"
#include "game/storage/interfaces.h"
#include "net/coop.h"
#include "net/coop_pass.h"
#include "net/coop_views.h"
#include "net/net_server.h"
#include "runtime/core/clock.h"
#include "shell/app.h"
#include "shell/game_starts.h"
#include "shell/saves/saves.h"
#include "shell/saves/slot_backups.h"

namespace rpg {

using vald::FromJSON;

namespace {

std::shared_ptr<game::Transformation> ReadPlace(ByteStreamBuffer& in) {
  auto place = in.ReadTransformation();
  if (!place) throw std::runtime_error("the hero has no place");
  return place;
}

}  // namespace

void Coop::UpdateNonMaster() {
  m_views->WriteBackPositions();

  if (m_state == State::LevelLoading) return;
  if (auto& load = m_loadLevelData; m_state == State::LoadLevel && !load.locationID.empty() && load.clientReadyToLoad)
    if (!MayFollowMaster() || NonMaster_LoadLevel(load.locationID, load.enterID, load.state)) return;
  constexpr double kMinSceneInterval = 3;  // at least so many seconds between two scenes, since each saves the game
  const double now = rt::Clock::current().unscaledTime;
  if (m_state == State::LoadScene && !m_loadScene.empty() && now > m_lastSceneLoadTime + kMinSceneInterval) {
    m_lastSceneLoadTime = now;
    m_state = State::None;
    App::SaveCoop();  // as the master does: the main menu may come next
    App::LoadNonGameScene(m_loadScene);
  }

  while (std::optional<NetEvent> e = m_server->PopDueEvent())
    if (!ProcessEvent(*e)) return;

  // Removes players who have left. Only after all events have been handled: some may be from them, or about them.
  if (!m_server->inGame()) return;
  for (std::size_t i = m_players.size(); i-- > 0;) {
    const int playerID = m_players[i]->playerID;
    if (m_server->FindPlayer(playerID)) continue;
    const std::string heroID = m_players[i]->hero->instanceID();
    RemovePlayer(playerID);
    // Removes his figure, too: the master's event about that may have arrived while this peer was loading. But not if a
    // thing has his hero's id: the event would remove that.
    if (!App::game()->GetHeroTransform(heroID))
      game::GameEvents::SendEvent(heroID, game::TQEventType::M2A_GameItemDeleted);
  }
}

// Whether to follow the master to the next place now. If the master changes the place again and again, this peer first
// gives its player time to open the pause window and to leave the game. The master's other events wait until then.
bool Coop::MayFollowMaster() const {
  constexpr double kSecondsToOpenPause = 3, kSecondsToLeave = 15;  // seconds
  const double now = rt::Clock::current().unscaledTime;
  return !changesSceneTooOften() ||
         now > (m_pauseOpen ? m_loadLevelReceivedAt + kSecondsToLeave : m_sceneReachedAt + kSecondsToOpenPause);
}

bool Coop::NonMaster_LoadLevel(std::string locationID, std::string enterID, std::string state) {
  m_state = State::LevelLoading;
  if (App::Coop_LoadLevel(std::move(locationID), std::move(enterID), std::move(state))) {
    m_sceneChangeRate.Note(rt::Clock::current().unscaledTime);
    m_sceneReachedAt = INFINITY;
    return true;
  }
  m_state = State::None;
  return false;
}

void Coop::RequestAdmission() {
  m_server->SendEvent(Events::Connect, vald::ToJSON(m_player->hero), NetServer::ReceiverGroup::MasterClient);
  SendPlayerPlatform(*m_player, m_masterID);
}

// --- The master's events. All but LoadGame are ignored until the game has been loaded: App::game() may still be an
// earlier one.

void Coop::OnLoadGame(const NetEvent& e) {
  if (m_hasGame) throw std::runtime_error("the game was already received");
  ByteStreamBuffer in(e.Get<vald::Bytes>());
  in.ReadString();  // skips the master's copy of our hero: our own is more exact
  std::string game = in.ReadString();
  auto place = ReadPlace(in);
  std::vector<std::string> additionalData;
  while (!in.end()) additionalData.push_back(in.ReadString());

  App::BackUpSlot(App::currentSaveIndex());
  App::Coop_LoadGame(vald::ToJSON(m_player->hero), std::move(game), *place, additionalData);
  m_player->ResetHero(App::game()->firstHero());
  m_hasGame = true;
}

void Coop::OnAddHero(const NetEvent& e) {
  if (!m_hasGame) return;
  ByteStreamBuffer in(e.Get<vald::Bytes>());
  SharedHero hero = FromJSON<gameitem::Hero>(in.ReadString());
  int playerID = in.ReadInt(), coopID = in.ReadInt();
  auto place = ReadPlace(in);
  const int lastHandledEventNumber = in.ReadInt();
  if (!hero || coopID < 0 || coopID >= GlobalParams::MAX_PLAYERS) throw std::runtime_error("no hero or no co-op index");

  Player* player = GetPlayerInt(hero->instanceID());
  if (player != m_player) {
    // RemovePlayer keeps this peer's own player, so with his id a dishonest master could add heroes without end.
    if (playerID == m_player->playerID) throw std::runtime_error("this player has a hero");
    // Removes players who have left while this peer was loading, and whose hero, co-op index or actor id is used again.
    for (std::size_t i = m_players.size(); i-- > 0;)
      if (Player& old = *m_players[i]; &old == player || old.coopID == coopID || old.playerID == playerID)
        RemovePlayer(old.playerID);
    const rt::net::Player* netPlayer = m_server->FindPlayer(playerID);
    player = &AddPlayer(netPlayer ? *netPlayer : rt::net::Player{playerID}, hero, coopID);
    App::game()->AddHero(hero, false, place);
    player->lastHandledEventNumber = lastHandledEventNumber;
    m_heroAdded = true;
    m_views->SendAnimatorStates(playerID);
  }
  player->coopID = coopID;  // this is how a peer learns its own index
  onHeroAdded(*player);
}

void Coop::OnSetGameVariables(const NetEvent& e) {
  if (m_hasGame) App::game()->SetGameVariables(FromJSON<game::GameVariables>(e.Get<std::string>()));
}

void Coop::OnDifficulty(const NetEvent& e) {
  const auto difficulty = game::GameDifficulty(e.Get<int>());
  if (difficulty < game::GameDifficulty::Easy || difficulty > game::GameDifficulty::Hard)
    throw std::runtime_error("no such difficulty");
  if (m_hasGame) App::game()->SetDifficulty(difficulty);
}

void Coop::OnWounds(const NetEvent& e) {
  ByteStreamBuffer in(e.Get<vald::Bytes>());
  while (!in.end()) {
    const std::string loid = in.ReadString();
    const float share = in.ReadFloat(), damageTaken = in.ReadFloat();
    if (!std::isfinite(share) || !std::isfinite(damageTaken)) throw std::runtime_error("a number is not finite");
    auto* creature = m_hasGame && App::game()->onLocation()
                         ? App::game()->location()->GetBehavior<location::Creature>(loid)
                         : nullptr;
    if (creature) creature->SyncHealthWithMaster(share, damageTaken);
  }
}

void Coop::OnDropReceived(const NetEvent& e) {
  const std::string& loid = e.Get<std::string>();
  if (m_hasGame) App::game()->OnDropConfirmed(loid);
  Send(Events::DropSettled, loid, m_masterID);
}

void Coop::OnLoadLevelEvent(const NetEvent& e) {
  ByteStreamBuffer in(e.Get<vald::Bytes>());
  std::string locationID = in.ReadString(), enterID = in.ReadString(), state = in.ReadString();
  if (!game::GameLevels::IsLevel(locationID)) throw std::runtime_error("nobody could leave that scene");
  // Refuses arenas: otherwise the host could give its guests a best score there.
  if (game::GameLevels::IsSurvivalLevel(locationID) || game::GameLevels::IsCitadelLevel(locationID))
    throw std::runtime_error("arenas are not played online");
  ResetPlayersStates();
  if (!m_hasGame) return;
  if (locationID == game::GameLevels::mapLocationID) {
    if (state.empty()) App::currentSave()->Delete(GlobalParams::MAP_PARAMS_SAVE_NAME);
    else App::currentSave()->SaveString(GlobalParams::MAP_PARAMS_SAVE_NAME, std::exchange(state, {}));
  }
  m_loadLevelData = {m_loadLevelData.clientReadyToLoad, std::move(locationID), std::move(enterID), std::move(state)};
  m_state = State::LoadLevel;
  m_loadLevelReceivedAt = rt::Clock::current().unscaledTime;
}

void Coop::OnLoadSceneEvent(const NetEvent& e) {
  const std::string& scene = e.Get<std::string>();
  constexpr std::string_view kScenesThatCanBeLeft[] = {GlobalParams::finalSceneName, GlobalParams::finalGFSceneName,
                                                       GlobalParams::comingSoonSceneName};
  if (std::ranges::count(kScenesThatCanBeLeft, scene) == 0) throw std::runtime_error("nobody could leave that scene");
  ResetPlayersStates();
  if (!m_hasGame) return;
  m_loadScene = scene;
  m_state = State::LoadScene;
}

void Coop::OnRestart(const NetEvent&) {
  if (!m_server->gate.MayRestart()) return;
  App::StartCoop(App::currentSaveIndex());
}

void Coop::OnPass(const NetEvent& e) {
  if (!m_server->relay().room()) return;  // this peer has left since the master sent it
  const std::string& secret = e.Get<std::string>();
  const std::string &room = m_server->relay().room()->name, &hero = m_player->hero->instanceID();
  if (secret.size() > CoopPass::kMaxSecretSize || std::exchange(m_hasPass, true))
    throw std::runtime_error("a pass was already received, or this one is too long");
  if (secret != CoopPass::Find(room, hero)) CoopPass{room, hero, secret}.Save();
}

// Somebody else plays a hero with this id there, or has played one: from a copy of the same save, or because he has
// taken the id. This hero gets a new id, so both can play.
void Coop::OnHeroInUse(const NetEvent&) {
  constexpr int kMaxRefusedIDs = 20;  // a new id is free at once, unless the master doesn't want to let this player in
  if (m_hasGame) return;
  if (++m_refusedIDs > kMaxRefusedIDs) return m_server->relay().LeaveRoom();
  App::GiveNewID(*m_player->hero);
  RequestAdmission();
}

}  // namespace rpg
