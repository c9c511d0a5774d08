#pragma once

#include "input/game_input.h"
#include "shell/services/game_version.h"

namespace rpg::game {
class IBinaryDataReader;
}

// The player's data outside the save slots. Change settings() and gameData() directly; the functions below store them.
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

    int width = 0, height = 0;  // 0: none is chosen, and the highest is used
    bool fullscreen = false, vsynk = false, _60fps = false;
    bool antiAliasing = false;  // true unless the mode is Off
    AntiAlliazingMode antiAliasingMode = AntiAlliazingMode::Off;
    bool effects = false, colorGrading = false;
    bool lowQuality = false;  // simpler, faster rendering, in which anti-aliasing has no effect
    // the graphics card for which the player chose lowQuality; empty: it was chosen automatically
    std::string lowQualityChosenFor;

    // of the window outside full screen; 0: there was none yet
    int windowLeft = 0, windowTop = 0, windowWidth = 0, windowHeight = 0;

    // Not stored
    std::vector<Resolution> availableResolutions;
    int resolutionIndex = 0;
    bool needsResize = true;  // the window still has to be resized

    bool bloom() const { return effects; }
    bool resolutionChangesSupported() const;
    bool vSyncSupported() const { return resolutionChangesSupported(); }
    static AntiAlliazingMode ClampMaxAntialiazing(AntiAlliazingMode mode);
    void SetAntiAliazingToEngine();
    void SetAntiAliazingFromEngine();
    void SetLowQuality(bool on);  // the player's own choice for this machine
    void StoreWindowPlace();      // stores where the window is now, and its size
  };

  // Each option is stored as the bool that is false by default.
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
    // The move stick and touches can't both be off: switching one off switches the other on.
    void SetShowMoveStick(bool show);
    void SetDisableGameTouches(bool disable);
    void SetShowCoopIndicator(bool show) { hideCoopIndicator = !show; }
    void SetFriendlyKick(bool on) { disableFriendlyKick = !on; }
    void SetAllowCrossplay(bool allow) { disableCrossplay = !allow; }

   private:
    bool disableAutoAttack = false, hideMoveStick = false, disableTouches = false;
    bool hideCoopIndicator = false, disableFriendlyKick = false, disableCrossplay = false;
  };

  std::string playerID;  // used online, unless the games service has given one
  std::string playerName, langCode;
  float soundVolume = 0, musicVolume = 0;
  Graphics graphics;
  Game game;
  std::optional<rpg::GameVersion> version;  // the version that created these settings, or first found them without one
  std::shared_ptr<rpg::GameInput::State> input;

  void SetPlayerName(std::string name) { playerName = std::move(name); }
};
using ISettings = Settings;
using IGraphics = Settings::Graphics;
using IGame = Settings::Game;

Settings& settings();
std::optional<Settings> LoadSettings();
void InitSettings();    // Loads and applies the stored settings, or those of a first start. Also loads the game data.
void UpdateSettings();  // copies the present language, volumes, bindings and window into the settings
void SaveSettings();    // also writes the file
void ApplySettings();
void SetLanguage(std::string language);

void InitGraphicsSettings(const std::vector<Resolution>& screenResolutions);
void ApplyGraphicsSettings();
void SetResolution(int index);  // an index of availableResolutions; then call ApplyGraphicsSettings

struct GameData {
  RT_STRUCT(GameData)
  std::vector<std::string> gameEvents;  // events that have been won, in order
  int rateUsClickCount = 0, rateUsPromptCount = 0;

  bool IsGameEventPassed(std::string_view name) const;
  void SetGameEvent(std::string_view name);
  void OnRateUsClick() { ++rateUsClickCount; }
  void OnRateUsPrompt() { ++rateUsPromptCount; }
};
using IGameData = GameData;

GameData& gameData();
GameData LoadCreateGameData();
void SaveGameData();       // only in memory
void ForceSaveGameData();  // also writes the file

// Patterns of vibration for the input service.
class GameInputDataProvider : public rpg::GameInput::IDataProvider {
 public:
  explicit GameInputDataProvider(std::shared_ptr<rpg::game::IBinaryDataReader> reader) : m_reader(std::move(reader)) {}
  std::vector<std::uint8_t> GetVibrationData(std::string_view vibrationID) override;

 private:
  std::shared_ptr<rpg::game::IBinaryDataReader> m_reader;
};

}  // namespace App
