#pragma once

#include "runtime/core/math.h"

namespace vald::ui {
struct Touch;
}

namespace rpg {

class Gameplay;
class IInputAction;
namespace gameobject {
class GameItemObject;
class Hero;
}  // namespace gameobject

// The part of Gameplay that lets clicks and touches control a hero. He uses or attacks what was clicked. If that was
// only the ground, he runs there, and follows the mouse or finger while it is held.
class HeroPointer {
 public:
  explicit HeroPointer(Gameplay& gameplay) : m_gameplay(gameplay) {}

  void Process(const vald::ui::Touch& t);
  void FollowHeldTouch();  // call it every frame
  // The red cross of a treasure under the mouse, if "dig" was pressed with the mouse; else null.
  gameobject::GameItemObject* FindClickedTreasure(const IInputAction& dig) const;

 private:
  // Both return false if nothing was there.
  bool TouchSomething(gameobject::Hero& hero, rt::Vec2 pixel);
  bool TouchGround(gameobject::Hero& hero, rt::Vec2 pixel, const rt::Ray& ray);
  bool IsTap(rt::Vec2 pixel) const;

  Gameplay& m_gameplay;
  int m_touchID = -1;  // the touch that moves the hero; -1: none
  struct Tap {
    rt::Vec2 pixel;
    rt::Vec3 point;  // the ground point under the tap, if it hit the ground
    double time = -1;
    bool steers = true;  // a held button steers the hero: the tap hit neither a thing nor a foe, nor just missed a foe
    bool hasHitFoe = false;
    bool isDoubleTap = false;
  } m_tap;  // the latest tap or click
};

}  // namespace rpg
