#pragma once

#include "quests/script/script.h"

namespace rpg::questsystem {

// Lines that can be translated, but wouldn't do what they seem to say. For a script without other mistakes.
std::vector<ScriptMistake> FindTraps(const Script& script);

}  // namespace rpg::questsystem
