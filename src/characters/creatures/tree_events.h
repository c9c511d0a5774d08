#pragma once

#include <string_view>

// Events between a creature's body and its behaviour tree. A tree subscribes with `On`, and may send them itself.
namespace rpg::TreeEvents {

// --- sent by the body; the argument is in brackets
inline constexpr std::string_view setTarget = "setTarget";      // (target)
inline constexpr std::string_view clearTarget = "clearTarget";  // (target)
inline constexpr std::string_view onDamage = "onDamage";        // (attacker)
inline constexpr std::string_view onFreeze = "onFreeze";        // (seconds)
inline constexpr std::string_view onDie = "onDie";              // (whether an explosion has killed the creature)
inline constexpr std::string_view onAnimationEvent = "onAnimationEvent";  // (the event's name), on the master
inline constexpr std::string_view onAnimationDamage = "OnAnimationDamage";
inline constexpr std::string_view onDistanceAttack = "onDistanceAttack";

// --- sent by the tree
inline constexpr std::string_view onTargetSelected = "onTargetSelected";  // (target), for the creature's group
inline constexpr std::string_view onTargetLost = "onTargetLost";          // (target)
inline constexpr std::string_view onDeathDestroy = "onDeathDestroy";      // (a place), or no argument

inline constexpr std::string_view all[] = {
    setTarget,         clearTarget,      onDamage,         onFreeze,     onDie,         onAnimationEvent,
    onAnimationDamage, onDistanceAttack, onTargetSelected, onTargetLost, onDeathDestroy};

}  // namespace rpg::TreeEvents
