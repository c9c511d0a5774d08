// Things that are carried or pushed, and what takes them in.

#include "game/events/custom.h"
#include "game/events/fights.h"
#include "game/location/state_machines.h"
#include "game/location/targets.h"
#include "game/location/triggers.h"
#include "runtime/nav/nav_obstacle.h"
#include "things_kit.h"
#include "world/drops/spawn.h"
#include "world/interaction/hio_movable.h"
#include "world/interaction/hio_state_machine.h"
#include "world/interaction/platform_object.h"

namespace things_test {
namespace {

using State = HIO_CarriedItem::State;

class Carrying : public ThingsTest {
 protected:
  static State StateOf(std::string_view loid) { return The<HIO_CarriedItem>(loid).state(); }
  static std::string Shown(std::string_view loid) { return The<HIO_StateMachine>(loid).currentState(); }
  static bool Holds(std::string_view trigger, std::string_view loid) {
    return Model<location::Interactable_Trigger>(trigger).InTrigger(loid);
  }
};

TEST_F(Carrying, OnlyThingsPutDownRaiseDust) {
  Play(Yard("..abcde", R"("a": {"id": "box", "item": "inter_box"}, "b": {"id": "orb", "item": "inter_sphere"},
    "c": {"id": "wood", "item": "inter_firewood"}, "d": {"id": "rails", "item": "inter_rails"},
    "e": {"id": "keg", "item": "inter_powder_keg"})"));
  EXPECT_EQ(Count("thing_landed"), 0);
  std::map<std::string, Vec3> places;
  for (const char* loid : {"box", "orb", "wood", "rails", "keg"}) {
    EXPECT_EQ(StateOf(loid), State::Laying) << loid;
    places[loid] = At(loid) + rt::kForward * 2;
    Carry(loid, places[loid]);
  }
  Wait(0.5f);
  EXPECT_EQ(Count("thing_landed"), 5);
  for (auto& [loid, place] : places)
    EXPECT_LT(rt::Distance(App::game()->location()->GetObject(loid)->transform().position.asVector(), place), 0.1f)
        << loid;
}

TEST_F(Carrying, BoxCanRestOnAnotherBox) {
  Play(Yard("..ab", R"("a": {"id": "lower", "item": "inter_box"}, "b": {"id": "upper", "item": "inter_box"})"));
  Carry("upper", At("lower") + rt::kUp);
  The<HIO_CarriedItem>("upper").OnDrop(rt::kRight * 9);
  Wait(1);
  EXPECT_EQ(StateOf("upper"), State::Laying);
  EXPECT_LT(rt::Distance(At("upper"), At("lower") + rt::kUp * 0.62f), 0.1f);
}

// In a narrow place somebody who taps twice wedges it between himself and the wall: so it was in one of these rounds.
TEST_F(Carrying, KegNeverHangsInAir) {
  kit::Player& player = Play(Yard("k", R"("k": {"id": "keg", "item": "inter_powder_keg"})"));
  for (int round = 300; round < 340; ++round) {
    player.WalkTo("keg", 1);
    player.Face("keg");
    for (int pause : {round % 7, round % 11}) {
      player.Tap(ControlType::Action);
      if (round % 3 == 0) player.Steer({float(round / 3 % 3 - 1), float(round / 9 % 3 - 1)});
      Frames(pause);
    }
    player.Steer({});
    Wait(0.6f);
    if (App::game()->IsInHand("keg")) player.Tap(ControlType::Action), Wait(0.6f);
    ASSERT_EQ(StateOf("keg"), State::Laying) << round;
  }
}

constexpr std::string_view kByThePit = R"("b": {"id": "box", "item": "inter_box"},
  "w": {"id": "wood", "item": "inter_firewood"}, "k": {"id": "block", "item": "inter_block"})";

TEST_F(Carrying, BoxInPitReturnsWithinSecondsInLastChapterDungeon) {
  Play(Yard(".bw. .", kByThePit, {}, "level_gloamfen_04_dungeon1"));
  Vec3 home = At("box"), pit = home + rt::kRight * 6;
  Carry("box", pit);
  Carry("wood", pit + rt::kUp);
  Wait(3);
  EXPECT_EQ(StateOf("box"), State::Laying);
  EXPECT_LT(rt::Distance(At("box"), home), 0.1f);
  EXPECT_FALSE(Exists("wood"));
}

TEST_F(Carrying, BoxInPitReturnsOnNextVisit) {
  Play(Yard(".bk. .", kByThePit));
  Vec3 box = At("box"), block = At("block"), pit = box + rt::kRight * 6;
  Carry("box", pit);
  Wait(4);
  EXPECT_NEAR(The<HIO_CarriedItem>("box").rigidbody()->velocity().y, -20, 0.3f);

  auto& pushed = The<HIO_Movable>("block");
  EXPECT_TRUE(pushed.IsGrounded());
  pushed.SetOnMove(true);
  pushed.EnableMove(HIO_Movable::MoveType::X);
  pushed.transform().SetPosition(pit);
  Frames(2);
  pushed.EnableMove(HIO_Movable::MoveType::None);
  pushed.SetOnMove(false);
  Wait(0.5f);
  EXPECT_LT(At("block").y, -0.5f);
  EXPECT_NEAR(App::game()->location()->GetObject("block")->transform().position.x, block.x, 0.01f);
  Wait(3);
  EXPECT_LT(rt::Distance(At("block"), block), 0.1f);

  LeaveAndReturn();
  EXPECT_LT(rt::Distance(At("box"), box), 0.1f);
}

TEST_F(Carrying, PlateHoldsOneMatchingItemUntilTaken) {
  Play(Yard("..abo.p", R"("a": {"id": "box", "item": "inter_box"}, "b": {"id": "second", "item": "inter_box"},
    "o": {"id": "orb", "item": "inter_sphere"}, "p": {"id": "plate", "item": "inter_plate"})"));
  Carry("orb", At("plate") + rt::kForward * 0.9f);
  Carry("box", At("plate") - rt::kRight * 0.9f);
  Frames(3);
  EXPECT_EQ(StateOf("box"), State::Controlled);
  EXPECT_FALSE(Holds("plate", "box")) << "not before it lies there";
  Carry("second", At("plate") + rt::kRight * 0.9f);
  Wait(1);
  EXPECT_EQ(std::tuple(Holds("plate", "box"), Holds("plate", "second"), Holds("plate", "orb")),
            std::tuple(true, false, false));
  EXPECT_EQ(At("box"), PartOf("plate", "_LandingPoint").transform().position());

  LeaveAndReturn();
  Wait(1);
  EXPECT_EQ(The<PlatformObject>("plate").item(), &The<HIO_PlatformItem>("box"));
  The<HIO_CarriedItem>("box").OnTake();
  Frames(3);
  EXPECT_FALSE(Holds("plate", "box"));
  EXPECT_FALSE(PartOf("box", "_PlatformEffect").activeSelf());
}

TEST_F(Carrying, HeavierPanOfScalesGoesDown) {
  Play(Yard("..bolsr", R"("b": {"id": "box", "item": "inter_box"}, "o": {"id": "orb", "item": "inter_sphere"},
    "l": {"id": "left", "item": "inter_scales_pan"}, "r": {"id": "right", "item": "inter_scales_pan"},
    "s": {"name": "scales", "rpg.gameobject.Scales": {
      "_Platform1": {"_StateMachine": "*/left", "_Trigger": "*/left", "_UpState": "up", "_DownState": "down"},
      "_Platform2": {"_StateMachine": "*/right", "_Trigger": "*/right", "_UpState": "up", "_DownState": "down"}}})"));
  auto pans = [&] {
    Wait(0.6f);
    return Shown("left") + " " + Shown("right");
  };
  Carry("orb", At("right") + rt::kForward * 0.5f);
  EXPECT_EQ(pans(), "up up") << "an orb is no weight";
  Carry("box", At("left"));
  EXPECT_EQ(pans(), "down up");
  Puppet("enemy_wolf", "wolf", At("right"));
  EXPECT_EQ(pans(), "up up");
  Puppet("hero_incognito", "guest", At("right"));
  EXPECT_EQ(pans(), "up down");
}

TEST_F(Carrying, StoveBurnsOnlyAsLongAsItsFirewood) {
  Play(Yard("..abcx.s", R"("a": {"id": "a", "item": "inter_firewood"}, "b": {"id": "b", "item": "inter_firewood"},
    "c": {"id": "c", "item": "inter_firewood"}, "x": {"id": "box", "item": "inter_box"},
    "s": {"id": "stove", "item": "inter_stove", "rpg.gameobject.Stove": {"_FuelConsumptionPerSecond": 0.5}})"));
  Frames(2);
  EXPECT_EQ(Shown("stove"), "off");
  Vec3 before = At("stove") - rt::kForward * 1.2f;
  Carry("c", before);
  Until(
      "the firewood to fly to the stove", [] { return StateOf("c") == State::Controlled; }, 1);
  The<HIO_CarriedItem>("c").OnTake();

  Carry("a", before);
  for (const char* loid : {"b", "box", "nothing"})  // as another peer asks
    TQEvents::SendA2A_CustomEvent("stove", TQEvents::CustomEventStringParams{{"addFuel"}, loid});
  Until(
      "the stove to burn", [] { return Shown("stove") == "on"; }, 1);
  Wait(3.8f);
  EXPECT_TRUE(PartOf("stove", "Fire").activeSelf());
  Wait(0.4f);
  EXPECT_FALSE(PartOf("stove", "Fire").activeSelf());
  EXPECT_EQ(std::tuple(Exists("a"), Exists("b"), Exists("c"), Exists("box")), std::tuple(false, false, true, true));
}

TEST_F(Carrying, KegExplodesOnceAndIgnitesItsNeighbour) {
  Play(Yard("....ab..c", R"("a": {"id": "a", "item": "inter_powder_keg"}, "b": {"id": "b", "item": "inter_powder_keg"},
                           "c": {"id": "far", "item": "inter_powder_keg"})"));
  TQEvents::SendM2M_Explode("a", {});
  TQEvents::SendM2M_Explode("a", {});
  Wait(0.4f);
  EXPECT_EQ(Count("powder_blast"), 2);
  EXPECT_EQ(std::tuple(Exists("a"), Exists("b"), Exists("far")), std::tuple(false, false, true));
}

TEST_F(Carrying, CageShutsOnHeroAndCanBeBroken) {
  Play(Yard("...c", R"("c": {"id": "cage", "item": "inter_cage", "state": "open"})"));
  Puppet("enemy_wolf", "wolf", At("cage"));
  rt::Transform& guest = Puppet("hero_incognito", "guest", At("cage") + rt::kRight * 0.6f);
  Wait(0.3f);
  EXPECT_EQ(Shown("cage"), "open");
  guest.SetPosition(At("cage"));
  Wait(0.3f);
  EXPECT_TRUE(PartOf("cage", "Walls").activeSelf());
  TQEvents::SendA2A_Hit(heroID(), {.target = "cage", .damageType = game::DamageType::Hit, .damage = 100});
  Wait(0.3f);
  EXPECT_EQ(Shown("cage"), "broken");
  EXPECT_FALSE(PartOf("cage", "Walls").activeSelf());
}

TEST_F(Carrying, SpawnerMakesNewFirewoodOnlyAfterOldIsTaken) {
  Play(Yard("...s..", R"("s": {"id": "pile", "template": "LocObjects/spawner", "spawn": "spawn_firewood",
                               "special": true})"));
  auto last = [] { return Model<location::Spawn>("pile").spawnedLOID; };
  Until(
      "firewood", [&] { return GameItemObject::GetByLOID(last()); }, 4);
  std::string first = last();
  Wait(5);
  EXPECT_EQ(last(), first);
  EXPECT_LT(At(first).y, 0.1f);

  Carry(first, At("pile") + rt::kRight * 4);
  Wait(2.7f);
  EXPECT_EQ(last(), first);
  Wait(0.6f);
  EXPECT_NE(last(), first);
}

TEST_F(Carrying, SpawnerWaitsWhileHeroStandsOnIt) {
  kit::Player& player =
      Play(Yard("...s..", R"("s": {"id": "pile", "template": "LocObjects/spawner", "spawn": "spawn_firewood",
                                               "special": true})"));
  player.WalkTo(At("pile"), 0.2f);
  auto made = [] { return !Model<location::Spawn>("pile").spawnedLOID.empty(); };
  Wait(5);
  EXPECT_FALSE(made());
  player.Run({1, 0}, 0.6f);
  Until("firewood", made, 1);
}

}  // namespace
}  // namespace things_test
