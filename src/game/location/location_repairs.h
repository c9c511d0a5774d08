#pragma once

#include "game/location/location.h"

// Repairs and resets when the game loads a location.
namespace rpg::location {

// --- Changes of the saved state, before Location::Init: `initial` is still the location's record.

// Puts things that were carried away back to their first place, unless they lie on a platform. Blocks that were pushed
// go back only when heroes enter the location: when a save is loaded, a hero may stand there.
void ResetTransportableObjects(const Location& initial, LocationState& state, bool isNewVisit);
// Once the stone boss is beaten, the sphere that opens its gate must be within reach.
void FixGFStoneBossSphere(const Location& initial, LocationState& state);
// Puts every enemy that wasn't beaten back to its first place, with full health. A boss loses the creatures and things
// that he has spawned, and with `bossKeepsDamage` keeps his wounds. With `isNewAttempt`, the location's healing objects
// can be used again while a boss is unbeaten.
void ResetUnbeatenEnemies(const Location& initial, LocationState& state, bool isNewAttempt, bool bossKeepsDamage);
// Empties the trigger zones, except of things that lie there. Creatures and heroes trigger them anew.
void RemoveVisitorsFromTriggers(const Location& initial, LocationState& state);
// Lets the share `proportion` of the felled trees and broken rocks grow back, rounded up.
void RestoreDestroyedItems(const Location& initial, LocationState& state, float proportion);
// Removes pets that skills have summoned, when heroes enter the location. When a save is loaded, pets with a known
// owner stay.
void RemoveSummonedPets(LocationState& state, bool isNewVisit);

// --- After Init

void RemoveDeadObjects(Location& location);

}  // namespace rpg::location
