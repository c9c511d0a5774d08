#pragma once

#include <string_view>

namespace rpg {
class Aliases;
class GameVersion;
class NetServer;
}  // namespace rpg

// The application: starts the services in their order and drives every frame. It has no menus and no running game yet:
// after the start it shows the courtyard.
class App {
 public:
  static void Init();  // once; a second call does nothing
  static void SetLanguage(std::string_view language);

  static void OnBeginFrame();
  static void ProcessMultiplayerEvents();
  static void OnApplicationQuit();

  // After Init
  static const rpg::GameVersion& gameVersion();
  static const rpg::Aliases& aliases();
  static rpg::NetServer& server();
};
