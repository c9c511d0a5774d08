#pragma once

#include <optional>

namespace rpg {

// Runs a relay, and nothing of the game, until a signal asks the program to end. False when it can't start.
bool RunLoneRelay(std::optional<int> port);  // none: that of the settings

}  // namespace rpg
