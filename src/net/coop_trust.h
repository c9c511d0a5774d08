#pragma once

#include "game/events/event.h"

// How far the other peers are believed. A joiner has to be about its hero: where that stands, what it owns and drops,
// and how hard it strikes whatever heroes may strike. No other peer knows better.
namespace rpg {

namespace game {
class Game;
}
namespace gameitem {
class Hero;
}

// The ids of the hero and of what it wears name nothing in the running game, nor in a location to come.
bool HasIDsOfItsOwn(const gameitem::Hero& hero);

// Whether the sender of a game event may say that, and in that name: the third column of game/events/tq_event_table.h.
// Handlers need not ask again.
using ActorOfHero = std::function<std::optional<int>(std::string_view heroID)>;
bool MaySend(const game::IEvent& e, const game::Game& game, int masterID, const ActorOfHero& actorOfHero);

}  // namespace rpg
