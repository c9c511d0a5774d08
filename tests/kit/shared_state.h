#pragma once

#include <map>
#include <string>
#include <vector>

#include "runtime/core/math.h"

namespace kit {

class Player;

// What all peers must agree on when nothing happens, a line for each thing.
std::vector<std::string> SharedState();

// What the screen says is to be done: the tasks in their order, where they lead, and who has news.
std::vector<std::string> WhatIsToDo();

// Everything that a save must keep: one line for each thing, with its position.
std::map<std::string, rt::Vec3> StoredState(const std::vector<Player*>& party);

// From now on the test fails when the two differ in one thing for four seconds: in the shared state, in what is drawn
// and solid, in their tasks, or in where something rests.
void KeepComparing(Player& master, Player& guest);

}  // namespace kit
