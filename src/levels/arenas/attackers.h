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

// The attackers of a level with waves. A new creature is in the game model some frames before its behaviour tree can
// take orders.
class Attackers {
 public:
  // The nearest living hero, or else the nearest dead one; null until a hero is in the scene.
  static gameobject::GameItemObject* NearestHero(rt::Vec3 to);

  static bool ReviveDeadHeroes();  // revives dead heroes after a fight; false if no hero is alive

  void ExpectCreature(const std::string& loid);           // does nothing for a loid that is expected already
  void ExpectIfCreature(const ev::M2A_GameItemAdded& e);  // also for creatures that something else has spawned
  // Calls `order` for each expected creature whose behaviour tree has started, the latest first. From then on it counts
  // as set up.
  void SetUp(const std::function<void(gameobject::Enemy_BT&)>& order);
  // Orders the expected attackers to hunt the nearest hero from anywhere. False while there is no hero.
  bool SendAtHeroes();

  const std::vector<rt::Ref<gameobject::Enemy_BT>>& living();  // the attackers that are set up and alive
  bool areAllDead() { return living().empty() && m_enemiesToSetup.empty(); }
  void Forget() { m_enemies.clear(); }

 private:
  std::vector<std::string> m_enemiesToSetup;
  std::vector<rt::Ref<gameobject::Enemy_BT>> m_enemies;
};

}  // namespace rpg
