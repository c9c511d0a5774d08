#pragma once

#include "game/location/location.h"

// What the game puts right when it loads a location.
namespace rpg::location {

// --- On the saved state, before Location::Init: `initial` is still the location's record.

// What was carried off and left lying goes back to its place, unless it rests on a platform. What was pushed does so
// only when heroes enter: who goes on from a save may stand there.
void ResetTransportableObjects(const Location& initial, LocationState& state, bool entered);
// Once the stone boss is beaten, the sphere that opens its gate must be within reach.
void FixGFStoneBossSphere(const Location& initial, LocationState& state);
// Whoever hasn't been beaten is back where the location has it. A boss is alone there, and whole unless his wounds
// stay; for a new try, what heals once in his place does so again.
void EndFights(const Location& initial, LocationState& state, bool newTry, bool woundsStay);
// A zone keeps what lies in it. Who walks comes in anew, and what has gone doesn't.
void EmptyZones(const Location& initial, LocationState& state);
// That share of the felled trees and broken rocks grows back, rounded up.
void RestoreDestroyedItems(const Location& initial, LocationState& state, float proportion);
// A drop whose id is one of these gets another: an online player may have dropped it under the id of a friend's hero,
// who would find no place here.
void FreeIDs(LocationState& state, std::span<const std::string> ids);
// Those that a skill has called leave when their hero does. A load keeps them, if it is known whose they are.
void SendCalledPetsAway(LocationState& state, bool entered);

// --- After Init

void RemoveDeadObjects(Location& location);

}  // namespace rpg::location
