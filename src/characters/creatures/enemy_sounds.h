#pragma once

#include "runtime/core/type.h"

namespace rpg::gameobject {

// The voice of a creature. To be written: only what trees name is here.
class EnemySounds {
 public:
  // The numbers travel to other peers.
  enum class SoundType {
    None,
    Idle,
    RangeAttack,
    Melee,
    BattleCry,
    Damage,
    Death,
    WinCry,
    Cast,
    Activation,
    Melee2,
    RangeAttack2
  };
  RT_NESTED_ENUM(SoundType, None, Idle, RangeAttack, Melee, BattleCry, Damage, Death, WinCry, Cast, Activation, Melee2,
                 RangeAttack2)
};

}  // namespace rpg::gameobject
