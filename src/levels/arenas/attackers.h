#pragma once

#include "game/events/tq_event_type.h"
#include "runtime/core/object.h"

namespace rpg {

namespace gameobject {
class Enemy_BT;
class GameItemObject;
}  // namespace gameobject

// The creatures that a level of waves sends against somebody. One is in the model some frames before it can be told
// anything.
class Attackers {
 public:
  static gameobject::GameItemObject* FirstHero();  // none until it stands in the scene

  void Expect(const std::string& loid);                         // once
  void ExpectIfCreature(const game::ev::M2A_GameItemAdded& e);  // whoever has sent for it
  // Hands over those of the expected whose trees have started, the last first. From then on they count as set up.
  void SetUp(const std::function<void(gameobject::Enemy_BT&)>& order);
  bool SendAtHero();  // the same, with the order to hunt the first hero from anywhere; false without that hero

  const std::vector<rt::Ref<gameobject::Enemy_BT>>& living();  // of those that are set up
  bool allDead() { return living().empty() && m_enemiesToSetup.empty(); }
  void Forget() { m_enemies.clear(); }

 private:
  std::vector<std::string> m_enemiesToSetup;
  std::vector<rt::Ref<gameobject::Enemy_BT>> m_enemies;
};

}  // namespace rpg
