#pragma once

#include "runtime/core/math.h"
#include "runtime/core/object.h"

namespace rpg::ev {
struct M2A_GameItemAdded;
}

namespace rpg {

namespace gameobject {
class Enemy_BT;
class GameItemObject;
}  // namespace gameobject

// The creatures that a level of waves sends against somebody. One is in the model some frames before it can be told
// anything.
class Attackers {
 public:
  // The nearest who lives, or else anybody's body; none until a hero stands in the scene.
  static gameobject::GameItemObject* NearestHero(rt::Vec3 to);

  static bool WakeTheFallen();  // when the fight is over; false when nobody lives to see it

  void Expect(const std::string& loid);                   // once
  void ExpectIfCreature(const ev::M2A_GameItemAdded& e);  // whoever has sent for it
  // Hands over those of the expected whose trees have started, the last first. From then on they count as set up.
  void SetUp(const std::function<void(gameobject::Enemy_BT&)>& order);
  bool SendAtHeroes();  // the same, with the order to hunt the nearest hero from anywhere; false while there is none

  const std::vector<rt::Ref<gameobject::Enemy_BT>>& living();  // of those that are set up
  bool allDead() { return living().empty() && m_enemiesToSetup.empty(); }
  void Forget() { m_enemies.clear(); }

 private:
  std::vector<std::string> m_enemiesToSetup;
  std::vector<rt::Ref<gameobject::Enemy_BT>> m_enemies;
};

}  // namespace rpg
