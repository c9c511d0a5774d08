#pragma once

#include "quests/script/script.h"

namespace rpg::questsystem {

// Finds lines that are valid, but wouldn't do what they seem to say. Call it only for a script without other mistakes.
std::vector<ScriptMistake> LintScript(const Script& script);

}  // namespace rpg::questsystem
