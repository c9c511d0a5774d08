// What heroes do for each other, and to each other.
#include "engine/sound/sound.h"
#include "game/events/fights.h"
#include "game/events/things.h"
#include "game/events/tq_event_names.h"
#include "game/location/state_machines.h"
#include "game/location/triggers.h"
#include "hero_kit.h"
#include "runtime/audio/audio_mixer.h"
#include "stage/hero_camera.h"
#include "world/interaction/hero_interaction_object.h"

namespace hero_test {

using CouchHeroes = HeroTest;

constexpr const char* kCagePlan = R"("rows": ["#######", "#@,,c,#", "#@,,,,#", "#######"],
  "legend": {"c": {"id": "cage", "item": "inter_cage", "state": "open"}})";

TEST_F(CouchHeroes, LivingFriendMustBreakCageAroundHero) {
  std::vector<Player*> players = PlayOnCouch(Place(kCagePlan, {}, "level_gf_trial"), 2);
  Player &caught = *players[0], &rescuer = *players[1];
  for (Player* player : players) Give(*player, "weapon_shovel");
  auto closed = [] {
    return App::game()->location()->GetBehavior<location::Interactable_Cage>("cage")->state() == "closed";
  };
  caught.WalkTo("cage", 0.15f);
  Until("the cage to shut", closed, 1);

  caught.Tap(ControlType::Action);
  Wait(1);
  caught.Steer({1, 1});  // into a corner, which is still inside
  Wait(0.5f);
  caught.Tap(ControlType::Action);
  Wait(1);
  caught.Rest();
  EXPECT_EQ(machine().Heard(TQEventType::S2S_Damaged, "cage"), 0);

  rescuer.Steer({Where("cage").x - rescuer.position().x, Where("cage").z - rescuer.position().z});
  Until(
      "the friend to reach the cage", [&] { return rt::Distance(rescuer.position(), Where("cage")) < 1.5f; }, 4);
  rescuer.Rest();
  Frames(2);
  rescuer.Tap(ControlType::Action);
  Wait(0.3f);
  machine().Picture("rescue");
  Until(
      "the cage to break", [&] { return !closed(); }, 20);
  caught.Run({1, 0}, 0.6f);
  EXPECT_GT(rt::Distance(caught.position(), Where("cage")), 1.5f);
  Wait(1);
  EXPECT_EQ(StateOf(rescuer), State::Idle);
}

TEST_F(CouchHeroes, HeroWhoseFriendIsDeadOrAwayBreaksCageAlone) {
  for (bool isFriendAway : {false, true}) {
    std::vector<Player*> players = PlayOnCouch(Place(kCagePlan, {}, "level_gf_trial"), 2);
    Player& caught = *players[0];
    Give(caught, "weapon_shovel");
    caught.WalkTo("cage", 0.15f);
    Wait(0.5f);
    isFriendAway ? Wait(61) : Hit(*players[1], 1e6f);
    auto* cage = App::game()->location()->GetBehavior<location::Interactable_Cage>("cage");
    ASSERT_EQ(cage->state(), "closed");
    for (int press = 0; press < 60 && cage->state() == "closed"; ++press) caught.Tap(ControlType::Action), Wait(0.3f);
    EXPECT_EQ(cage->state(), "broken") << isFriendAway;
  }
}

TEST_F(CouchHeroes, MusicPlaysOnUntilLastHeroDies) {
  std::vector<Player*> players = PlayOnCouch(Meadow({"@,@,,,,"}), 2);
  auto musicAfterDeathOf = [this](Player& player) {
    Hit(player, 1e6f);
    Wait(3);
    return Sound::musicGroup()->duckingDecibels;
  };
  EXPECT_GT(musicAfterDeathOf(*players[1]), -7);
  EXPECT_LT(musicAfterDeathOf(*players[0]), -30);
}

TEST_F(CouchHeroes, DeadHeroRevivesAtAnyLitBrazierFriendReaches) {
  std::vector<Player*> players = PlayOnCouch(Meadow({"@,,,t,,,,,,,,", "@,,,,,,,,,,,,"}, R"(, "objects": [
    {"id": "later", "item": "inter_torch", "position": [23, 0, 5]}])"),
                                             2);
  Player &living = *players[0], &dead = *players[1];
  Vec3 start = living.position();
  for (const char* torch : {"t", "later"}) Give(living, "item_torch"), living.Use(torch);
  living.WalkTo(start);
  Hit(dead, 1e6f);
  Wait(6);
  EXPECT_FALSE(dead.hero().alive());

  living.WalkTo("t", 2);
  Until(
      "the dead hero to revive", [&] { return dead.hero().alive(); }, 2);
  Wait(0.5f);
  machine().Picture("risen");
  EXPECT_LT(rt::Distance(dead.position(), Where("t")), 1.2f);
  dead.Steer({0, 1});
  Frames(2);
  EXPECT_EQ(StateOf(dead), State::Move);
}

TEST_F(CouchHeroes, DeadHeroNoLongerCountsAsInsideTrigger) {
  std::vector<Player*> players = PlayOnCouch(Meadow({"@,,,s", "@,,,,"}, R"(, "objects": [
    {"id": "hall", "item": "inter_trigger", "position": [6, 0, 4], "BoxCollider": {"_Size": [12, 2, 9]}},
    {"id": "den", "item": "inter_trigger", "layer": "PetAttackTrigger", "position": [6, 0, 4],
     "BoxCollider": {"_Size": [12, 2, 9]}}])"),
                                             2);
  auto isIn = [](std::string_view zone, std::string_view loid) {
    return App::game()->location()->GetBehavior<location::Interactable_Trigger>(zone)->InTrigger(loid);
  };
  const std::string living = players[0]->heroID(), dead = players[1]->heroID();
  Wait(1.2f);
  ASSERT_TRUE(isIn("hall", living) && isIn("hall", dead) && isIn("den", "s"));
  Hit(*players[1], 1e6f);
  TQEvents::SendA2A_Hit(living, {"s", DamageType::Hit, 1e6f});
  Wait(0.5f);
  EXPECT_TRUE(isIn("hall", living) && !isIn("hall", dead) && !isIn("den", "s"));
}

TEST_F(CouchHeroes, PromptStaysWhenOneOfTwoHeroesLeaves) {
  std::vector<Player*> players =
      PlayOnCouch(Place(R"("rows": ["########", "#,,,,,,#", "#@,c,@,#", "#,,,,,,#", "########"],
      "legend": {"c": {"id": "chest", "item": "inter_chest"}})"),
                  2);
  for (Player* player : players) player->Approach("chest");
  players[1]->Run({1, 0}, 1);
  EXPECT_TRUE(GameItemObject::GetByLOID<gameobject::HeroInteractionObject>("chest")->selected());
}

TEST_F(CouchHeroes, DeadFriendCannotBeSelected) {
  std::vector<Player*> players = PlayOnCouch(Meadow({",,,,,,", ",@,@,,", ",,,,,,"}), 2);
  Player &living = *players[0], &dead = *players[1];
  TQEvents::SendM2A_Transform(dead.heroID(), game::Transformation(living.position() + Vec3{2, 0, 0}, {}));
  Frames(3);
  living.Run({1, 0}, 0.3f);
  ASSERT_EQ(HeroOf(living).parts().interactions.current(), &HeroOf(dead));
  Hit(dead, 1e6f);
  Wait(0.2f);
  living.Run({0, 1}, 0.5f);
  EXPECT_EQ(HeroOf(living).parts().interactions.current(), nullptr);
}

TEST_F(CouchHeroes, CameraStaysZoomedOutWhileLivingHeroIsInZoomArea) {
  std::vector<Player*> players = PlayOnCouch(Meadow({",@,@,,,,"}, R"(, "objects": [
    {"name": "Vista", "position": [3, 0, 3], "layer": "TriggerHeroDetection", "BoxCollider": {"_IsTrigger": true, "_Size": 9},
     "rpg.HeroCameraDistanceParams": {"_MinDistance": 40, "_MinDistanceMobile": 40, "_MaxDistance": 40}}])"),
                                             2);
  auto height = [&] { return HeroOf(*players[0]).parts().body.camera->position().y; };
  Wait(6);
  const float wide = height();
  players[1]->WalkTo({12, 0, 3});
  Wait(6);
  EXPECT_NEAR(height(), wide, 1);
  Hit(*players[0], 1e6f);
  Wait(6);
  EXPECT_LT(height(), wide * 0.8f);
}

TEST_F(CouchHeroes, IdleFriendComesAlongAfterOneMinute) {
  const std::string swamp = ",," + std::string(60, '~'), path = ",@" + std::string(60, ',');
  std::vector<Player*> players = PlayOnCouch(Meadow({swamp, path, swamp}), 2);
  Player &leader = *players[0], &idle = *players[1];
  auto run = [&] {
    const float from = leader.position().x;
    leader.Run({1, 0}, 9);
    return leader.position().x - from;
  };
  run();
  EXPECT_LT(run(), 1) << "the picture shows both";
  Wait(50);
  EXPECT_GT(rt::Distance(idle.position(), leader.position()), 20) << "nobody runs against the edge";
  for (int tries = 0; tries < 5; ++tries) leader.Run({1, 0}, 1), Wait(0.2f);
  EXPECT_GT(run(), 20);
  EXPECT_LT(rt::Distance(idle.position(), leader.position()), 30);
  EXPECT_TRUE(idle.hero().alive() && !HeroOf(idle).parts().body.isOnSwamp());

  idle.Run({1, 0}, 0.1f);
  run();
  EXPECT_LT(run(), 1) << "his player is back";
}

TEST_F(CouchHeroes, IdleFriendsWaitAshoreWhileAnotherWades) {
  const std::string path = ",@" + std::string(11, ',') + "~~~~~" + std::string(20, ',');
  for (auto [isFourthAway, hasOpenBackpack] : {std::pair(true, false), {true, true}, {false, false}}) {
    std::vector<Player*> players = PlayOnCouch(Meadow({path}), 4);
    if (hasOpenBackpack) players[1]->Tap(ControlType::Inventory);  // it stops the game until the wader's first press
    Wait(61);
    if (!isFourthAway) players[3]->Run({-1, 0}, 0.1f);
    const std::size_t start = machine().eventCount();
    players[0]->Run({1, 0}, isFourthAway ? 16 : 11);  // in the middle of the swamp, he gets to the edge of the picture
    EXPECT_EQ(players[0]->position().x > 40, isFourthAway);
    for (Player* player : players) {
      EXPECT_TRUE(player->hero().alive());
      EXPECT_TRUE(player == players[0] || !HeroOf(*player).parts().body.isOnSwamp());
    }
    EXPECT_EQ(machine().Heard(TQEventType::M2A_Transform, {}, start), isFourthAway ? 3 : 2) << "each moves once";
  }
}

TEST_F(CouchHeroes, IdleFriendWhoIsPushedIntoSwampComesAshore) {
  for (bool hasOpenBackpack : {false, true}) {
    std::vector<Player*> players = PlayOnCouch(Meadow({",@~~~,,,"}), 2);
    Player &pusher = *players[0], &idle = *players[1];
    TQEvents::SendM2A_Transform(idle.heroID(), game::Transformation(pusher.position() + Vec3{1, 0, 0}, {}));
    if (hasOpenBackpack) idle.Tap(ControlType::Inventory);  // it stops the game until the pusher's first press
    Wait(61);
    const std::size_t start = machine().eventCount();
    pusher.Run({1, 0}, 8);  // to the other shore
    Wait(12);
    EXPECT_TRUE(idle.hero().alive() && !HeroOf(idle).parts().body.isOnSwamp()) << hasOpenBackpack;
    EXPECT_GT(machine().Heard(TQEventType::M2A_Transform, idle.heroID(), start), 0) << "never moved ashore";
  }
}

TEST_F(CouchHeroes, FriendWhoWaitsDuringPauseOrLosesGamepadStaysWhereHeIs) {
  std::vector<Player*> players = PlayOnCouch(Meadow({",@" + std::string(40, ',')}), 2);
  Player &leader = *players[0], &other = *players[1];
  leader.Run({1, 0}, 15);
  const Vec3 place = other.position();
  leader.Tap(ControlType::Pause);
  Wait(70);
  leader.Press("_PauseWindow/Continue");
  for (bool isUnplugged : {false, true}) {
    if (isUnplugged) other.gamepad().Unplug();
    leader.Run({1, 0}, 5);
    EXPECT_LT(rt::Distance(other.position(), place), 1) << isUnplugged;
  }
}

TEST_F(CouchHeroes, IdleFriendComesAlongAlsoIfHeSitsOrHoldsBlock) {
  for (State state : {State::Gesture, State::PushPull}) {
    std::vector<Player*> players = PlayOnCouch(Meadow({",,b" + std::string(40, ','), ",@" + std::string(41, ',')}), 2);
    if (state == State::PushPull) players[1]->Use("b");
    else TQEvents::SendA2A_Social(players[1]->heroID(), {.gesture = "sitting"});
    Wait(61);
    EXPECT_EQ(StateOf(*players[1]), state);
    players[0]->Run({1, 0}, 12);
    EXPECT_GT(players[1]->position().x, 20);
    EXPECT_LT(Where("b").x, 10);
  }
}

class Piggyback : public HeroTest, public testing::WithParamInterface<bool> {};
INSTANTIATE_TEST_SUITE_P(, Piggyback, testing::Bool(), [](const auto& row) { return row.param ? "Online" : "Couch"; });

TEST_P(Piggyback, CarriedHeroMovesAlongAndWalksOnWhenPutDown) {
  std::string meadow = Meadow({"@,,,,,,", "@,,,,,,", ",,,,,,,"});
  std::vector<Player*> players = GetParam() ? PlayOnline(meadow, 2) : PlayOnCouch(meadow, 2);
  Player &carrier = *players[0], &rider = *players[1];
  auto gap = [&](Player& seenBy) {
    return seenBy.Do([&] { return rt::Distance(Where(rider.heroID()), Where(carrier.heroID())); });
  };
  TQEvents::SendA2M_TakeToHand(carrier.heroID(), rider.heroID());
  Wait(0.3f);
  rider.Run({0, -1}, 0.3f);
  carrier.Run({1, 0}, 2);
  Wait(0.5f);
  machine().Picture("carried");
  EXPECT_EQ(StateOf(rider), State::Taken);
  EXPECT_LT(gap(carrier), 0.8f);
  EXPECT_LT(gap(rider), 0.8f);

  carrier.Tap(ControlType::Action);
  Wait(1);
  EXPECT_EQ(StateOf(rider), State::Idle);
  EXPECT_LT(gap(carrier), 1.2f);
  EXPECT_LT(gap(rider), 1.2f);
  EXPECT_NEAR(rider.position().y, 0, 0.1f);
  rider.Run({1, 0}, 0.6f);
  Wait(0.5f);
  EXPECT_GT(gap(carrier), 2);
}

}  // namespace hero_test
