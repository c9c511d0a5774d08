#include "app/scene_flow.h"

#include "app/app.h"
#include "app/game_state.h"
#include "characters/creatures/enemy_priority_manager.h"
#include "characters/creatures/target_groups.h"
#include "engine/animation/animator_state.h"
#include "engine/sound/music_manager.h"
#include "engine/space/game_object_nav_mesh_area_mask.h"
#include "foundation/log.h"
#include "game/events/game_events.h"
#include "game/events/items.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "game/game.h"
#include "game/hero/new_heroes.h"
#include "game/location/location.h"
#include "game/location/location_object.h"
#include "input/game_input.h"
#include "levels/gameplay/gameplay.h"
#include "net/coop.h"
#include "net/net_server.h"
#include "runtime/core/clock.h"
#include "runtime/input/ui_input_module.h"
#include "runtime/ui/drawing/interface_drawer.h"
#include "services/analytics/stat.h"
#include "services/social/social.h"
#include "shell/app_data.h"
#include "shell/client_events.h"
#include "shell/location_texts.h"
#include "shell/saves/saves.h"
#include "shell/server_config.h"
#include "shell/services/tq_logger.h"
#include "shell/settings.h"
#include "stage/game_item_object.h"
#include "stage/object_creator.h"
#include "ui/menus/main_menu.h"
#include "ui/worldmap/level_map.h"
#include "ui/worldmap/map.h"

namespace App {

using namespace rpg;
using game::GameEvents;
using Levels = game::GameLevels;

namespace {

// --- LoadCleanUpScene

// Called three times in each change of scene: objects still send and subscribe while they are destroyed.
void LoadCleanUpScene_Clean() {
  Gameplay::Clean();
  ClientEvents::ClearEvents();
  ClientEvents::Subscribe("App", {"saveGameTorch"});
  GameEvents::Clear();
  gameobject::GameItemObject::Clear();
  AnimatorState::Clear();
  GameObjectNavMeshAreaMask::Clear();
  gameobject::EnemyPriorityManager::Clear();
  TargetGroups::Clear();
  if (coop()) coop()->ClearLocationData();
}

void LoadCleanUpScene_Enter(LoadCleanUpSceneParams& p) {
  TQLogger::OnCleanupScene(true);
  // disconnects now: the other players needn't wait until this menu has loaded
  if (p.param.state == State::MainMenu) ReinitServer();
  rt::Clock::current().timeScale = 0;
  data().lockHeroControl = true;
  LoadCleanUpScene_Clean();
  MusicManager::FadeOutPlayingMusic(2);
  rt::World::current().LoadScene("empty");
  LoadCleanUpScene_Clean();
}

void LoadCleanUpScene_Update(float, LoadCleanUpSceneParams& p) {
  if (rt::World::current().loading() || !p.param.minCleanupLoadingDurationElapsed()) return;
  if (rt::Clock::current().frame - p.startFrame <= p.MIN_CLEANUP_FRAME_COUNT) return;
  LoadCleanUpScene_Clean();
  GameInput::SetInputTo(nullptr);
  data().stateMachine.SetState(State::LoadScene, p.param);
}

void LoadCleanUpScene_Leave(LoadCleanUpSceneParams&) {
  rt::FreeInterfaceCache();
  STAT::InitEvents();
  if (game()) game()->InitEvents();
  if (coop()) coop()->InitEvents();
  if (social()) social()->InitEvents();
  TQLogger::OnCleanupScene(false);
}

// --- MainMenu

struct MainMenuParams {
  rt::Ref<ui::MainMenu> menu;
  bool initialized = false;
};

void MainMenu() {
  data().isCouch = data().isSingle = false;
  data().stateMachine.SetState(State::MainMenu, MainMenuParams{&FindInScene<ui::MainMenu>()});
}

void MainMenu_Enter(MainMenuParams&) {
  rt::Clock::current().timeScale = 1;
  OnSceneReached();
}

void MainMenu_Update(float, MainMenuParams& p) {
  if (std::exchange(p.initialized, true)) return;
  rt::CatchAndLog("MainMenu", [&] { p.menu->Init(); });
  DestroyLoading();
}

// Ends the loading screen. Only later presses count: earlier ones would skip an ending, or enter a location, unseen.
void ShowInterfaceScene() {
  DestroyLoading();
  GameInput::SetInputToFirstAssigned();
  GameInput::IgnoreEarlyPresses(rt::PromptDelay::Deliberate);
}

// --- Map

struct MapParams {
  rt::Ref<Level_Map> level;
  rt::Ref<ui::Map> map;
  SceneParams sceneParams;
  bool shown = false;
};

void Map(const SceneParams& sp) {
  MapParams p{.level = &FindInScene<Level_Map>(), .sceneParams = sp};
  p.level->Init();
  p.map = ObjectCreator::CreateMap<ui::Map>();
  p.map->Init(*p.level);
  if (coop()) coop()->OnLocationLoaded();
  data().stateMachine.SetState(State::Map, std::move(p));
}

void Map_Update(float dt, MapParams& p) {
  const bool ready = p.level->ready || p.sceneParams.hasWaitedForMaster();
  if (!p.shown && !ready) ShowWhoIsMissing(p.sceneParams);
  if (!p.shown && ready && p.sceneParams.minLoadingDurationElapsed()) {
    ShowInterfaceScene();
    rt::Clock::current().timeScale = 1;
    p.shown = true;
    OnSceneReached();
    TQLogger::SceneLoadingComplete(game()->currentLocationID());
  }
  p.map->ManualUpdate(dt);
  UpdateGame(dt, 1);
}

// --- NonGameScene, ChooseUser and XboxSignIn: their scenes and screens run by themselves

void NonGameScene_Enter(SceneParams&) {
  rt::Clock::current().timeScale = 1;
  OnSceneReached();
}

void NonGameScene_Update(float, SceneParams& sp) {
  if (isLoadingShown() && sp.minLoadingDurationElapsed()) ShowInterfaceScene();
}

struct ScreenParams {
  SceneParams sceneParams;
  rt::SceneObject* (*create)();  // creates the screen; null once it has been called
};

void Screen_Update(float, ScreenParams& p) {
  if (!p.create || !p.sceneParams.minLoadingDurationElapsed()) return;
  std::exchange(p.create, nullptr)();
  DestroyLoading();
  OnSceneReached();
}

// --- LoadScene

// The events that the application handles in a location and on the map.
struct Listener : rt::Object, std::enable_shared_from_this<Listener> {
  void OnInteracted(const ev::M2A_Interacted& e) {
    location::ILocationObject* used = game()->onLocation() ? game()->location()->GetObject(e.receiver()) : nullptr;
    if (used && used->behaviorType() == location::BehaviorType::iTorch)
      ClientEvents::SendEvent("saveGameTorch", e.data());
  }
  void OnLoadScene(const ev::M2M_LoadScene& e) {
    SaveCurrentLocationState();
    Save();
    LoadNonGameScene(std::string(e.data()));
  }
};
rt::PerPeer<std::shared_ptr<Listener>> s_listener;

void LoadLocation(SceneParams& sp) {
  const std::string& id = sp.sceneName;
  if (id != game()->currentLocationID()) throw std::runtime_error("the game is elsewhere");
  sp.isArrival = game()->currentLocationEntered();
  if (!game()->LoadCurrentLocation()) throw std::runtime_error("it is no location");
  if (id == Levels::campLocationID) {
    bool won = gameData().IsGameEventPassed(Levels::HALLOWEEN_EVENT_NAME);
    game::TQEvents::SendM2A_Activate(Levels::HALLOWEEN_PRIZE_ID, won);
  }
  GameHelpers::LoadQuestLocalization(id, game()->questSystem());
  if (sp.isArrival) STAT::OnLocationEntered();
}

// Removes the tutorial's shovel if the hero has any weapon, and its shield if he has any shield. In multiplayer, always
// removes both; local heroes who haven't found their shield yet get one.
void ReplaceTutorialGear() {
  location::Location& location = *game()->location();
  if (isMultiplayer() && isMaster() && location.Exist("shield"))
    for (const std::shared_ptr<gameitem::Hero>& hero : game()->localHeroes())
      if (!hero->equippedShield()) GameHelpers::GiveStartShieldToHero(*hero);

  const std::shared_ptr<gameitem::Hero> hero = game()->firstHero();
  auto remove = [&](std::string_view loid, bool owned) {
    if ((owned || isMultiplayer()) && location.Exist(loid)) location.DeleteObject(loid);
    // To the quests, what isn't there has been picked up: they would wait for it.
    if (hero && isMaster() && !location.Exist(loid)) game::TQEvents::SendM2A_ItemPicked(hero->instanceID(), loid);
  };
  remove("shovel", hero && hero->weapon());
  remove("shield", hero && hero->equippedShield());
}

void PrepareGame(SceneParams& sp) {
  if (!game()) throw std::runtime_error("no game is running");
  if (sp.state == State::Game) LoadLocation(sp);
  if (game()->onLocation() && game()->currentLocationID() == Levels::tutorialLocationID) ReplaceTutorialGear();
  *s_listener = std::make_shared<Listener>();
  GameEvents::Subscribe<&Listener::OnInteracted, &Listener::OnLoadScene>(s_listener->get());
  if (coop() && serverConfigData().boa) {
    vald::LOG::Warning("App: the configuration's switch boa closes this player's connection");
    server().CloseConnection(server().netPlayerID());
  }
}

void LoadScene_Enter(SceneParams& sp) {
  RunOrFallBack(sp, [&] {
    if (sp.state == State::Game || sp.state == State::Map) PrepareGame(sp);
    TQLogger::StartLoadScene(sp.sceneName);
    rt::World::current().LoadScene(sp.sceneName);
  });
}

void EnterLoadedScene(const SceneParams& sp) {
  using namespace ObjectCreator;
  if (rt::World::current().activeScene().name() != sp.sceneName) throw std::runtime_error("the scene was not loaded");
  auto& machine = data().stateMachine;
  switch (sp.state) {
    case State::MainMenu: return MainMenu();
    case State::Game: return Game(sp);
    case State::Map: return Map(sp);
    case State::NonGameScene: return machine.SetState(sp.state, sp);
    case State::ChooseUser:
      return machine.SetState(sp.state, ScreenParams{sp, &CreateXboxChooseUserScreen<rt::SceneObject>});
    case State::XboxSignIn:
      return machine.SetState(sp.state, ScreenParams{sp, &CreateXboxSignInScreen<rt::SceneObject>});
    default: throw std::runtime_error("no state handles this scene");
  }
}

void LoadScene_Update(float, SceneParams& sp) {
  if (!rt::World::current().loading() && !data().stateMachine.hasNewState())
    RunOrFallBack(sp, [&] { EnterLoadedScene(sp); });
}

}  // namespace

void RunOrFallBack(const SceneParams& sp, const std::function<void()>& step) {
  try {
    step();
  } catch (const std::exception& error) {
    std::string why = fmt::format("the scene {:?} fails: {}", sp.sceneName, error.what());
    if (sp.state == State::MainMenu) QuitWithError("The game can't go on: " + why);
    else FallBack(why);
  }
}

void BindStates() {
  auto& machine = data().stateMachine;
  machine.allowAllTransitions = true;
  machine.Bind<nullptr, &GameSaveSync_Update>(State::GameSaveSync);
  machine.Bind<&LoadCleanUpScene_Enter, &LoadCleanUpScene_Update, &LoadCleanUpScene_Leave>(State::LoadCleanUpScene);
  machine.Bind<&LoadScene_Enter, &LoadScene_Update>(State::LoadScene);
  machine.Bind<&MainMenu_Enter, &MainMenu_Update>(State::MainMenu);
  machine.Bind<nullptr, &Game_Update>(State::Game);
  machine.Bind<nullptr, &Map_Update>(State::Map);
  machine.Bind<&NonGameScene_Enter, &NonGameScene_Update>(State::NonGameScene);
  machine.Bind<nullptr, &Screen_Update>(State::ChooseUser);
  machine.Bind<nullptr, &Screen_Update>(State::XboxSignIn);
}

}  // namespace App
