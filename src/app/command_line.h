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
  std::string data;  // a folder

  // A game without the menus
  std::string start, location;
  std::optional<int> slot;

  static const char* const kUsage;
  // The words after the program's name. None, with a line in the log, when one of them is wrong.
  static std::optional<CommandLine> Parse(std::span<const char* const> words);

  bool isTrial() const { return headless || seed; }  // and so keeps away from the player's own saves
  void StartGame() const;                            // from the main menu; nothing when none was asked for
};

}  // namespace rpg
