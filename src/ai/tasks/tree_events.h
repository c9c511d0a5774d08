#pragma once

#include <string_view>

// What a creature's body and its tree tell each other. A tree hears them by `On`, and may send them itself.
namespace rpg::TreeEvents {

// --- from the body, with what is in brackets
inline constexpr std::string_view setTarget = "setTarget";                // (target)
inline constexpr std::string_view clearTarget = "clearTarget";            // (target)
inline constexpr std::string_view onDamage = "onDamage";                  // (attacker)
inline constexpr std::string_view onFreeze = "onFreeze";                  // (seconds)
inline constexpr std::string_view onDie = "onDie";                        // (whether it was blown up)
inline constexpr std::string_view onAnimationEvent = "onAnimationEvent";  // (the clip's word), on the master
inline constexpr std::string_view onAnimationDamage = "OnAnimationDamage";
inline constexpr std::string_view onDistanceAttack = "onDistanceAttack";

// --- from the tree
inline constexpr std::string_view onTargetSelected = "onTargetSelected";  // (target), for its group
inline constexpr std::string_view onTargetLost = "onTargetLost";          // (target)
inline constexpr std::string_view onDeathDestroy = "onDeathDestroy";      // (where), or nothing

inline constexpr std::string_view all[] = {
    setTarget,         clearTarget,      onDamage,         onFreeze,     onDie,         onAnimationEvent,
    onAnimationDamage, onDistanceAttack, onTargetSelected, onTargetLost, onDeathDestroy};

}  // namespace rpg::TreeEvents
