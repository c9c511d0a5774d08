#pragma once

#include "characters/creatures/enemy_animation_names.h"
#include "characters/creatures/enemy_bt.h"
#include "data/game_item_manager.h"
#include "engine/animation/animator_state.h"
#include "game/events/fights.h"
#include "game/events/tq_event_names.h"
#include "game/game.h"
#include "game/location/location.h"
#include "game/location/targets.h"
#include "kit/play_test.h"
#include "runtime/anim/animator.h"
#include "runtime/scene/world.h"
#include "shell/settings.h"
#include "world/effects/timed_targets.h"

namespace creatures_test {

using namespace rpg;
using game::TQEventType;
using gameobject::Enemy_BT;
using kit::Player;
using rt::Vec3;

struct Nurse : rt::Component {
  RT_CLASS(Nurse, rt::Component)
 public:
  void OnUpdate() override { patient->hero().SetHealth(float(patient->hero().maxHealth())); }
  Player* patient = nullptr;
};

// A yard with one creature, "foe", four metres from the hero. Tests add more by their own rows.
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

  // The same with the foe twelve metres away, and more for its entry.
  std::string Field(std::string_view itemID, std::string_view more = {}, std::string_view objects = {}) {
    return Place(fmt::format(R"("rows": ["################",
                                         "#,,,,,,,,,,,,,,#",
                                         "#,,,,,,,,,,,,,,#",
                                         "#,,,,@,,,,,F,,,#",
                                         "#,,,,,,,,,,,,,,#",
                                         "#,,,,,,,,,,,,,,#",
                                         "################"],
        "legend": {{"F": {{"id": "foe", "item": "{}", "rotation": [0, 270, 0]{}}}}}, "objects": [{}])",
                             itemID, more, objects));
  }

  // With the best weapon, which it uses only when told to, and healed in every frame.
  static Player& Champion(Player& player) {
    player.Do([&] {
      App::settings().game.SetAutoAttack(false);
      App::game()->PutToBackpack(player.heroID(), gameitem::GameItemManager::CreateGameItem("weapon_thornblade"), 1);
      gameobject::GameItemObject::GetByLOID(player.heroID())->object().Add<Nurse>().patient = &player;
    });
    return player;
  }
  static void SetOn(const Player& player) {
    Host()->SetTarget(gameobject::GameItemObject::GetByLOID(player.heroID())->sceneTarget());
  }

  static Enemy_BT* Host(std::string_view loid = "foe") { return gameobject::GameItemObject::GetByLOID<Enemy_BT>(loid); }
  static int Count(std::string_view itemID) {
    return int(std::ranges::count_if(App::game()->location()->GetAllLocationObjects(),
                                     [&](auto* object) { return object->gameItem()->itemID() == itemID; }));
  }
  static float Health(std::string_view loid = "foe") {
    return App::game()->location()->GetBehavior<location::ITarget>(loid)->health();
  }
  static bool Plays(std::string_view state) {
    return AnimatorState::GetStateHash(Host()->animator()) == rt::HashName(state);
  }
  template <class T>
  static T* Any() {
    auto all = rt::World::current().All<T>();
    return all.empty() ? nullptr : all.front();
  }
  static int HitsTaken(const Player& player) {
    return player.machine().Heard(TQEventType::S2S_Damaged, player.heroID());
  }
  static void Wound(std::string_view loid, float damage, std::string_view attacker = {}, rt::Vec3 push = {}) {
    gameobject::SendHit(attacker, loid, damage, game::DamageType::Hit, push);
  }
};

}  // namespace creatures_test
