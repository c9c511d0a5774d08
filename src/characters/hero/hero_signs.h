#pragma once

#include "runtime/scene/scene_object.h"

namespace rt {
class Image;
class Sprite;
}  // namespace rt

// Components on the root objects of the signs that float over a hero.
namespace rpg::ui {

// A bubble with one icon: an emoji, an item that the player asks for, or the window that the player has open.
class HeroSocialSign : public rt::Component {
  RT_CLASS(HeroSocialSign, rt::Component)
 public:
  rt::Ref<rt::Image> _Icon;

  void SetIcon(rt::Sprite* icon);
};

}  // namespace rpg::ui

namespace rpg::gameobject {

// An icon for each kind of power-up that is active.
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
