#pragma once

#include <optional>
#include <span>
#include <string>

namespace rpg {

struct CommandLine {
  bool help = false;
  bool headless = false;
  bool traceEvents = false, tracePresses = false;
  std::string traceTrees;
  std::optional<int> frames;
  std::optional<int> seed;
  bool relay = false;
  std::optional<int> relayPort;
  std::string server;
  std::string picture;
  std::string platform = "desktop";
  std::string data;  // the data folder

  // These start a game without the menus
  std::string start, location;
  std::optional<int> slot;

  static const char* const kUsage;
  // Parses the arguments after the program's name. If one is wrong, logs it and returns nullopt.
  static std::optional<CommandLine> Parse(std::span<const char* const> words);

  bool usesTemporaryData() const { return headless || seed; }  // the run doesn't touch the player's own saves
  void StartGame() const;  // call it in the main menu; does nothing without --start, --location and --slot
};

}  // namespace rpg
