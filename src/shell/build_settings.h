#pragma once

#include <string>
#include <string_view>

namespace rpg {

// content/settings.json: all addresses that the game uses, and other settings that may differ between its publishers.
class BuildSettings {
 public:
  static std::string Get(std::string_view name);  // empty when the file has no such text
  static int brokenLine();                        // the line of a mistake that keeps the file from being read; 0: none
  // only for this run: used by the command line and by tests
  static void Set(std::string_view name, std::string value);
};

}  // namespace rpg
