#pragma once

#include "foundation/string_enum.h"
#include "runtime/anim/name_hash.h"
#include "runtime/core/type.h"

namespace rpg::bt {

// The states of a creature's animator: each name is a trigger and a tag (engine/animation/animator_state.h).
namespace EnemyAnimationNames {

inline constexpr std::string_view Idle = "idle";
inline constexpr std::string_view Run = "run";
inline constexpr std::string_view Melee = "melee";
inline constexpr std::string_view Melee2 = "melee2";
inline constexpr std::string_view Die = "die";
inline constexpr std::string_view Dead = "dead";
inline constexpr std::string_view AttackIdle = "attackIdle";
inline constexpr std::string_view Cast = "cast";
inline constexpr std::string_view Cast2 = "cast2";
inline constexpr std::string_view RangedAttack = "rangedAttack";
inline constexpr std::string_view RangedAttack2 = "rangedAttack2";
inline constexpr std::string_view InstantRangedAttack = "instantRangedAttack";
inline constexpr std::string_view Activation = "activation";
inline constexpr std::string_view Spawn = "spawn";

// 0 until Init, and then the same for every peer.
inline rt::NameHash IdleHash, RunHash, MeleeHash, Melee2Hash, DieHash, DeadHash, AttackIdleHash, CastHash, Cast2Hash,
    RangedAttackHash, RangedAttack2Hash, InstantRangedAttackHash, ActivationHash, SpawnHash;

void Init();

}  // namespace EnemyAnimationNames

// Those that a tree can ask for.
enum class EnemyAnimationType {
  None,
  Idle,
  Run,
  Melee,
  Die,
  AttackIdle,
  Cast,
  RangedAttack,
  InstantRangedAttack,
  Melee2,
  Activation,
  Cast2,
  RangedAttack2
};
RT_ENUM(EnemyAnimationType, None, Idle, Run, Melee, Die, AttackIdle, Cast, RangedAttack, InstantRangedAttack, Melee2,
        Activation, Cast2, RangedAttack2)

rt::NameHash StateHash(EnemyAnimationType animation);  // 0 for None

}  // namespace rpg::bt

template <>
inline constexpr vald::StringEnumAttribute<rpg::bt::EnemyAnimationType>
    vald::kEnumTexts<rpg::bt::EnemyAnimationType>[] = {
        {rpg::bt::EnemyAnimationType::Idle, rpg::bt::EnemyAnimationNames::Idle},
        {rpg::bt::EnemyAnimationType::Run, rpg::bt::EnemyAnimationNames::Run},
        {rpg::bt::EnemyAnimationType::Melee, rpg::bt::EnemyAnimationNames::Melee},
        {rpg::bt::EnemyAnimationType::Die, rpg::bt::EnemyAnimationNames::Die},
        {rpg::bt::EnemyAnimationType::AttackIdle, rpg::bt::EnemyAnimationNames::AttackIdle},
        {rpg::bt::EnemyAnimationType::Cast, rpg::bt::EnemyAnimationNames::Cast},
        {rpg::bt::EnemyAnimationType::RangedAttack, rpg::bt::EnemyAnimationNames::RangedAttack},
        {rpg::bt::EnemyAnimationType::InstantRangedAttack, rpg::bt::EnemyAnimationNames::InstantRangedAttack},
        {rpg::bt::EnemyAnimationType::Melee2, rpg::bt::EnemyAnimationNames::Melee2},
        {rpg::bt::EnemyAnimationType::Activation, rpg::bt::EnemyAnimationNames::Activation},
        {rpg::bt::EnemyAnimationType::Cast2, rpg::bt::EnemyAnimationNames::Cast2},
        {rpg::bt::EnemyAnimationType::RangedAttack2, rpg::bt::EnemyAnimationNames::RangedAttack2},
};
