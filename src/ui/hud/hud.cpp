#include "ui/hud/hud.h"
#include "ui/hud/items/chest_window.h"
#include "ui/hud/items/ui_inventory.h"
#include "ui/hud/shop/shop_window.h"

#include "data/fog_of_war_data.h"
#include "data/localization.h"
#include "engine/object_helper.h"
#include "engine/platform.h"
#include "engine/showing.h"
#include "game/game.h"
#include "game/hubs.h"
#include "game/location/location.h"
#include "input/game_input.h"
#include "input/touch/touch_providers.h"
#include "levels/arenas/level_citadel.h"
#include "levels/arenas/level_survival.h"
#include "levels/gameplay/gameplay.h"
#include "net/net_server.h"
#include "quests/quest_system.h"
#include "runtime/anim/animator.h"
#include "runtime/anim/clip_player.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/core/clock.h"
#include "runtime/render/texture.h"
#include "runtime/ui/canvas.h"
#include "services/social/social.h"
#include "shell/app.h"
#include "shell/saves/saves.h"
#include "shell/settings.h"
#include "stage/game_item_object.h"
#include "stage/hero_camera.h"
#include "stage/object_creator.h"
#include "ui/framework/game_helpers.h"
#include "ui/framework/ui.h"
#include "ui/framework/widgets/dialogs.h"
#include "ui/framework/widgets/layout_components.h"
#include "ui/hud/dialog/got_items_window.h"
#include "ui/hud/dialog/social_menus.h"
#include "ui/hud/map/fog_of_war_render.h"
#include "ui/hud/map/level_picture.h"
#include "ui/hud/map/ui_map.h"
#include "ui/hud/notices/ui_notification.h"
#include "ui/hud/players/player.h"
#include "ui/hud/results/death_windows.h"
#include "ui/hud/results/level_complete_window.h"
#include "ui/hud/sheets/characters_window.h"
#include "ui/hud/sheets/hero_tabs_window.h"
#include "ui/hud/sheets/journal_window.h"
#include "ui/hud/sheets/quests_window.h"
#include "ui/hud/sheets/ui_skills.h"

RT_DESCRIBE_NESTED(rpg::ui::HUD, HUDState) {
  type.stored("tasks", &HUDState::tasks).stored("taskPointerObjectID", &HUDState::taskPointerObjectID);
}

RT_DESCRIBE(rpg::ui::HUD) {
  RT_EDITOR(_Canvas, _GameHUDAnimator, _DefaultGameHUD, _WindowButtons, _CounchGameHUD, _Players, _CouchPlayers,
            _CoopIndicators, _MapButtonEffect, _CouchMapButtonEffect, _SingleRightPanelBack,
            _SingleRightPanelBackConsole, _SingleJournalButtonObject, _SingleQuestsButtonObject, _MobileControls,
            _MobileControlsTablet, _TaskPointerParams, _ResourceAnimParams, _SurvivalProgress, _Citadel, _BadConnection,
            _Notification, _AchievementPoint, _SecretFoundSound, _DebugWindow, _DebugButtons);
  RT_EDITOR(_DialogsObject, _NPCDialog, _NPCDialogAnswer, _HeroDialog, _HeroDialogAnswer, _ExperienceDialog,
            _GotItemWindow, _DialogExitWindow, _EndTalk);
  RT_EDITOR(_Inventory, _ChestWindow, _ShopWindow, _Skills, _Quests, _JournalWindow, _CharactersWindow, _HeroTabsWindow,
            _Map, _SocialMenu, _SocialMenu2, _PauseWindow, _DisconnectedWindow, _ExitWindow, _DeathWindow,
            _DeathWindowGFCitadel, _SurvivalWinWindow, _SurvivalDeathWindow, _SurvivalWaveWindow,
            _SurvivalWaveCompleteWindow);
  RT_CALL(UI_OpenInventoryWindow, UI_OpenSkillsWindow, UI_OpenQuestsWindow, UI_OpenJournalWindow, UI_OpenMaplWindow,
          UI_OpenPauselWindow, UI_OpenSocialMenu, OnAction, UI_Block, Dig, DoAction, Exit, HeroDied_RestartLevel,
          HeroDied_LoadCamp, HeroDied_LoadTavern, HeroDied_LoadSwamp, HeroDied_LoadVillage, ExitLevel_LevelComplete,
          ExitLevel_LoadCamp, ExitLevel_LoadTavern, ExitLevel_LoadSwamp, ExitLevel_LoadVillage, ExitLevel_Dungeon,
          UI_DisconnectedOk, UI_CoopDialogExit, UI_EndTalk);
}

namespace rpg::ui {

using vald::engine::ObjectHelper;
using vald::engine::Platform;

namespace {

constexpr std::string_view kSavedState = "hud";

// The centre of this device's living heroes; if none is alive, of all of them.
rt::Vec3 MiddleOfHeroes(const game::Game& game) {
  rt::Vec3 sum;
  int count = 0;
  const bool anyLives = std::ranges::any_of(game.localHeroes(), &gameitem::Hero::alive);
  for (auto& hero : game.localHeroes())
    if (auto* figure = gameobject::GameItemObject::GetByLOID(hero->instanceID()); figure && hero->alive() == anyLives) {
      sum += figure->transform().position();
      ++count;
    }
  return sum / float(std::max(count, 1));
}

}  // namespace

HUD::HUD() = default;
HUD::~HUD() = default;

void HUD::Init(Gameplay& game, LevelBase& level) {
  m_game = &game;
  m_survivalLevel = dynamic_cast<Level_Survival*>(&level);
  m_citadelLevel = dynamic_cast<Level_Citadel*>(&level);
  m_showTaskArrow = App::game()->difficultyParams().showGuidePointer;

  m_stateMachine.Bind<&HUD::Default_Enter, &HUD::Default_Update, &HUD::Default_Leave>(State::Default);
  m_stateMachine.AllowTransitionsFromAny(State::Default);
  InitDialogState();

  App::game()->location()->ForEach([this](location::ILocationObject& object) {
    m_locationHasShops |= object.behaviorType() == location::BehaviorType::iShop;
    m_locationHasChests |= object.behaviorType() == location::BehaviorType::iStorage;
  });

  InitMobileControls();
  InitLayout();
  InitWindows();
  Localization::LocalizeUI(&object());
  if (_ShopWindow && m_locationHasShops) _ShopWindow->Init();
  if (_Inventory) _Inventory->Init();

  if (auto* provider = ObjectCreator::CreateGameTouchProvider<GameTouchProvider>())
    provider->localTouchProvider()->OnTouchEvent.Add(
        this, std::bind_front(&vald::ui::TouchProcessor::ProcessTouch, &m_touchProcessor));
  // In a hub, saves after trading and after using the chest: even a crash doesn't undo a trade.
  if (game::IsHub(App::game()->currentLocationID()))
    for (Window* window : std::initializer_list<Window*>{_ShopWindow.get(), _ChestWindow.get()})
      if (window) window->onClose.Add(this, [this](Window&) { m_hasTraded = true; });
  InitMap(level);
  InitSheets();
  InitPlayers();
  Subscribe();
  RestoreTasks();

  if (!App::game()->firstHero()->weapon() && App::game()->currentLocationID() == game::Game::tutorialLocationID) {
    m_hudVisible = false;  // until the hero has found the shovel
    if (_GameHUDAnimator) _GameHUDAnimator->SetTrigger("Off");
  }
  Default();
}

// The layout has elements for every location and platform. Removes those that this one doesn't need.
void HUD::InitLayout() {
  if (App::game()->currentLocationSurvival()) {
    _SurvivalProgress.Init();
  } else {
    for (const Ref<rt::Object>& part : std::initializer_list<Ref<rt::Object>>{
             _SurvivalWaveWindow, _SurvivalWaveCompleteWindow, _SurvivalWinWindow, _SurvivalProgress._Object})
      ObjectHelper::DestroyImmediate(part);
    if (!App::game()->currentLocationCitadel()) ObjectHelper::DestroyImmediate(_SurvivalDeathWindow);
  }
  if (App::game()->currentLocationCitadel()) Show(_Citadel._Object, true);
  else ObjectHelper::DestroyImmediate(_Citadel._Object);

  for (const Element& button : _DebugButtons) ObjectHelper::DestroyImmediate(button);
  ObjectHelper::DestroyImmediate(_DebugWindow);

  for (const Element& part : {_SingleJournalButtonObject, _SingleQuestsButtonObject, _SingleRightPanelBack})
    Show(part, !Platform::console());
  Show(_SingleRightPanelBackConsole, Platform::console());
  Show(_BadConnection, false);
  if (App::isCoop()) m_badConnectionTimer.Reset(5);

  if (Platform::console() && GameInput::isGamepadPresent())
    m_controlInfoPanel = ObjectCreator::CreateControlInfoPanel<ControlInfoPanel>();
  if (m_controlInfoPanel) m_controlInfoPanel->transform().SetParent(&_Canvas->transform(), false);
  Show(m_controlInfoPanel, false);
}

void HUD::InitMap(LevelBase& level) {
  constexpr float kCellSize = 4;  // metres
  constexpr int kFogPixels = 512;
  game::Game& game = *App::game();
  rt::Bounds bounds = level.levelBounds();
  // Uses a seen map from a save or from a host only if its grid fits: another could have millions of cells to draw.
  auto unseen = std::make_shared<game::FogOfWarData>(bounds.size().x, bounds.size().z, kCellSize);
  if (!game.fogOfWar() || !game.fogOfWar()->HasSameGridAs(*unseen)) game.SetFogOfWar(std::move(unseen));
  game.fogOfWar()->Init(game::Position(bounds.min()));

  m_fogOfWarRender = std::make_unique<FogOfWarRender>();
  m_fogOfWarRender->Init(bounds, kFogPixels, game.fogOfWar());
  if (!_Map) return;
  _Map->tasks = &m_tasks;
  _Map->onOpen.Add(this, [this](Window&) { Show(m_mapButtonEffect, false); });
  _Map->Init([this, level = Ref<LevelBase>(&level)](rt::Texture& texture) { DrawLevel(*m_game, *level, texture); },
             [this] { m_fogOfWarRender->UpdateTexture(); }, level, m_fogOfWarRender->texture());
}

void HUD::RestoreTasks() {
  auto variables = App::game()->gameVariables()->GetLevelVariables(App::game()->currentLocationID());
  auto saved = variables->GetVariable<std::shared_ptr<HUDState>>(kSavedState);
  if (!saved) return;
  for (const std::string& taskID : saved->tasks) m_tasks.AddTask(taskID);
  m_tasks.pointerObjectID = saved->taskPointerObjectID;
}

void HUD::Save(Text locationID) {
  if (App::game()->questSystem()->nodes().empty()) return;  // the script has a mistake: its tasks stay saved
  auto saved = std::make_shared<HUDState>();
  for (const Task& task : m_tasks.all()) saved->tasks.push_back(task.taskID());
  saved->taskPointerObjectID = m_tasks.pointerObjectID;
  App::game()->gameVariables()->GetLevelVariables(locationID)->SetVariable(kSavedState, saved);
}

bool HUD::canSaveHere() const {
  const game::Game& game = *App::game();
  if (App::isCoop() ? !App::isMaster() : game.currentLocationSurvival()) return true;
  const bool talking = state() == State::Dialog || (game.questSystem() && game.questSystem()->IsOnDialog());
  return !talking && (App::isCoop() || game::IsHub(game.currentLocationID()));
}

static bool SaveGameOrGuestsHero() {
  return App::isMaster() ? App::SaveGame() : App::SaveCoop();
}

bool HUD::SaveGame() {
  if (m_survivalLevel && App::social())  // the score also counts for a player who gives up
    App::social()->SendSurvivalScores(m_survivalLevel->_LeaderboardID, GameHelpers::CalculateSurvivalScore());
  return !canSaveHere() || SaveGameOrGuestsHero();
}

void HUD::PauseGame(bool pause) {
  if (m_onCutscene) return PauseCutscene(pause && !App::isCoop());
  if (pause == m_pause) return;
  m_pause = pause;
  m_game->Pause(pause);
}

// The game's clock stands still during a cutscene, whose clips run in real time. In a pause, they follow that clock,
// too.
void HUD::PauseCutscene(bool pause) {
  for (const Ref<rt::ClipPlayer>& clip : std::exchange(m_pausedClips, {}))
    if (clip) clip->_RealTime = true;
  if (!pause) return;
  for (rt::ClipPlayer* clip : rt::World::current().All<rt::ClipPlayer>())
    if (std::exchange(clip->_RealTime, false)) m_pausedClips.emplace_back(clip);
}

void HUD::ManualUpdate(float) {
  UI::Update();
  if (m_onUICoundown > 0 && --m_onUICoundown == 0) onUI = OnUIType::None;
  if (m_disconnected) return;
  if (!App::server().inGame()) {
    PauseGame(true);
    // After a lost siege, the hero is saved as he was before it. The death window has already said so.
    const bool goneBack = _DeathWindowGFCitadel && _DeathWindowGFCitadel->open();
    OpenForFirstHero(_DisconnectedWindow);
    if (App::game()->questSystem()) App::game()->questSystem()->ResetOpenDialogs();
    const bool saved = SaveGameOrGuestsHero() || goneBack;
    if (_DisconnectedWindow) _DisconnectedWindow->ShowReason(saved);
    m_disconnected = true;
    return;
  }

  if (isFriendClosing()) return CloseHeroWindows();

  float dt = vald::GameTime::realDeltaTime();
  UpdatePlayers(dt);
  if (Window* top = topWindow()) top->ManualUpdate(dt);
  m_stateMachine.ManualUpdate(dt);
  if (m_hasTraded && canSaveHere()) {  // the master can't save during a dialogue
    m_hasTraded = false;
    SaveGame();
  }
  m_touchProcessor.ClearTouches();
}

void HUD::Default() {
  m_stateMachine.SetState(State::Default);
}

void HUD::Default_Enter() {
  m_awaitedSince = rt::Clock::current().unscaledTime;  // a player who has just watched a dialogue isn't away
  // Opens the pause window if the player has left the game's window meanwhile.
  OnApplicationPause(rt::World::current().paused());
}

void HUD::Default_Update(float dt) {
  game::Game& game = *App::game();
  if (!App::settings().game.disableGameTouches())
    for (const vald::ui::Touch& touch : m_touchProcessor.touches()) m_game->ProcessTouch(touch);
  if (App::isSingle() && !game.firstHero()->alive()) {
    if (topWindow()) ControlWindows();  // otherwise the pause would hold back the question for ever
    return;
  }

  UpdateNotifications(dt);
  if (m_pause) m_itemAnims.Clear();
  m_itemAnims.Update(dt);
  PopRequests();
  m_tasks.CloseTasksWithoutNPC();
  UpdateTaskPointer();
  ControlWindows();

  if (m_survivalLevel) _SurvivalProgress.Update(m_survivalLevel->completedWaveCount());
  else if (m_citadelLevel) _Citadel.Update(m_citadelLevel->currentTime(), m_citadelLevel->currentDuration());
  for (auto& hero : game.heroes())  // a restarted game may have no location yet
    if (auto* object = game.onLocation() ? game.location()->GetObject(hero->instanceID()) : nullptr)
      m_fogOfWarRender->SetPoint(object->transform().position.asVector());

  PopExitRequests();
  UpdateHeroTabs(dt);
  AgreeIfAway();
  LeaveWhenAllAgree();
}

void HUD::Default_Leave() {
  if (!topWindow()) GameInput::ClearInputState();
}

rt::Camera* HUD::heroCamera() const {
  return m_game->heroCamera() ? &m_game->heroCamera()->camera() : nullptr;
}

void HUD::UpdateTaskPointer() {
  auto target = m_showTaskArrow ? m_tasks.GetTaskArrow() : std::nullopt;
  rt::Camera* camera = heroCamera();
  if (target && camera) _TaskPointerParams.Place(*camera, MiddleOfHeroes(*App::game()), *target);
  else _TaskPointerParams.Hide();
}

// Opens the pause window when the player leaves the game's window. Online, where the game goes on anyway, only touch
// devices do so.
void HUD::OnApplicationPause(bool paused) {
  const bool plays = m_onCutscene ? !topWindow() : !m_pause;
  if (m_game && paused && (App::isTouchMode() || !App::isCoop()) && plays) OpenForFirstHero(_PauseWindow);
}

void HUD::OnDestroy() {
  if (m_game) GameInput::SetInputTo(nullptr);
}

}  // namespace rpg::ui
