#pragma once

#include "characters/hero/parts/hero_part.h"

namespace rpg::gameobject {

// What was asked of a hero that was busy with a blow, a skill or a potion, or had yet to get up. The last wish counts:
// it is granted in the frame in which the hero is free again, and a newer command takes its place. Only a potion
// doesn't give way: who drinks and runs means both, in that order.
class HeroWish : public HeroPart {
 public:
  using HeroPart::HeroPart;

  bool busy() const;
  bool waiting() const { return m_command || m_drink; }

  void Keep(std::function<void()> command) { m_command = std::move(command); }
  void KeepPotion(std::function<void()> drink) { m_drink = std::move(drink); }
  void Forget() { m_command = nullptr; }
  void Grant();

  // The stick or the keys, at every change and in every frame in which they are held.
  void OnStick(rt::Vec2 direction);
  bool steers() const { return m_stick != rt::Vec2{}; }
  rt::Vec3 way() const { return {m_stick.x, 0, m_stick.y}; }
  double turnedTime() const { return m_turnedTime; }  // when it was last turned to another way

 private:
  std::function<void()> m_command, m_drink;
  rt::Vec2 m_stick;  // at rest: zero
  double m_stickSince = 0;
  rt::Vec3 m_heading;  // as he was last turned
  double m_turnedTime = 0;
  bool m_tapped = false;  // the stick has left its rest while the hero was busy
};

}  // namespace rpg::gameobject
