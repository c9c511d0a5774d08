#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "runtime/scene/component.h"
#include "shell/game_starts.h"
#include "ui/framework/window_list.h"
#include "ui/menus/slots/game_saves.h"

namespace rt {
class AudioSource;
class Button;
class Canvas;
class Control;
class ScrollView;
class Text;
class Texture;
}  // namespace rt

namespace rpg::ui {

class AchievementsWindow;
class CustomisationWindow;
class DeleteGameSaveWindow;
class DifficultyWindow;
class GameSlot;
class Lobby;
class MessageWindow;
class NewsWindow;
class OptionsWindow;
class SelectHeroWindow;
class StartCouchWindow;
class YesNoWindow;

// Creates the main menu, in the scene "MainMenu".
class MainMenuCreator : public rt::Component {
  RT_CLASS(MainMenuCreator, rt::Component)
 public:
  void OnCreate() override;
};

// UI/MainMenu, where every game begins: a list of save slots for each game mode, the arenas, the trophies, and the
// windows that lead into a game.
class MainMenu : public rt::Component {
  RT_CLASS(MainMenu, rt::Component)
 public:
  struct GameMode {
    RT_STRUCT(GameMode)
    rt::Ref<rt::SceneObject> _Object;  // active while this mode is selected
    rt::Ref<rt::Transform> _GameSlots;
    rt::Ref<rt::ScrollView> _GamesScrollRect;
  };
  // The tile of an arena.
  struct Event {
    RT_STRUCT(Event)
    rt::Ref<rt::SceneObject> _Object, _On, _Off, _OpenEffect;
    rt::Ref<rt::Button> _ButtonPlay, _ButtonScores;
    rt::Ref<rt::Text> _Score;
    bool isOn = false;

    void SetScore(std::int64_t score);  // a negative score means none, and hides it
  };
  struct Trophy {
    RT_STRUCT(Trophy)
    rt::Ref<rt::SceneObject> _Object, _Effect;
    rt::Ref<rt::Button> _Button;
  };
  // What the player has already been shown. Stored once, not in each save slot.
  struct MenuData {
    RT_STRUCT(MenuData)
    int lastNewsNumber = 0;
    std::optional<GameVersion> changelogVersion;
    bool survivalOpen = false;
    bool storyComplete = false, survivalComplete = false, halloweenComplete = false, gloamfenComplete = false;
    int halloweenOpenYear = 0;
    std::optional<gameitem::Hero::Customisation> look;  // the look of the last new hero
  };
  using GameSaves = ui::GameSaves;
  using OnLookChosen = std::function<void(App::Customisation look)>;

  // --- the screen
  rt::Ref<rt::Canvas> _Canvas;
  GameMode _Single, _Couch, _Coop;
  rt::Ref<GameSlot> _GameSlotTemplate;
  rt::Ref<rt::Texture> _DeleteGameIcon;
  rt::Ref<rt::Transform> _BottomButtons;
  rt::Ref<rt::Button> _ButtonSingle, _ButtonCouch, _ButtonCoop, _ButtonExit;
  rt::Ref<rt::SceneObject> _HasNewsSign;
  rt::Ref<rt::Text> _GameVersion;
  rt::Ref<rt::AudioSource> _GameModeSwitchSound;
  rt::Actions _EnableGFEntourage;
  Event _GraveyardEvent, _HalloweenEvent;
  rt::Ref<rt::SceneObject> _TrophiesObject;
  Trophy _TrophyStory, _TrophySurvival, _TrophyHalloween, _TrophyGloamfen;
  // For other platforms, and optional: ours never show them.
  rt::Ref<rt::Button> _ButtonNews;
  rt::Ref<rt::SceneObject> _NoCoopObject, _XboxAvatarObject, _GamepadRequiredObject;

  // --- its windows
  rt::Ref<rt::Transform> _OptionsParent, _AchievementsParent;
  rt::Ref<NewsWindow> _News;
  rt::Ref<Window> _Valdrin;
  rt::Ref<DifficultyWindow> _DifficultyWindow;
  rt::Ref<CustomisationWindow> _CustomisationWindow;
  rt::Ref<StartCouchWindow> _StartCouchWindow;
  rt::Ref<SelectHeroWindow> _SelectHeroWindow, _CoopSelectSaveWindow, _SelectCopyWindow;
  rt::Ref<DeleteGameSaveWindow> _DeleteGameSaveWindow;
  rt::Ref<YesNoWindow> _TakeBackWindow, _LeaveWindow;
  rt::Ref<MessageWindow> _ErrorWindow, _DisconnectedWindow;

  // --- for the lobby
  rt::Ref<Lobby> _Lobby;
  rt::Signal<game::GameMode> onGameModeChanged;
  rt::Signal<Window&> onWindowClosed;

  void Init();  // called in the scene's first frame; the menu is hidden until then
  // Call it when the player closes the game. Returns false if a game is still unsaved, because the disk is full: then
  // the player is asked first.
  bool MayClose();
  void SaveSettings();
  void InitWindow(Window& window, bool cancellable = true);
  void CloseAllWindows() { m_openWindows.CloseAll(); }
  Window* topWindow() const { return m_openWindows.top(); }
  const GameSaves& gameSaves() const { return m_gameSaves; }
  static void ResetInput(bool couchMode);

  game::GameMode gameMode() const { return m_gameMode; }
  void SetGameMode(game::GameMode mode);

  // --- links between the controls (main_menu_navigation.cpp)
  static void BuildNavigationForGameSlots(rt::Transform& slots, const rt::Ref<rt::Control>& down, bool selectFirst);
  static rt::Control* GetGameSlotSelectable(int index, rt::Transform& slots);
  void BuildBottomButtonsNavigation(rt::Transform& saveSlots);

  // --- starting a game (main_menu_starts.cpp); the slot -1 means a new game
  void PlaySave_Single(int saveIndex);
  void PlaySave_Couch(int saveIndex);
  void UI_PlaySurvival(std::string levelID);
  void CustomiseIfNeeded(int saveIndex, std::function<void(bool)> needCustomisation, OnLookChosen completeAction,
                         std::function<void()> onClose);
  void ShowCustomisationWindow(OnLookChosen customisationComplete, std::function<void()> onClose);
  void ShowDifficultyWindow(std::function<void(game::GameDifficulty)> chosen);
  void DeleteSave(int index);
  static bool IsBeforeCustomisation(const std::optional<GameVersion>& gameVersion);

  // --- buttons
  void UI_OnSingle() { ShowSlots(game::GameMode::Single); }
  void UI_OnCouch() { ShowSlots(game::GameMode::Couch); }
  void UI_Exit();
  void UI_OpenOptions();
  void UI_OpenAchievements();
  void UI_OpenLeaderboard(std::string leaderboardName);
  void UI_StoryCompleteTrophy() { ReplayEnding(false); }
  void UI_GloamfenCompleteTrophy() { ReplayEnding(true); }
  void UI_ReportFromValdrin();
  void UI_OpenPage(std::string setting);  // opens the web address that content/settings.json has under this name
  void UI_MailUs();
  void UI_XboxChangeUser();
  void UI_OpenChangelog() {}  // no version has a changelog yet

  void OnCreate() override;
  void OnUpdate() override;

 private:
  using Play = void (MainMenu::*)(int saveIndex);

  void InitWindows();
  void OnCloseWindow(Window& window);
  void FillSlots(GameMode& list, Play play);
  // Adds an entry that takes this save back to one of its copies, if it has any.
  void AddBackupsEntry(const GameSave& save);
  GameMode* PanelOf(game::GameMode mode);
  void ShowSlots(game::GameMode mode);

  // main_menu_navigation.cpp
  void BuildNavigation(rt::Transform& slots, bool selectFirst);
  void SetGameEventNavigation(rt::Transform& slots);
  void SetTrophiesNavigation(rt::Transform& slots);

  // main_menu_shelves.cpp
  void InitTrophies();
  void InitEvents();
  void InitNews();
  void StoreSeenNews() const;  // stores which news and effects the player has seen
  void ReplayEnding(bool gloamfen);

  // main_menu_starts.cpp
  void PrepareStart();
  void ShowCouchWindow(std::function<void(const std::vector<App::CouchPlayer>&)> startGame, bool survivalMode);
  void SelectCouchHero(const std::vector<int>& excludeHeroes, bool survivalMode);

  MenuData m_menuData;
  GameSaves m_gameSaves;
  WindowList m_openWindows;
  std::vector<rt::Ref<Window>> m_notCancellable;
  rt::Ref<OptionsWindow> m_options;
  rt::Ref<AchievementsWindow> m_achievements;
  rt::Ref<ControlInfoPanel> m_controlInfoPanel;
  AutoScroll m_autoScroll;  // scrolls the visible list
  std::vector<Event*> m_events;
  game::GameMode m_gameMode = game::GameMode::None;
  bool m_initialized = false;
};

}  // namespace rpg::ui
