#pragma once

#include "game/events/event.h"

// Anti-cheat: how far other peers are trusted. A joiner must be trusted about its own hero, since no other peer knows
// better: where it is, what it owns and drops, and how hard it hits whatever heroes may hit.
namespace rpg {

namespace game {
class Game;
}
namespace gameitem {
class Hero;
}

// Whether the ids of the hero and of its equipment are free: nothing in the running game has them, nor in a location to
// come.
bool HasIDsOfItsOwn(const gameitem::Hero& hero);

// Whether the sender of a game event may send it, and in the name of that hero: the third column of
// game/events/tq_event_table.h. Handlers needn't check again.
using ActorOfHero = std::function<std::optional<int>(std::string_view heroID)>;
bool MaySend(const game::IEvent& e, const game::Game& game, int masterID, const ActorOfHero& actorOfHero);

}  // namespace rpg
