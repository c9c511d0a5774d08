#include "characters/creatures/enemy_animation_names.h"

namespace rpg::bt {

void EnemyAnimationNames::Init() {
#define HASH(name, text) name##Hash = rt::HashName(text);
  ENEMY_ANIMATIONS(HASH, HASH)
}

const rt::Type& RtTypeOf(rt::Tag<EnemyAnimationType>) {
#define ENUMERATOR(name, text) {#name, int(EnemyAnimationType::name)},
  static const rt::Type type =
      rt::EnumType<EnemyAnimationType>("EnemyAnimationType", {{"None", 0}, ENEMY_ANIMATIONS(ENUMERATOR, PASS_OVER)});
  return type;
}

rt::NameHash StateHash(EnemyAnimationType animation) {
  return rt::HashName(vald::StringEnum::GetStringValue(animation));
}

}  // namespace rpg::bt
