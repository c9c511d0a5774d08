#include "creatures_kit.h"
#include "game/events/fights.h"
#include "game/events/tq_event_names.h"
#include "runtime/render/particle_system.h"
#include "shell/on_ui_type.h"
#include "world/effects/damage_triggers.h"

namespace creatures_test {
namespace {

class CreaturesOnline : public CreatureTest {
 protected:
  // By loid, of all that have a scene object.
  static std::map<std::string, float> Healths(const Player& player) {
    return player.Do([] {
      std::map<std::string, float> healths;
      for (Enemy_BT* host : rt::World::current().All<Enemy_BT>()) healths[host->loid()] = host->record()->health();
      EXPECT_EQ(std::ssize(healths),
                std::ranges::count(App::game()->location()->GetAllLocationObjects(), location::BehaviorType::Enemy,
                                   [](auto* object) { return object->behaviorType(); }));
      return healths;
    });
  }
};

TEST_F(CreaturesOnline, FightEndsAlikeOnBothPeers) {
  std::vector<Player*> players =
      PlayOnline(Yard("enemy_nest", R"(
      "############",
      "#,,,,,,b,e,#",
      "#,@,,,,,F,w#",
      "#,,,,,p,,,s#",
      "############")",
                      R"(, "w": {"item": "enemy_wolf"}, "s": {"item": "enemy_spitter"}, "b": {"item": "enemy_blot"},
                            "e": {"item": "enemy_egg"}, "p": {"item": "enemy_puffball"})"),
                 2);
  line(1).delay = 0.05;
  for (Player* player : players) Champion(*player);
  players[1]->fightsOnTheWay = false;
  players[1]->WalkTo({17, 0, 7}, 2);
  Until(
      "the egg to hatch", [] { return Count("enemy_egg") == 0; }, 8);
  Wound(players[0]->Nearest("enemy_blot"), 1000);
  Wait(1);
  players[1]->Do([] { EXPECT_EQ(Count("enemy_blot_small"), 2); });

  players[0]->Follow(*players[1]);
  players[1]->Fight(30);
  Wait(0.5f);
  players[1]->Fight(30);
  Wait(5);
  for (Player* player : players) EXPECT_TRUE(Healths(*player).empty());
  EXPECT_GT(machine(1).Heard(TQEventType::S2S_Dead), 8);
}

// Each peer has its own half second in which a creature is new to it.
TEST_F(CreaturesOnline, HitOnNewCreatureDamagesItOnAllPeersOrNone) {
  Player& master = *PlayOnline(Field("enemy_toll_keeper"), 1)[0];
  Player& guest = Join();
  line(1).delay = 0.1;
  Until("the guest to join", [&] { return Wound("foe", 0.25f), guest.isPlaying(); });
  Wait(1);
  EXPECT_LT(Health(), Host()->stats().fullHealth);
  EXPECT_EQ(Healths(guest), Healths(master));

  App::game()->AddToLocation(gameitem::GameItemManager::CreateGameItem("enemy_nest"), game::Position(Vec3{28, 0, 4}),
                             game::Rotation(rt::Quat()));
  for (int frame = 0; frame < 30; ++frame, Frames())
    guest.Do([&] {
      if (std::string nest = guest.Nearest("enemy_nest"); !nest.empty()) Wound(nest, 1, guest.heroID());
    });
  Wait(1);
  EXPECT_LT(Health(master.Nearest("enemy_nest")), Host(master.Nearest("enemy_nest"))->stats().fullHealth);
  EXPECT_EQ(Healths(guest), Healths(master));
}

// Each peer freezes it at another moment of its blow.
TEST_F(CreaturesOnline, FreezingAttackerHidesAttackWarningOnAllPeers) {
  std::vector<Player*> players =
      PlayOnline(Yard("enemy_toll_keeper", R"("#######", "#,,,,,#", "#,@F,w#", "#,,,,,#", "#######")",
                      R"(, "w": {"id": "wolf", "item": "enemy_wolf"})"),
                 2);
  line(1).delay = 0.05;
  for (Player* player : players) Champion(*player);
  for (auto [loid, warning] : {std::pair("wolf", "Body/Chest/Head/Glint"), {"foe", "Slam"}}) {
    auto warned = [&] { return Host(loid)->object().Find(warning)->activeSelf(); };
    Until(
        warning, [&] { return players[1]->Do(warned); }, 15);
    players[1]->Do([&] { game::TQEvents::SendA2A_Freeze(players[1]->heroID(), {.target = loid, .duration = 3}); });
    Wait(1);
    for (Player* player : players) {
      EXPECT_TRUE(player->Do([&] { return Host(loid)->frozen(); })) << loid;
      EXPECT_FALSE(player->Do(warned)) << warning << ", " << player->machine().name();
    }
  }
}

// The other heroes can walk through him there.
TEST_F(CreaturesOnline, HeroWaitingAtExitIsStillAttacked) {
  std::vector<Player*> players =
      PlayOnline(Place(R"("rows": ["############", "#,,,,,,,,,,#", "#E,@,,,,,,,#", "#,,,,,,,,,,#", "############"],
               "legend": {"E": {"id": "exit", "item": "inter_exit"}})"),
                 2);
  Player &host = *players[0], &guest = *players[1];
  Champion(guest).Use("exit");
  ASSERT_EQ(guest.Do(&App::onUI), OnUIType::OnExit);
  host.WalkTo({21, 0, 5});
  App::game()->AddToLocation(gameitem::GameItemManager::CreateGameItem("enemy_wolf"),
                             game::Position(guest.position() + Vec3{2, 0, 0}), game::Rotation(rt::Quat()));
  guest.Wait(8);
  EXPECT_GT(HitsTaken(guest), 2);
}

TEST_F(CreaturesOnline, PuddingWithoutItsBossDisappearsWithinSeconds) {
  std::vector<Player*> players = PlayOnline(Field("enemy_pudding"), 2);
  Wait(4);
  for (Player* player : players) EXPECT_TRUE(Healths(*player).empty());
}

TEST_F(CreaturesOnline, LateGuestCannotHurtRegistrarBehindWard) {
  Player& master = *PlayOnline(
      Field("enemy_registrar", "", R"({"id": "press", "item": "enemy_press", "position": [7, 0, 7]})"), 1)[0];
  Champion(master);
  Player& guest = Join();
  Until("the guest to join", [&] { return guest.isPlaying(); });
  Champion(guest);
  Wait(1.2f);
  guest.Do([&] { Wound("foe", 10, guest.heroID()); });

  auto burns = [&] {
    return guest.Do([] {
      return Host("press")
          ->object()
          .GetInChildren<gameobject::AutoDamageRepeatTrigger>()
          ->Get<rt::ParticleSystem>()
          ->isPlaying();
    });
  };
  Until("the flame", burns, 25);
  Until(
      "the flame to go out", [&] { return !burns(); }, 4);
  EXPECT_EQ(Healths(guest), Healths(master));
  EXPECT_EQ(Health(), Host()->stats().fullHealth);
}

TEST_F(CreaturesOnline, CreatureMakesIdleSoundsOnlyOutsideFights) {
  std::vector<Player*> players = PlayOnline(Field("enemy_skeleton"), 2);
  auto heard = [&] { return players[1]->machine().Heard(TQEventType::M2O_EnemyPlaySound, "foe"); };
  Until(
      "the skeleton to rattle", [&] { return heard() > 0; }, 12);
  Wait(3);
  EXPECT_EQ(heard(), 1);

  Host()->sounds()->_BattleCry = Host()->sounds()->_Melee = {};
  SetOn(Champion(*players[0]));
  Wait(12);
  EXPECT_EQ(heard(), 1);
}

}  // namespace
}  // namespace creatures_test
