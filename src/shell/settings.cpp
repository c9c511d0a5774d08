#include "shell/settings.h"

#include "data/localization.h"
#include "engine/platform.h"
#include "engine/resource_helper.h"
#include "engine/sound/sound.h"
#include "foundation/locale.h"
#include "game/identifiers.h"
#include "input/input_state.h"
#include "runtime/core/peer.h"
#include "runtime/render/graphics.h"
#include "runtime/ui/font.h"
#include "shell/app.h"
#include "shell/location_texts.h"
#include "shell/saves/saves.h"

RT_DESCRIBE(App::Settings) {
  type.stored("playerID", &Settings::playerID)
      .stored("playerName", &Settings::playerName)
      .stored("langCode", &Settings::langCode)
      .stored("soundVolume", &Settings::soundVolume)
      .stored("musicVolume", &Settings::musicVolume)
      .stored("graphics", &Settings::graphics)
      .stored("game", &Settings::game)
      .stored("version", &Settings::version)
      .stored("input", &Settings::input);
}

RT_DESCRIBE_NESTED(App::Settings, Game) {
  type.stored("disableAutoAttack", &Game::disableAutoAttack)
      .stored("hideMoveStick", &Game::hideMoveStick)
      .stored("disableTouches", &Game::disableTouches)
      .stored("hideCoopIndicator", &Game::hideCoopIndicator)
      .stored("disableFriendlyKick", &Game::disableFriendlyKick)
      .stored("disableCrossplay", &Game::disableCrossplay);
}

RT_DESCRIBE(App::GameData) {
  type.stored("gameEvents", &GameData::gameEvents)
      .stored("rateUsClickCount", &GameData::rateUsClickCount)
      .stored("rateUsPromptCount", &GameData::rateUsPromptCount);
}

namespace App {

using namespace rpg;
using vald::engine::Platform;

static rt::PerPeer<Settings> s_settings;
static rt::PerPeer<GameData> s_gameData;

// --- Settings

void Settings::Game::SetShowMoveStick(bool show) {
  hideMoveStick = !show;
  if (hideMoveStick) disableTouches = false;
}

void Settings::Game::SetDisableGameTouches(bool disable) {
  disableTouches = disable;
  if (disableTouches) hideMoveStick = false;
}

Settings& settings() {
  return *s_settings;
}

bool autoAttack() {
  return settings().game.autoAttack();
}

static Settings DefaultSettings() {
  Settings first{.langCode = vald::utils::Locale::languageFull(),
                 .soundVolume = 0.9f,
                 .musicVolume = 0.8f,
                 .graphics = {.fullscreen = true,
                              .vsynk = rt::Graphics::display().vsync,
                              .effects = !Platform::android(),
                              .colorGrading = true},
                 .version = gameVersion()};
  first.graphics.SetAntiAliazingFromEngine();
  first.game.SetAutoAttack(!Platform::console());
  return first;
}

std::optional<Settings> LoadSettings() {
  std::optional<Settings> stored = dataProvider().Load<Settings>(SETTINGS_SUBPATH);
  if (!stored || stored->version) return stored;
  stored->version = gameVersion();
  stored->graphics.colorGrading = true;  // settings without a version are older than this option
  return stored;
}

void InitSettings() {
  gameData() = LoadCreateGameData();
  settings() = LoadSettings().value_or(DefaultSettings());

  std::vector<Resolution> screenResolutions;
  if (!rt::Graphics::display().offscreen)
    for (auto [width, height] : rt::Graphics::screenSizes()) screenResolutions.push_back({width, height});
  InitGraphicsSettings(screenResolutions);
  if (settings().playerID.empty()) settings().playerID = game::UniqueIDGenerator::GenerateFullID();
  ApplySettings();
}

void UpdateSettings() {
  settings().langCode = Localization::currentLanguage();
  settings().soundVolume = Sound::soundVolume();
  settings().musicVolume = Sound::musicVolume();
  settings().input = GameInput::GetState();
  settings().graphics.StoreWindowPlace();
}

void SaveSettings() {
  dataProvider().Save(SETTINGS_SUBPATH, settings());
  SaveToFile();
}

void ApplySettings() {
  Sound::SetSoundVolume(settings().soundVolume);
  Sound::SetMusicVolume(settings().musicVolume);
  ApplyGraphicsSettings();
  SetLanguage(settings().langCode);
}

void SetLanguage(std::string language) {
  auto* font = vald::engine::ResourceHelper::Load<rt::Font>("Game/Fonts/" + language, true);
  Localization::Init(language, {{"uk", "ru"}, {"ua", "ru"}, {"et", "ru"}, {"lv", "ru"}, {"lt", "ru"}, {"zh-HK", "hk"}},
                     font);
  settings().langCode = std::move(language);
  GameHelpers::OnLanguageChanged();
}

// --- Game data

bool GameData::IsGameEventPassed(std::string_view name) const {
  return !name.empty() && std::ranges::count(gameEvents, name) > 0;
}

void GameData::SetGameEvent(std::string_view name) {
  if (!name.empty() && !IsGameEventPassed(name)) gameEvents.emplace_back(name);
}

GameData& gameData() {
  return *s_gameData;
}

GameData LoadCreateGameData() {
  return dataProvider().Load<GameData>(GAME_DATA_SUBPATH).value_or(GameData());
}

void SaveGameData() {
  dataProvider().Save(GAME_DATA_SUBPATH, gameData());
}

void ForceSaveGameData() {
  SaveGameData();
  SaveToFile();
}

std::vector<std::uint8_t> GameInputDataProvider::GetVibrationData(std::string_view vibrationID) {
  return m_reader->Load(vibrationID).value_or(vald::Bytes());
}

}  // namespace App
