#pragma once

#include "kit/kit.h"

namespace services_test {

using Lines = std::vector<std::string>;

// A couch game with the shipped tables becomes App::game(): "ann" (first) and "bob" are played here, "cat" elsewhere.
// On "level_yard" stand "wolf", "bones", "barrel", "torch" and "chest". The model hears no events.
void StartGame();

}  // namespace services_test
