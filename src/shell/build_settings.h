#pragma once

#include <string>
#include <string_view>

namespace rpg {

// content/settings.json: every address that the game knows, and whatever else differs between those who ship it.
class BuildSettings {
 public:
  static std::string Get(std::string_view name);  // empty when the file has no such text
  static int brokenLine();                        // the line of a mistake that keeps the file from being read; 0: none
  static void Set(std::string_view name, std::string value);  // for this run: the command line, a test
};

}  // namespace rpg
