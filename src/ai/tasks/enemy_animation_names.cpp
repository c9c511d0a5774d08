#include "ai/tasks/enemy_animation_names.h"

namespace rpg::bt {

void EnemyAnimationNames::Init() {
  IdleHash = rt::HashName(Idle);
  RunHash = rt::HashName(Run);
  MeleeHash = rt::HashName(Melee);
  Melee2Hash = rt::HashName(Melee2);
  DieHash = rt::HashName(Die);
  DeadHash = rt::HashName(Dead);
  AttackIdleHash = rt::HashName(AttackIdle);
  CastHash = rt::HashName(Cast);
  Cast2Hash = rt::HashName(Cast2);
  RangedAttackHash = rt::HashName(RangedAttack);
  RangedAttack2Hash = rt::HashName(RangedAttack2);
  InstantRangedAttackHash = rt::HashName(InstantRangedAttack);
  ActivationHash = rt::HashName(Activation);
  SpawnHash = rt::HashName(Spawn);
}

rt::NameHash StateHash(EnemyAnimationType animation) {
  return rt::HashName(vald::StringEnum::GetStringValue(animation));
}

}  // namespace rpg::bt
