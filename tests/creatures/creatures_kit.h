#pragma once

#include "characters/creatures/enemy_bt.h"
#include "game/events/tq_events.h"
#include "game/game.h"
#include "game/location/location.h"
#include "game/location/targets.h"
#include "kit/play_test.h"
#include "world/effects/timed_targets.h"

namespace creatures_test {

using namespace rpg;
using game::TQEventType;
using gameobject::Enemy_BT;
using kit::Player;

// A yard with one creature, "foe", five metres from the hero. Tests add more by their own rows.
class CreatureTest : public kit::PlayTest {
 protected:
  std::string Yard(std::string_view itemID, std::string_view rows = R"(
      "###########",
      "#,,,,,,,,,#",
      "#,,,,,,,,,#",
      "#,,@,F,,,,#",
      "#,,,,,,,,,#",
      "#,,,,,,,,,#",
      "###########")",
                   std::string_view moreLegend = {}) {
    return Place(
        fmt::format(R"("rows": [{}], "legend": {{"F": {{"id": "foe", "item": "{}", "rotation": [0, 270, 0]}}{}}})",
                    rows, itemID, moreLegend));
  }

  static Enemy_BT* Host(std::string_view loid = "foe") { return gameobject::GameItemObject::GetByLOID<Enemy_BT>(loid); }
  static int Count(std::string_view itemID) {
    return int(std::ranges::count_if(App::game()->location()->GetAllLocationObjects(),
                                     [&](auto* object) { return object->gameItem()->itemID() == itemID; }));
  }
  static int Blows(const Player& player) { return player.machine().Heard(TQEventType::S2S_Damaged, player.heroID()); }
  static void Wound(std::string_view loid, float damage, std::string_view attacker = {}, rt::Vec3 push = {}) {
    gameobject::SendHit(attacker, loid, damage, game::DamageType::Hit, push);
  }
};

}  // namespace creatures_test
