#pragma once

#include "game/hero/hero.h"
#include "runtime/scene/scene_object.h"

namespace rpg::gameobject {

class Hero;

// A hero's figure that is only looked at: in a menu's picture, in the ending. The model hangs directly below it, so an
// animator beside it with "Animations/hero" moves it.
class HeroAvatar : public rt::Component {
  RT_CLASS(HeroAvatar, rt::Component)
 public:
  using Customisation = gameitem::Hero::Customisation;

  int _HeroIndex = 0;  // among the heroes of the running game
  bool _SetupOnAwake = false;

  // Each dresses it anew and shows it. Without such a hero it is hidden; hat, weapon and shield may be none.
  void Setup();
  void Setup(const gameitem::Hero* h);
  void Setup(gameitem::Hat* hat, gameitem::Weapon* weapon, gameitem::Shield* shield, Customisation customisation,
             int backpackUpgradeIndex);
  void Setup(std::string_view hat, std::string_view weapon, std::string_view shield, Customisation customisation,
             int backpackUpgradeIndex);

  void CreateHero();  // the bare figure, once

  void OnCreate() override;

 private:
  rt::Ref<Hero> m_hero;  // never bound: it only knows the points of the figure
  std::vector<rt::Ref<rt::SceneObject>> m_items;
};

}  // namespace rpg::gameobject
