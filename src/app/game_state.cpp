#include "app/game_state.h"

#include "characters/creatures/enemy_priority_manager.h"
#include "engine/space/nav_mesh_areas.h"
#include "foundation/log.h"
#include "foundation/record_json.h"
#include "game/events/story.h"
#include "game/game.h"
#include "levels/dungeon/level_dungeon.h"
#include "levels/gameplay/gameplay.h"
#include "net/coop.h"
#include "quests/quest_system.h"
#include "runtime/core/clock.h"
#include "runtime/nav/navigation.h"
#include "runtime/ui/canvas.h"
#include "shell/app_data.h"
#include "shell/saves/save_archive.h"
#include "shell/saves/save_lock.h"
#include "shell/saves/saves.h"
#include "shell/saves/slot_backups.h"
#include "shell/services/tq_logger.h"
#include "stage/object_creator.h"
#include "ui/hud/hud.h"

namespace App {

using namespace rpg;
using Levels = game::GameLevels;

namespace {

constexpr double kMinSettlingSeconds = 2;  // seconds before a new level starts to play
constexpr double kMaxWaitForPlayers = 10;  // seconds that the master waits for the other players
constexpr int kModelStepsPerFrame = 3;     // steps of the model, so that a request is answered within the same frame

// Saves the new dungeon in memory, from where the other players load it. It is written to the disk only once it has its
// creatures: a player who quits before that finds a new dungeon, not one without creatures.
void OnDungeonGenerated(GameParams& p) {
  if (!p.saved && !game()->hasCurrentLocationSave()) {
    p.saved = true;
    SaveCurrentLocationState();
    if (auto& starts = p.dungeon->dungeonStartPoints; !starts.empty())
      game()->SetCurrentLocationSavePos({starts.front()->position(), rt::Quat::Euler(0, 180, 0)});
  }
  if (std::exchange(p.callLoadLevel, false) && coop())
    coop()->OnLoadLevel(game()->currentLocationID(), game()->currentEnterID());
}

bool ShouldSpawnCreatures(const game::Game& game) {
  return game.previousLocationID() == Levels::mapLocationID || game.currentLocationDungeon() ||
         game.currentLocationInterior();
}

void WaitForGame(GameParams& p) {
  if (p.dungeon && p.dungeon->hasFailed()) throw std::runtime_error("its rooms can't be laid out");
  if (p.dungeon && p.dungeon->isObjectsGenerated) OnDungeonGenerated(p);
  if (!p.level->ready() || p.timeElapsedFromStart() < kMinSettlingSeconds) return;

  p.loadingDestroyCountdown = 3;
  p.game = ObjectCreator::CreateGameplay<Gameplay>();
  p.hud = ObjectCreator::CreateHUD<ui::HUD>();
  rt::Ref<rt::Canvas> canvas = ObjectCreator::CreateWorldCanvas<rt::Canvas>();
  p.game->Init(*p.level, *canvas);
  p.hud->Init(*p.game, *p.level);
  if (coop()) coop()->OnLocationLoaded();
  UpdateGameBeforeSave();
  p.level->UpdateNavMeshAsync();
  if (isMaster() && (p.sceneParams.isArrival || p.saved)) {
    if (ShouldSpawnCreatures(*game())) p.level->Spawn();
    // Creates the spawned creatures before saving. Otherwise the save would mark their spawn points as used, but not
    // contain them.
    UpdateGameBeforeSave();
    SaveCurrentLocationState();
    Save();  // until now the save said that the party has yet to arrive
  }
  p.state = GameParams::State::WaitMinLoadingDisplay;
}

bool AreOthersReady(GameParams& p) {
  if (!std::exchange(p.readyToPlayCalled, true)) coop()->OnReadyToPlay();
  if (isMaster()) return coop()->allPlayersReady() || p.timeElapsedFromStart() >= kMaxWaitForPlayers;
  return coop()->masterReady() || p.sceneParams.hasWaitedForMaster() || coop()->changesSceneTooOften();
}

void WaitMinLoadingDisplay(GameParams& p) {
  if (--p.loadingDestroyCountdown > 0 || !p.sceneParams.minLoadingDurationElapsed()) return;
  if (coop() && !AreOthersReady(p)) return ShowWhoIsMissing(p.sceneParams);
  DestroyLoading();
  p.state = GameParams::State::Game;
  rt::Clock::current().timeScale = 1;
  data().lockHeroControl = false;
  data().onUI = OnUIType::None;
  OnSceneReached();
  TQLogger::SceneLoadingComplete(game()->currentLocationID());
}

// Saves a guest's hero from time to time. If the guest's game crashes, all that the hero has found since the last save
// is lost, since the master doesn't keep it.
void AutosaveGuestsHero() {
  constexpr double kSaveInterval = 30;  // seconds between two saves
  static rt::PerPeer<std::pair<double, std::string>> last;
  if (isMaster() || rt::Clock::current().unscaledTime < last->first + kSaveInterval) return;
  std::string hero = vald::ToJSON(game()->firstHero());
  if (std::exchange(*last, {rt::Clock::current().unscaledTime, hero}).second != hero) SaveCoop();
}

void BackUpSlotOnline() {
  constexpr double kBackupInterval = 600;  // seconds between two backups
  static rt::PerPeer<double> last;
  const double now = rt::Clock::current().unscaledTime;
  // The first guest who joins doesn't need this: Coop::OnConnect makes a backup then. A guest is always in company,
  // also if a dishonest host says that nobody else is there.
  if (isMaster() && coop()->playerCount() < 2) *last = now;
  if (now < *last + kBackupInterval) return;
  *last = now;
  UpdateGameBeforeSave();
  BackUpRunningSlot();
}

void Play(float dt, GameParams& p) {
  data().onUI = p.hud->onUI;
  data().lockHeroControl = onUI() != OnUIType::None;
  p.game->ManualUpdate(dt);
  try {
    p.hud->ManualUpdate(dt);
  } catch (...) {
    vald::LOG::Exception("HUD");
  }
  if (coop()) {
    AutosaveGuestsHero();
    BackUpSlotOnline();
  }
  gameobject::EnemyPriorityManager::Update();
  UpdateGame(dt, kModelStepsPerFrame);
}

}  // namespace

GameParams* gameParams() {
  return data().stateMachine.GetCurrentStateParam<GameParams>(State::Game);
}

void Game(const SceneParams& sp) {
  GameParams p{.sceneParams = sp, .level = &FindInScene<LevelBase>()};
  p.level->Init();
  if (game()->currentLocationRandom()) p.dungeon = dynamic_cast<Level_Dungeon*>(p.level.get());
  p.callLoadLevel = isCoop() && game()->regenerateCurrentLocation();
  data().stateMachine.SetState(State::Game, std::move(p));
}

void Game_Update(float dt, GameParams& p) {
  switch (p.state) {
    case GameParams::State::WaitForGame: return RunOrFallBack(p.sceneParams, [&] { WaitForGame(p); });
    case GameParams::State::WaitMinLoadingDisplay: return WaitMinLoadingDisplay(p);
    case GameParams::State::Game: return Play(dt, p);
  }
}

// --- Leaving and saving a location

static bool StandsOnGround(std::string_view heroID) {
  constexpr float kMaxGroundDistance = 0.5f;  // metres
  const game::ITransformation* place = game()->GetHeroTransform(heroID);
  rt::NavHit ground;
  return place && rt::Navigation::FindGround(place->position.asVector(), kMaxGroundDistance,
                                             NavMeshAreas::heroWalkableMask(), ground);
}

void SaveLocationSpecific(std::string_view locationID) {
  if (GameParams* p = gameParams(); p && p->hud) p->hud->Save(locationID);
}

void SaveCurrentLocationState(std::string_view heroID) {
  // During a siege, keeps the location's last state in memory, too: after a defeat, the siege starts again from there.
  if (!game() || !game()->onLocation() || GameHelpers::isGFCitadelDisableSavesOn()) return;
  if (coop()) coop()->OnSaveLocation();
  // A guest's game can say that its hero stands below the world. Then the old save position stays.
  if (!game()->IsLocalHero(heroID) && !StandsOnGround(heroID)) heroID = {};
  // Saves everything or nothing: otherwise the quests could be ahead of the location that they have changed.
  bool whole = zipProvider().RunTransaction([&] {
    game()->SaveCurrentLocationState(heroID);
    SaveLocationSpecific(game()->currentLocationID());
  });
  if (!whole) Notify("place_not_saved");
}

bool SaveGame() {
  if (game()) SaveCurrentLocationState(game()->firstHeroID());
  return Save();
}

bool Autosave() {
  UpdateGameBeforeSave();
  if (game()->questSystem()) game()->questSystem()->ResetOpenDialogs();
  // A continued save resumes the current fight. But if all heroes are dead, or this player is a guest, the next fight
  // is a new try.
  if (!isMaster() || std::ranges::none_of(game()->heroes(), &gameitem::Hero::alive)) game()->BeginNewAttempt();
  // A living local hero on solid ground, whose position becomes the save position. Without one, the old position stays.
  std::string_view standing;
  for (const auto& hero : game()->localHeroes())
    if (standing.empty() && hero->alive() && StandsOnGround(hero->instanceID())) standing = hero->instanceID();
  SaveCurrentLocationState(standing);
  return Save();
}

void BackUpRunningSlot() {
  // Copies the slot as it is if there is nothing to save: behind a loading screen the game has just been saved, and in
  // a siege it mustn't be.
  const bool asSaved = isLoadingShown() || GameHelpers::isGFCitadelDisableSavesOn();
  BackUpSlot(currentSaveIndex(), [&] {
    if (asSaved) return;
    if (game()->onLocation()) {
      if (coop()) coop()->OnSaveLocation();
      game()->StoreCurrentLocation();
      SaveLocationSpecific(game()->currentLocationID());
    }
    SaveRunningGame();
  });
}

void ChangeLocation(std::string newLocationID, std::string newEnterID) {
  bool moves = game()->currentLocationID() != newLocationID;
  if (moves) game::TQEvents::SendM2A_OnLocationExit(newLocationID);
  if (game()->questSystem()) game()->questSystem()->ResetOpenDialogs();
  UpdateGameBeforeSave();
  SaveCurrentLocationState();
  if (isMaster() && moves && game()->currentLocationRandom()) Level_Dungeon::DeleteGameVariableParams(newLocationID);
  game()->EnterLocation(newLocationID, newEnterID);
  if (isMaster() && game()->currentLocationRandom()) Level_Dungeon::UpdateGameVariableParams();
}

}  // namespace App
