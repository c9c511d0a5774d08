#pragma once

#include "characters/hero/parts/hero_part.h"

namespace rpg::gameobject {

// The input buffer. Keeps the last command that was given while the hero was busy with an attack, a skill or a potion,
// or had yet to get up, and runs it in the first frame in which the hero is free. A newer command replaces it, except
// for a potion: a player who drinks and then runs wants both, in that order.
class HeroInputBuffer : public HeroPart {
 public:
  using HeroPart::HeroPart;

  bool busy() const;
  bool waiting() const { return m_command || m_drink; }

  void Keep(std::function<void()> command) { m_command = std::move(command), m_commandIsRun = false; }
  void KeepPotion(std::function<void()> drink) { m_drink = std::move(drink); }
  void Forget() { m_command = nullptr; }
  void RunBufferedCommand();

  // Call it at every change of the stick or the keys, and in every frame in which they are held.
  void OnStick(rt::Vec2 direction);
  bool isSteering() const { return m_stick != rt::Vec2{}; }
  rt::Vec3 way() const { return {m_stick.x, 0, m_stick.y}; }
  double turnedTime() const { return m_turnedTime; }  // when the stick last changed its direction

 private:
  void KeepRun(std::function<void()> run) { m_command = std::move(run), m_commandIsRun = true; }

  std::function<void()> m_command, m_drink;
  bool m_commandIsRun = false;
  rt::Vec2 m_stick;  // zero while nothing is held
  double m_stickSince = 0;
  rt::Vec3 m_heading;  // the stick's direction at m_turnedTime
  double m_turnedTime = 0;
  bool m_tapped = false;  // the stick was first moved while the hero was busy
};

}  // namespace rpg::gameobject
