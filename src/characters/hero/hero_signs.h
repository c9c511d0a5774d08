#pragma once

#include "runtime/scene/scene_object.h"

namespace rt {
class Image;
class Sprite;
}  // namespace rt

// The roots of what floats over a hero.
namespace rpg::ui {

// A bubble with one picture: an emoji, an item that is wanted, the window that the player is in.
class HeroSocialSign : public rt::Component {
  RT_CLASS(HeroSocialSign, rt::Component)
 public:
  rt::Ref<rt::Image> _Icon;

  void SetIcon(rt::Sprite* icon);
};

}  // namespace rpg::ui

namespace rpg::gameobject {

// A mark for each kind of power-up.
class HeroBuffs : public rt::Component {
  RT_CLASS(HeroBuffs, rt::Component)
 public:
  rt::Ref<rt::SceneObject> _Defence, _Attack, _Speed, _Healing;

  void SetDefence(bool visible) { _Defence->SetActive(visible); }
  void SetAttack(bool visible) { _Attack->SetActive(visible); }
  void SetSpeed(bool visible) { _Speed->SetActive(visible); }
  void SetHealing(bool visible) { _Healing->SetActive(visible); }

  void OnCreate() override;
};

}  // namespace rpg::gameobject
