#include "characters/hero/equipment_objects.h"

#include "runtime/audio/audio_clip.h"
#include "runtime/render/trail_renderer.h"

RT_DESCRIBE(rpg::gameobject::HatObject) {
  type.editor("_HideGlasses", &HatObject::_HideGlasses)
      .editor("_HideMaks", &HatObject::_HideMaks)
      .editor("_HideHair", &HatObject::_HideHair);
}

RT_DESCRIBE(rpg::gameobject::WeaponObject) {
  type.editor("_AttackSound", &WeaponObject::_AttackSound)
      .editor("_Effect", &WeaponObject::_Effect)
      .editor("_Trail", &WeaponObject::_Trail);
}

RT_DESCRIBE(rpg::gameobject::ShieldObject) {}

namespace rpg::gameobject {

void WeaponObject::SetOnAttack(bool onAttack) {
  if (_Trail) _Trail->SetEnabled(onAttack);
}

}  // namespace rpg::gameobject
