#pragma once

#include <functional>

#include "runtime/core/object.h"

namespace rpg::gameobject {

// For what late joiners miss: they load what the location stores, but not what was only announced by events, such as a
// stove's fire or a tower's target. On the master of an online game, calls `repeat` whenever a guest is ready, for as
// long as the owner lives. The events reach all peers again, so they must change nothing for those who already know.
void RepeatForLateGuests(rt::Object* owner, std::function<void()> repeat);

}  // namespace rpg::gameobject
