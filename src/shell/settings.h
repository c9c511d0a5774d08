#pragma once

#include "input/game_input.h"
#include "shell/services/game_version.h"

namespace rpg::game {
class IBinaryDataReader;
}

// What is kept of the player beside the slots. Change the live records; the operations below store them.
namespace App {

constexpr std::string_view SETTINGS_SUBPATH = "account/settings", GAME_DATA_SUBPATH = "account/game_data";

enum class AntiAlliazingMode { Off, _2X, _4X, _8X };
RT_ENUM(AntiAlliazingMode, Off, _2X, _4X, _8X)

struct Resolution {
  int width = 0, height = 0;
  bool operator==(const Resolution&) const = default;
};

struct Settings {
  RT_STRUCT(Settings)

  // Takes effect with ApplyGraphicsSettings.
  struct Graphics {
    RT_STRUCT(Graphics)
    static constexpr AntiAlliazingMode maxPlatformSupportedAntialiazing = AntiAlliazingMode::_4X;

    int width = 0, height = 0;  // 0: none is chosen, and the highest is taken
    bool fullscreen = false, vsynk = false, _60fps = false;
    bool antiAliasing = false;  // follows the mode
    AntiAlliazingMode antiAliasingMode = AntiAlliazingMode::Off;
    bool effects = false, colorGrading = false;
    bool lightWay = false;  // of drawing, for machines without a graphics card; anti-aliasing then has no effect
    std::string lightWayChosenFor;  // the graphics card; none: it is as suits the machine

    int windowLeft = 0, windowTop = 0, windowWidth = 0, windowHeight = 0;  // without full screen; 0: there was none yet

    // Not stored
    std::vector<Resolution> availableResolutions;
    int resolutionIndex = 0;
    bool sizeIsNew = true;  // the window hasn't got it yet

    bool bloom() const { return effects; }
    bool resolutionChangesSupported() const;
    bool vSyncSupported() const { return resolutionChangesSupported(); }
    static AntiAlliazingMode ClampMaxAntialiazing(AntiAlliazingMode mode);
    void SetAntiAliazingToEngine();
    void SetAntiAliazingFromEngine();
    void SetLightWay(bool light);  // by hand, for this machine
    void KeepWindow();             // takes over how the player has left it
  };

  // Each is stored the way round in which false is the default.
  class Game {
    RT_STRUCT(Game)
   public:
    bool autoAttack() const { return !disableAutoAttack; }
    bool showMoveStick() const { return !hideMoveStick; }
    bool disableGameTouches() const { return disableTouches; }
    bool showCoopIndicator() const { return !hideCoopIndicator; }
    bool friendlyKick() const { return !disableFriendlyKick; }
    bool allowCrossplay() const { return !disableCrossplay; }

    void SetAutoAttack(bool on) { disableAutoAttack = !on; }
    // One way of moving always stays: taking either away brings the other back.
    void SetShowMoveStick(bool show);
    void SetDisableGameTouches(bool disable);
    void SetShowCoopIndicator(bool show) { hideCoopIndicator = !show; }
    void SetFriendlyKick(bool on) { disableFriendlyKick = !on; }
    void SetAllowCrossplay(bool allow) { disableCrossplay = !allow; }

   private:
    bool disableAutoAttack = false, hideMoveStick = false, disableTouches = false;
    bool hideCoopIndicator = false, disableFriendlyKick = false, disableCrossplay = false;
  };

  std::string playerID;  // online, unless a games service has one
  std::string playerName, langCode;
  float soundVolume = 0, musicVolume = 0;
  Graphics graphics;
  Game game;
  std::optional<rpg::GameVersion> version;  // that made them, or first found them without one
  std::shared_ptr<rpg::GameInput::State> input;

  void SetPlayerName(std::string name) { playerName = std::move(name); }
};
using ISettings = Settings;
using IGraphics = Settings::Graphics;
using IGame = Settings::Game;

Settings& settings();
std::optional<Settings> LoadSettings();
void InitSettings();    // the stored ones or those of a first start, applied; the game data too
void UpdateSettings();  // takes over the language, volumes, bindings and window that are in use
void SaveSettings();    // onto the disk
void ApplySettings();
void SetLanguage(std::string language);

void InitGraphicsSettings(const std::vector<Resolution>& ofScreen);
void ApplyGraphicsSettings();
void SetResolution(int index);  // of the available ones; it has yet to be applied

struct GameData {
  RT_STRUCT(GameData)
  std::vector<std::string> gameEvents;  // that have been won, in order
  int rateUsClickCount = 0, rateUsPromptCount = 0;

  bool IsGameEventPassed(std::string_view name) const;
  void SetGameEvent(std::string_view name);
  void OnRateUsClick() { ++rateUsClickCount; }
  void OnRateUsPrompt() { ++rateUsPromptCount; }
};
using IGameData = GameData;

GameData& gameData();
GameData LoadCreateGameData();
void SaveGameData();       // in memory
void ForceSaveGameData();  // onto the disk

// Patterns of vibration for the input service.
class GameInputDataProvider : public rpg::GameInput::IDataProvider {
 public:
  explicit GameInputDataProvider(std::shared_ptr<rpg::game::IBinaryDataReader> reader) : m_reader(std::move(reader)) {}
  std::vector<std::uint8_t> GetVibrationData(std::string_view vibrationID) override;

 private:
  std::shared_ptr<rpg::game::IBinaryDataReader> m_reader;
};

}  // namespace App
