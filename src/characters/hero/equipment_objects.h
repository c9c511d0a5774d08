#pragma once

#include "stage/game_item_object.h"

namespace rt {
class AudioClip;
class TrailRenderer;
}  // namespace rt

// Components on the root objects of a hero's equipment.
namespace rpg::gameobject {

class HatObject : public GameItemObject {
  RT_CLASS(HatObject, GameItemObject)
 public:
  bool _HideGlasses = false, _HideMaks = false, _HideHair = true;

  gameitem::Hat* hat() const { return gameItem() ? gameItem()->asHat() : nullptr; }
  bool hideGlasses() const { return _HideGlasses; }
  bool hideMaks() const { return _HideMaks; }
  bool hideHair() const { return _HideHair; }
};

class WeaponObject : public GameItemObject {
  RT_CLASS(WeaponObject, GameItemObject)
 public:
  enum class Effect { Default, Long };  // which of the two effects of a Hero::WeaponEffect fits this weapon
  RT_NESTED_ENUM(Effect, Default, Long)

  rt::Ref<rt::AudioClip> _AttackSound;
  Effect _Effect = Effect::Default;
  rt::Ref<rt::TrailRenderer> _Trail;

  gameitem::Weapon* weapon() const { return gameItem() ? gameItem()->asWeapon() : nullptr; }
  rt::AudioClip* attackSound() const { return _AttackSound.get(); }
  Effect effect() const { return _Effect; }

  void SetOnAttack(bool onAttack);  // shows the trail

 protected:
  void Init() override { SetOnAttack(false); }
};

class ShieldObject : public GameItemObject {
  RT_CLASS(ShieldObject, GameItemObject)
};

}  // namespace rpg::gameobject
