#pragma once

#include "foundation/string_enum.h"
#include "runtime/anim/name_hash.h"
#include "runtime/core/type.h"

// The states of a creature's animator. Each text is both a trigger and a tag (engine/animation/animator_state.h). Trees
// can use the states FOR_TREES, and know them by number, from 1 on; only the code uses those FOR_CODE.
// clang-format off
#define ENEMY_ANIMATIONS(FOR_TREES, FOR_CODE)             \
  FOR_TREES(Idle, "idle")                                 \
  FOR_TREES(Run, "run")                                   \
  FOR_TREES(Melee, "melee")                               \
  FOR_TREES(Die, "die")                                   \
  FOR_TREES(AttackIdle, "attackIdle")                     \
  FOR_TREES(Cast, "cast")                                 \
  FOR_TREES(RangedAttack, "rangedAttack")                 \
  FOR_TREES(InstantRangedAttack, "instantRangedAttack")   \
  FOR_TREES(Melee2, "melee2")                             \
  FOR_TREES(Activation, "activation")                     \
  FOR_TREES(Cast2, "cast2")                               \
  FOR_TREES(RangedAttack2, "rangedAttack2")               \
  FOR_CODE(Dead, "dead")                                  \
  FOR_CODE(Spawn, "spawn")
#define PASS_OVER(name, text)
// clang-format on

namespace rpg::bt {

// Each state's name and its hash: Melee is "melee", MeleeHash its hash. Hashes are 0 until Init. They are
// globals, the same for all peers in this process.
namespace EnemyAnimationNames {
#define NAME_AND_HASH(name, text)                \
  inline constexpr std::string_view name = text; \
  inline rt::NameHash name##Hash;
ENEMY_ANIMATIONS(NAME_AND_HASH, NAME_AND_HASH)
#undef NAME_AND_HASH

void Init();
}  // namespace EnemyAnimationNames

#define ENUMERATOR(name, text) name,
enum class EnemyAnimationType { None, ENEMY_ANIMATIONS(ENUMERATOR, PASS_OVER) };
#undef ENUMERATOR
const rt::Type& RtTypeOf(rt::Tag<EnemyAnimationType>);

rt::NameHash StateHash(EnemyAnimationType animation);  // 0 for None

}  // namespace rpg::bt

#define ENUM_TEXT(name, text) {rpg::bt::EnemyAnimationType::name, text},
template <>
inline constexpr vald::StringEnumAttribute<rpg::bt::EnemyAnimationType>
    vald::kEnumTexts<rpg::bt::EnemyAnimationType>[] = {ENEMY_ANIMATIONS(ENUM_TEXT, PASS_OVER)};
#undef ENUM_TEXT
