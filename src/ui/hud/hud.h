#pragma once

#include <map>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/game_time.h"
#include "foundation/rate_monitor.h"
#include "foundation/state_machine.h"
#include "game/events/tq_event_records.h"
#include "input/touch/touch_processor.h"
#include "runtime/scene/component.h"
#include "shell/on_ui_type.h"
#include "ui/framework/window_list.h"
#include "ui/hud/hud_window.h"
#include "ui/hud/items/flying_icons.h"
#include "ui/hud/notices/notification_queue.h"
#include "ui/hud/players/mobile_controls.h"
#include "ui/hud/results/location_widgets.h"
#include "ui/hud/tasks/task_pointer.h"
#include "ui/hud/tasks/tracked_tasks.h"

namespace rpg::ev {
struct M2A_Activate;
struct M2A_CloseTasks;
struct M2A_DialogEnd;
struct M2A_DialogNext;
struct M2A_DialogSetGiveItem;
struct M2A_DialogSetSpeech;
struct M2A_DialogStart;
struct M2A_OnSecretFound;
struct M2A_OnTriggerEnter;
struct M2A_OnTriggerExit;
struct M2A_PlayCutscene;
struct M2A_TaskComplete;
struct M2A_TaskGot;
struct M2A_TaskSetPointer;
struct M2A_UpdateHeroHead;
struct M2P_ItemPicked;
struct S2S_BackpackFull;
struct S2S_Dead;
struct S2S_DeathShown;
struct S2S_ExitLocation;
struct S2S_OnPutToBackpack;
}  // namespace rpg::ev

namespace rt {
class Animator;
class AudioClip;
class Camera;
class Canvas;
class ClipPlayer;
class Sprite;
}  // namespace rt

namespace rpg {
class Gameplay;
class IInputActions;
class LevelBase;
class Level_Citadel;
class Level_Survival;
namespace game {
class IEvent;
}
namespace gameitem {
class GameItem;
class Hero;
}  // namespace gameitem
}  // namespace rpg

namespace rpg::ui {

class ChestWindow;
class CharactersWindow;
class DisconnectedWindow;
class Dialog;
class FightLine;
class FogOfWarRender;
class GotItemsWindow;
class JournalWindow;
class LevelCompleteWindow;
class QuestsWindow;
class ShopWindow;
class SocialMenuSimple;
class SurvivalDeathWindow;
class SurvivalWaveWindow;
class UIInventory;
class UIMap;
class UISkills;
struct ShopParams;

// Everything that a player sees over a level: the template UI/HUD. It manages the open windows, pauses the level below
// them, and tells the application what the player is looking at. It changes the game only by events and changes of
// scene.
//
//   Init -> Default: notifications, requests, hot-keys, pointer, fog  <->  Dialog: its boxes, and open windows
//
// Any window may be missing. Everything here runs on real time.
class HUD : public rt::Component {
  RT_CLASS(HUD, rt::Component)
  template <class T>
  using Ref = rt::Ref<T>;
  using Element = rt::Ref<rt::SceneObject>;
  using Text = std::string_view;

 public:
  static constexpr Text EVENT_HANDLER_NAME = "HUD";

  enum class State { None, Default, Dialog };
  RT_NESTED_ENUM(State, None, Default, Dialog)

  class Player;         // players/player.h
  struct DialogParams;  // dialog/dialog_params.h
  using Task = TrackedTasks::Task;

  // Saved as the level variable "hud".
  class HUDState : public rt::Record {
    RT_CLASS(HUDState, rt::Record)
   public:
    std::vector<std::string> tasks;
    std::string taskPointerObjectID;
  };

  // --- over the level: one set for single and online play, one for a couch
  Ref<rt::Canvas> _Canvas;
  Ref<rt::Animator> _GameHUDAnimator;  // the trigger "Off" hides all this, the state "Appear" shows it again
  Element _DefaultGameHUD, _CounchGameHUD;
  Element _WindowButtons;  // in the corner; hidden during a dialogue, which uses every press
  std::vector<Ref<Player>> _Players, _CouchPlayers;
  std::vector<Ref<rt::Sprite>> _CoopIndicators;  // by co-op id
  Element _MapButtonEffect, _CouchMapButtonEffect;
  Element _SingleRightPanelBack, _SingleRightPanelBackConsole, _SingleJournalButtonObject, _SingleQuestsButtonObject;
  MobileControls _MobileControls, _MobileControlsTablet;
  TaskPointerParams _TaskPointerParams;
  ResourceAnimParams _ResourceAnimParams;
  SurvivalProgress _SurvivalProgress;
  CitadelDay _Citadel;
  Element _BadConnection;
  Ref<UINotification> _Notification;
  Ref<rt::Transform> _AchievementPoint;
  Ref<rt::AudioClip> _SecretFoundSound;
  Element _DebugWindow;  // placeholders, destroyed at the start
  std::vector<Element> _DebugButtons;

  // --- dialogue
  Element _DialogsObject;
  Ref<Dialog> _NPCDialog, _NPCDialogAnswer, _HeroDialog, _HeroDialogAnswer, _ExperienceDialog;
  Ref<GotItemsWindow> _GotItemWindow;
  Ref<Window> _DialogExitWindow;
  Element _EndTalk;  // in _DialogExitWindow; only the master sees it

  // --- windows
  Ref<UIInventory> _Inventory;
  Ref<ChestWindow> _ChestWindow;
  Ref<ShopWindow> _ShopWindow;
  Ref<UISkills> _Skills;
  Ref<QuestsWindow> _Quests;
  Ref<JournalWindow> _JournalWindow;
  Ref<CharactersWindow> _CharactersWindow;
  Ref<HeroTabsWindow> _HeroTabsWindow;
  Ref<UIMap> _Map;
  Ref<SocialMenuSimple> _SocialMenu, _SocialMenu2;
  Ref<Window> _PauseWindow;
  Ref<DisconnectedWindow> _DisconnectedWindow;
  Ref<LevelCompleteWindow> _ExitWindow;
  Ref<Window> _DeathWindow, _DeathWindowGFCitadel, _SurvivalWinWindow;
  Ref<SurvivalDeathWindow> _SurvivalDeathWindow;
  Ref<SurvivalWaveWindow> _SurvivalWaveWindow, _SurvivalWaveCompleteWindow;

  OnUIType onUI = OnUIType::None;

  // --- updates (hud.cpp)
  HUD();
  ~HUD() override;
  void Init(Gameplay& game, LevelBase& level);
  void ManualUpdate(float dt);
  void Save(Text locationID);  // into that level's variables
  bool canSaveHere() const;    // true: SaveGame saves here, so leaving loses nothing
  bool SaveGame();             // only if canSaveHere(). Returns false if it could not be saved.
  void SaveBeforeLeaving();    // saves an online game even during a dialogue
  void PauseGame(bool pause);  // a cutscene has paused the game already: then this pauses the cutscene
  void PauseCutscene(bool pause);
  void AddNotification(Text text) { m_notifications.Add({std::string(text)}); }

  rt::Canvas* canvas() const { return _Canvas.get(); }
  rt::Camera* heroCamera() const;
  bool paused() const { return m_pause; }
  State state() const { return m_stateMachine.state(); }
  const TrackedTasks& tasks() const { return m_tasks; }

  void OnApplicationPause(bool paused) override;
  void OnDestroy() override;

  // --- windows (hud_windows.cpp)
  void OpenWindow(const Ref<Window>& window, std::string heroID);  // this hero's player controls it
  void CloseCurrentWindow();
  void SwitchHeroWindow(const Ref<Window>& window);  // for the same hero, without resuming the game in between
  HudWindow* topWindow() const { return static_cast<HudWindow*>(m_openWindows.top()); }

  // True in a frame in which anybody presses something while a player who is away has left his backpack, a stall or the
  // like open. The press only closes it: otherwise it could spend, sell or drop what belongs to the absent player.
  bool isFriendClosing() const;

  void UI_OpenInventoryWindow();
  void UI_OpenSkillsWindow();
  void UI_OpenQuestsWindow();
  void UI_OpenJournalWindow();
  void UI_OpenMaplWindow();
  void UI_OpenPauselWindow() { OpenForFirstHero(_PauseWindow); }
  void UI_OpenSocialMenu(int index);  // 1 or 2

  // --- the heroes (players/hud_players.cpp)
  Player* GetPlayer(Text heroID) const;
  void OnAction(bool on);  // the buttons of a touch screen
  void UI_Block(bool on);
  void Dig();
  void DoAction() {}

  // --- leaving (results/hud_leaving.cpp)
  void HeroDied_RestartLevel();
  void HeroDied_LoadCamp();
  void HeroDied_LoadTavern();
  void HeroDied_LoadSwamp();
  void HeroDied_LoadVillage();
  void ExitLevel_LevelComplete();  // online this player only agrees: the master leaves when everybody has
  void ExitLevel_LoadCamp();
  void ExitLevel_LoadTavern();
  void ExitLevel_LoadSwamp();
  void ExitLevel_LoadVillage();
  void ExitLevel_Dungeon();
  void UI_DisconnectedOk();
  void UI_CoopDialogExit();
  void UI_EndTalk();
  void Exit();
  bool MayClose();  // asked when the player closes the game's window; false: asks for confirmation first

 private:
  // --- hud.cpp
  void InitLayout();
  void InitMap(LevelBase& level);
  void RestoreTasks();
  void Default();
  void Default_Enter();
  void Default_Update(float dt);
  void Default_Leave();
  void UpdateTaskPointer();

  // --- hud_windows.cpp
  void InitWindows();
  void InitWindow(HudWindow& window);
  void OnOpenWindow(Window& window);
  void OnCloseWindow();
  void OpenForFirstHero(const Ref<Window>& window);
  static IInputActions* InputOf(Text heroID);  // null: the hero's player is on another device
  void CloseHeroWindows();  // from the top, until one needs an answer or may stay open for a dead hero
  static bool IsNotClosableWindow(const HudWindow* window) { return window && !window->_Closable; }
  static OnUIType GetOnUIType(const HudWindow* window) { return window ? window->_OnUI : OnUIType::None; }
  void ControlWindows();
  bool ControlWindows(IInputActions& input, const gameitem::Hero& hero);
  bool ControlWindow(HudWindow& window, const IInputActions& input, Text heroID);
  HudWindow* OpenTab() const;

  // --- hud_events.cpp
  void Subscribe();
  void UpdateNotifications(float dt);
  void PopRequests();
  void PopSurvivalRequests();
  void OpenShop(const ShopParams& params);
  void OnBackpackFull(const ev::S2S_BackpackFull& e);
  void OnPlayCutscene(const ev::M2A_PlayCutscene& e);
  void OnPutToBackpack(const ev::S2S_OnPutToBackpack& e);
  void OnItemPicked(const ev::M2P_ItemPicked& e);
  void OnActivate(const ev::M2A_Activate& e);
  void OnSecretFound(const ev::M2A_OnSecretFound& e);
  void OnTaskGot(const ev::M2A_TaskGot& e);
  void OnTaskComplete(const ev::M2A_TaskComplete& e);
  void OnTaskSetPointer(const ev::M2A_TaskSetPointer& e);
  void OnCloseTasks(const ev::M2A_CloseTasks& e);
  void OnAchievementUnlocked(Text id);

  // --- players/hud_players.cpp
  void InitMobileControls();
  void InitPlayers();
  void RebuildPlayers();
  void AddResourceAnim(const std::shared_ptr<gameitem::GameItem>& item, int amount, Text heroID);
  void UpdatePlayers(float dt);
  void FadeCouchPanels(std::span<const rt::Vec2> fighters, float dt);
  void OnUpdateHeroHead(const ev::M2A_UpdateHeroHead& e);
  void OnDead(const ev::S2S_Dead& e);
  void OnHeroEntered(const ev::M2A_OnTriggerEnter& e);
  void OnHeroLeft(const ev::M2A_OnTriggerExit& e);

  // --- sheets/hud_sheets.cpp
  void InitSheets();
  void ShowHeroTab(const HudWindow& window);
  void UpdateHeroTabs(float dt);

  // --- dialog/hud_dialog.cpp
  void BeginDialog(const ev::M2A_DialogStart& e);
  void NextSpeech(std::string senderID);
  void Answer(std::string answerID);
  void OnDialogNext(const ev::M2A_DialogNext& e);
  void OnGiveItem(const ev::M2A_DialogSetGiveItem& e);
  void SetSpeech(const ev::M2A_DialogSetSpeech& e);
  void EndDialog(const ev::M2A_DialogEnd& e);
  bool IsTalkingTo(Text npcID) const;
  void InitDialogState();
  void PauseForDialog();
  void Dialog_Enter(DialogParams& p);
  void Dialog_Update(float dt, DialogParams& p);
  void Dialog_Leave(DialogParams& p);
  // whether one dialogue follows the other so fast that the player couldn't leave the game
  bool isTrappedInDialogs() const;

  // --- results/hud_leaving.cpp
  void OnDeathShown(const ev::S2S_DeathShown& e);
  void OnExitLocation(const ev::S2S_ExitLocation& e);
  void PopExitRequests();
  void AgreeIfAway();
  void LeaveWhenAllAgree();
  void DoExitLevelComplete();
  void LeaveForHub(void (*load)(bool));

  Ref<Gameplay> m_game;
  Ref<Level_Survival> m_survivalLevel;
  Ref<Level_Citadel> m_citadelLevel;
  bool m_locationHasShops = false, m_locationHasChests = false;
  bool m_hasTraded = false;  // somebody has traded in a hub, and that isn't saved yet
  vald::StateMachine<State, HUD> m_stateMachine{*this, State::None};
  bool m_pause = false, m_onCutscene = false, m_disconnected = false, m_hudVisible = true;
  std::vector<Ref<rt::ClipPlayer>> m_pausedClips;  // of a cutscene

  std::vector<Ref<HudWindow>> m_windows;
  WindowList m_openWindows;
  bool m_onHeroTabSwitch = false;
  int m_onUICoundown = 0;  // frames until onUI is reset to None
  Ref<ControlInfoPanel> m_controlInfoPanel;

  std::vector<Ref<Player>> m_players;
  Ref<FightLine> m_fightLine;
  FlyingIcons m_itemAnims{_ResourceAnimParams};
  Element m_mapButtonEffect;
  MobileControls* m_mobileControls = nullptr;  // one of the two above; null without a touch screen
  vald::ui::TouchProcessor m_touchProcessor;
  vald::WaitTimer m_badConnectionTimer;

  NotificationQueue m_notifications;
  TrackedTasks m_tasks;
  bool m_showTaskArrow = true;
  std::shared_ptr<DialogParams> m_dialogParams;
  vald::RateMonitor m_dialogStarts{5, 15};
  std::unique_ptr<FogOfWarRender> m_fogOfWarRender;

  std::map<std::string, game::TQEvents::ExitLocationParam> m_lastExits;  // by hero id: the exit he has entered last
  game::TQEvents::ExitLocationParam m_exit;                              // the one by which the party leaves
  double m_lastLocationExitTime = 0;
  double m_awaitedSince = 0;  // since when friends have been waiting for this player, in Clock::unscaledTime
  bool m_isAway = false;      // the player does nothing, so AgreeIfAway has agreed in his place
};

}  // namespace rpg::ui
