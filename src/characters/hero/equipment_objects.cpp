#include "characters/hero/equipment_objects.h"

#include "runtime/audio/audio_clip.h"
#include "runtime/render/trail_renderer.h"

RT_DESCRIBE(rpg::gameobject::HatObject) {
  RT_EDITOR(_HideGlasses, _HideMaks, _HideHair);
}

RT_DESCRIBE(rpg::gameobject::WeaponObject) {
  RT_EDITOR(_AttackSound, _Effect, _Trail);
}

RT_DESCRIBE(rpg::gameobject::ShieldObject) {}

namespace rpg::gameobject {

void WeaponObject::SetOnAttack(bool onAttack) {
  if (_Trail) _Trail->SetEnabled(onAttack);
}

}  // namespace rpg::gameobject
