#pragma once

#include <functional>

#include "runtime/core/object.h"

namespace rpg::gameobject {

// A guest loads what the location stores, and has missed what was only announced before: a stove's fire, a tower's
// target. On the master of an online game, `repeat` runs whenever a guest is ready, for as long as the owner lives.
// The others hear it too, so it must change nothing for them.
void RepeatForLateGuests(rt::Object* owner, std::function<void()> repeat);

}  // namespace rpg::gameobject
