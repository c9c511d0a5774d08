#pragma once

#include "runtime/core/type.h"

// The enumerations that definitions, events and saves share. Their numbers are stored and sent: never change one.

namespace rpg::game {

enum class GameMode { None, Single, Coop, Couch };
RT_ENUM(GameMode, None, Single, Coop, Couch)

enum class GameDifficulty { None, Easy, Normal, Hard };
RT_ENUM(GameDifficulty, None, Easy, Normal, Hard)

// What becomes of a dead hero's recent gains.
enum class LootWhenDie { Keep, Drop, Lose };
RT_ENUM(LootWhenDie, Keep, Drop, Lose)

enum class DamageType { Unknown, Hit, HitNotBlockable, Explosion, Poison, Fall, PoisonOnlyHero, Drown, Fire };
RT_ENUM(DamageType, Unknown, Hit, HitNotBlockable, Explosion, Poison, Fall, PoisonOnlyHero, Drown, Fire)

// Flags: Heroic is three power-ups at once.
enum class PowerUpType { None = 0, Heal = 1, Damage = 2, Armor = 4, Speed = 8, Heroic = Damage | Armor | Speed };
RT_ENUM(PowerUpType, None, Heal, Damage, Armor, Speed, Heroic)

}  // namespace rpg::game

namespace rpg::gameitem {

// The kinds of backpack items; Item has them as its member (Item::ItemType).
struct ItemKinds {
  enum class ItemType { Unknown, Heal, Healing, Defence, Attack, Heroic, Speed, Explosion, Trap };
  RT_NESTED_ENUM(ItemType, Unknown, Heal, Healing, Defence, Attack, Heroic, Speed, Explosion, Trap)
};

// The enumerations of heroes, which Hero inherits (Hero::SkillType). They are declared here so that events can use them
// without hero.h.
struct HeroKinds {
  enum class BackpackType { None, Backpack, CampChest };
  RT_NESTED_ENUM(BackpackType, None, Backpack, CampChest)

  // IWHS: items first, then weapons, hats and shields; WHSI accordingly.
  enum class BackpackSortingType { None, Packing, IWHS, WHSI };
  RT_NESTED_ENUM(BackpackSortingType, None, Packing, IWHS, WHSI)

  enum class PointType { Health, Damage, Armor, Block };
  RT_NESTED_ENUM(PointType, Health, Damage, Armor, Block)

  enum class SkillType {
    None,
    PowerAttack,
    RoundAttack,
    Aura,
    Freeze,
    LightingAttack,
    TornadoAttack,
    FireAttack,
    PoisonAttack,
    Speed,
    Invisible,
    UnleashHounds,
    Ghosts,
    Duplicate,
    PowerUpArmor = 100,
    PowerUpDamage,
    PowerUpHeal,
  };
  RT_NESTED_ENUM(SkillType, None, PowerAttack, RoundAttack, Aura, Freeze, LightingAttack, TornadoAttack, FireAttack,
                 PoisonAttack, Speed, Invisible, UnleashHounds, Ghosts, Duplicate, PowerUpArmor, PowerUpDamage,
                 PowerUpHeal)
};

}  // namespace rpg::gameitem
