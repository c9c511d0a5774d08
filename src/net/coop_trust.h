#pragma once

#include "game/events/event.h"

// Anti-cheat: how far other peers are trusted. A joiner must be trusted about its own hero, since no other peer knows
// better: where it is, what it owns and drops, and how hard it hits whatever heroes may hit.
namespace rpg {

// Whether the sender of a game event may send it, and in the name of that hero: the third column of
// game/events/tq_event_table.h. Handlers needn't check again.
using ActorOfHero = std::function<std::optional<int>(std::string_view heroID)>;
bool MaySend(const game::IEvent& e, int masterID, const ActorOfHero& actorOfHero);

}  // namespace rpg
