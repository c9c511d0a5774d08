#pragma once

#include <optional>

namespace rpg {

// Runs a relay, and nothing of the game, until a signal asks the program to end. False when it can't start.
bool RunStandaloneRelay(std::optional<int> port);  // without a port, uses the one in the settings

}  // namespace rpg
