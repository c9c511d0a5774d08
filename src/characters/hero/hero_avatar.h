#pragma once

#include "game/hero/hero.h"
#include "runtime/scene/scene_object.h"

namespace rpg::gameobject {

class Hero;

// A hero's model that is only looked at: in the portraits of menus, and in the ending. The model is a direct child, so
// that an animator on this object can play "Animations/hero" on it.
class HeroAvatar : public rt::Component {
  RT_CLASS(HeroAvatar, rt::Component)
 public:
  using Customisation = gameitem::Hero::Customisation;

  int _HeroIndex = 0;  // among the heroes of the running game
  bool _SetupOnAwake = false;

  // Each of these functions dresses the model anew and shows it. If the hero doesn't exist, the model is hidden. Hat,
  // weapon and shield may be null or empty.
  void Setup();
  void Setup(const gameitem::Hero* h);
  void Setup(gameitem::Hat* hat, gameitem::Weapon* weapon, gameitem::Shield* shield, Customisation customisation,
             int backpackUpgradeIndex);
  void Setup(std::string_view hat, std::string_view weapon, std::string_view shield, Customisation customisation,
             int backpackUpgradeIndex);

  void CreateHero();  // the model without equipment; later calls do nothing

  void OnCreate() override;

 private:
  rt::Ref<Hero> m_hero;  // never set up: only knows the attachment points of the model
  std::vector<rt::Ref<rt::SceneObject>> m_items;
};

}  // namespace rpg::gameobject
