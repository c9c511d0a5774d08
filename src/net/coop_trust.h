#pragma once

#include "game/events/event.h"

// How far a joiner is believed. About its hero it has to be: where that stands, what it owns and drops, and how hard it
// strikes whatever heroes may strike. No other peer knows better.
namespace rpg {

class Coop;

namespace gameitem {
class Hero;
}

// The ids of the hero and of what it wears name nothing in the running game, nor in a location to come.
bool HasIDsOfItsOwn(const gameitem::Hero& hero);

// For the game events of a joiner that could reach further. The handlers of the others ask for themselves.
bool KeepsToItsOwn(const Coop& coop, const game::IEvent& e);

}  // namespace rpg
