#pragma once

#include <concepts>
#include <string>
#include <string_view>

namespace rpg {

// Information for bug reports. The log begins with the game and the device, and a file in the data folder always says
// what the game did last, even after a crash.
class TQLogger {
 public:
  static constexpr std::string_view SCENE_START_LOADING = "scene_start_loading";
  static constexpr std::string_view SCENE_LOADING_COMPLETE = "scene_loading_complete";
  static constexpr std::string_view ON_CLEANUP_SCENE = "on_cleaup_scene";
  static constexpr std::string_view CURRENT_FRAME = "current_frame";
  static constexpr std::string_view STEAM_INITIALIZED = "steam_initialized";
  static constexpr std::string_view STEAM_AUTHORIZED = "steam_authorized";

  static void Init();  // call it when the window is open: only then is the graphics card known
  static void LogSystemInfo();
  static void LogScreenInfo();
  static void SetCurrentFrame();  // Call it first in every frame: log lines begin with the frame's number.

  static void StartLoadScene(std::string_view sceneName);
  static void SceneLoadingComplete(std::string_view sceneName);
  static void OnCleanupScene(bool on);
  static void OnSteamInitialided();
  static void OnSteamAuthorized(bool authorized);
  static void SetCurrentFrameMetadata();

  // Waits for the disk: don't call it in every frame. A failure is only logged.
  static void SetMetadata(std::string_view key, std::string_view value);
  static void SetMetadata(std::string_view key, std::same_as<bool> auto value) {
    SetMetadata(key, value ? "True" : "False");
  }
  static std::string metadataFile();  // a JSON object with the latest value of each key of this run
};

}  // namespace rpg
