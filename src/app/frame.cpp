#include "app/app.h"
#include "app/game_state.h"
#include "app/notice_board.h"
#include "app/scene_flow.h"
#include "data/localization.h"
#include "engine/animation/animator_state.h"
#include "engine/load_balancing.h"
#include "engine/sound/music_manager.h"
#include "engine/sound/sound.h"
#include "foundation/file_utils.h"
#include "foundation/game_time.h"
#include "foundation/log.h"
#include "foundation/thread_helper.h"
#include "game/game.h"
#include "input/game_input.h"
#include "levels/level_base.h"
#include "net/coop.h"
#include "net/net_server.h"
#include "runtime/core/clock.h"
#include "runtime/input/devices.h"
#include "runtime/render/graphics.h"
#include "runtime/scene/world.h"
#include "runtime/tree/tree_globals.h"
#include "services/social/social.h"
#include "shell/add_hero_point.h"
#include "shell/app_data.h"
#include "shell/client_events.h"
#include "shell/on_ui_type.h"
#include "shell/saves/saves.h"
#include "shell/server_config.h"
#include "shell/services/tq_logger.h"
#include "shell/settings.h"
#include "ui/hud/hud.h"
#include "ui/menus/main_menu.h"
#include "ui/worldmap/hud_map.h"
#include "ui/worldmap/level_map.h"

namespace App {

using namespace rpg;
using namespace vald::engine;
using vald::GameTime;

// Saves the game when a hero has used a brazier. This is rate-limited, since any player, also a remote one, can use
// braziers again and again.
static void SaveAtTorch() {
  constexpr double kMinSaveInterval = 2;  // seconds between two saves
  struct Torch {
    std::optional<std::string> heroID;  // the hero who has used a brazier since the last save
    double savedAt = -kMinSaveInterval;
  };
  static rt::PerPeer<Torch> torch;
  ClientEvents::PopEvents("App", "saveGameTorch", [](const rt::Value& heroID) { torch->heroID = heroID.text(); });
  GameParams* playing = gameParams();
  if (!playing) torch->heroID.reset();
  const double now = rt::Clock::current().unscaledTime;
  if (!torch->heroID || now < torch->savedAt + kMinSaveInterval) return;
  torch->savedAt = now;
  UpdateGameBeforeSave();  // lets quests react to the brazier before the save
  const std::string heroID = *std::exchange(torch->heroID, {});
  SaveCurrentLocationState(heroID);
  if (auto campfirePoint = GameHelpers::FindPointAtCampfire(heroID)) game()->SetCurrentLocationSavePos(*campfirePoint);
  if (Save()) ClientEvents::SendEvent("answer", Localization::GetUIText("notif_saved"));
  playing->level->UpdateNavMeshAsync();
}

// The player has closed the window at a moment when he couldn't be asked: asks him later.
static rt::PerPeer<bool> s_askToCloseLater;

bool MayClose() {
  GameParams* playing = gameParams();
  if (playing && playing->state == GameParams::State::Game) return playing->hud->MayClose();
  if (state() == State::Map) return FindInScene<Level_Map>()._MapHUD->MayClose();
  if (state() == State::MainMenu) return FindInScene<ui::MainMenu>().MayClose();
  *s_askToCloseLater = lastSaveFailed() && !SaveToFile();
  return !*s_askToCloseLater;
}

static void AskToCloseLater() {
  const bool canAsk = state() == State::Game || state() == State::Map || state() == State::MainMenu;
  if (canAsk && !isLoadingShown() && std::exchange(*s_askToCloseLater, false) && MayClose())
    rt::World::current().Quit();
}

void SaveAndQuit() {
  GameParams* playing = gameParams();
  if (playing && playing->state == GameParams::State::Game && !playing->hud->canSaveHere()) Autosave();
  rt::World::current().Quit();
}

void OnBeginFrame() {
  TQLogger::SetCurrentFrame();
  LoadBalancing::Update();
  GameTime::Update(false);
  AnimatorState::Update();
  GameInput::Update();
  rt::Devices::current().staysAwake = coop() && coop()->playerCount() > 1;  // friends may be playing
  SaveAtTorch();
  LeaveEndlessLoading();
  ThreadHelper::Run();
  try {
    data().stateMachine.ManualUpdate(GameTime::gameDeltaTime());
  } catch (...) {
    vald::LOG::Exception("App");
  }
  AskToCloseLater();
  ProcessMultiplayerEvents();
  if (coop()) coop()->SendChangedHeroParams();
  server().SendEvents();
}

void OnEndFrame() {
  if (social()) social()->Update();
  // Saves achievements and best scores at once: without a games service, only the save file keeps them.
  if (social() && social()->hasNews()) SaveSocial();
  MusicManager::Update(GameTime::realDeltaTime());
  Sound::UpdateDucking(gameParams() && onUI() == OnUIType::OnDialog, GameTime::realDeltaTime());
  server().ManualUpdate();
  OnEndFrameCommon();
  NoticeBoard::ShowNext();
}

// Doesn't save the game: only braziers do that.
void OnApplicationPause(bool pause) {
  if (pause && social()) social()->Flush();
}

void OnApplicationQuit() {
  // If the player closes the window, saves wherever leaving by the menu does.
  if (GameParams* playing = gameParams(); playing && playing->state == GameParams::State::Game)
    playing->hud->SaveBeforeLeaving();
  else if (state() == State::Map) Save();
  if (social()) social()->Flush();
  if (rt::Graphics::windowPlace()) {
    UpdateSettings();
    SaveSettings();
  }
  FileUtils::Deinit();
}

// Copies the pointers to the co-op session and the game: either may be replaced while it runs.

void ProcessMultiplayerEvents() {
  if (std::shared_ptr<Coop> running = data().coop) running->ManualUpdate();
  server().ProcessEvents();
}

void UpdateGame(float dt, int updateCount) {
  for (int step = 0; step < updateCount; ++step) {
    if (std::shared_ptr<game::Game> running = data().game) running->Update(step == 0 ? dt : 0);
    ProcessMultiplayerEvents();
  }
}

void UpdateGameBeforeSave() {
  UpdateGame(0, 100);
}

void UpdateMasterState() {
  (*rt::treeGlobals)["isMaster"] = isMaster();
}

rpg::NetServer& server() {
  return *data().server;
}

bool isMaster() {
  return !data().server || server().isMaster();
}

void ReinitServer() {
  server().Disconnect([] { server().ConnectOffline(); });
  if (coop()) coop()->Destroy();
  data().coop = nullptr;
}

}  // namespace App
