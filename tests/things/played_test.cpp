// Each kind once, by the scripted player.

#include "game/events/fights.h"
#include "game/events/heroes.h"
#include "game/events/items.h"
#include "game/events/things.h"
#include "game/events/tq_event_names.h"
#include "game/location/markers.h"
#include "game/location/triggers.h"
#include "kit/referee.h"
#include "runtime/render/renderer.h"
#include "things_kit.h"
#include "world/interaction/hio_state_machine.h"

namespace things_test {
namespace {

using kit::Player;
using State = HIO_CarriedItem::State;

class ObjectsInPlay : public ThingsTest {
 protected:
  static bool Used(std::string_view loid) { return Model<location::Interactable>(loid).interacted(); }
  static std::string Shown(std::string_view loid) { return The<HIO_StateMachine>(loid).currentState(); }
  static bool Holds(std::string_view trigger, std::string_view loid) {
    return Model<location::Interactable_Trigger>(trigger).InTrigger(loid);
  }
};

TEST_F(ObjectsInPlay, TimedInteractionsShowProgressAndStayDone) {
  Player& player = Play(Yard("f.c.t.a.s.b.l.d", R"("f": {"id": "fire", "lies": "item_torch"},
    "c": {"id": "chest", "item": "inter_chest"}, "t": {"id": "tomb", "item": "inter_tomb"},
    "a": {"id": "apples", "item": "inter_apples"}, "s": {"id": "shrine", "item": "inter_shrine"},
    "b": {"id": "brazier", "item": "inter_torch"}, "l": {"id": "lever", "item": "inter_lever"},
    "d": {"id": "door", "item": "inter_door"})"));
  player.PickUp("fire");
  const Lines all{"chest", "tomb", "apples", "shrine", "brazier", "lever", "door"};
  for (const std::string& loid : all) {
    SCOPED_TRACE(loid);
    player.Approach(loid);
    Wait(0.2f);
    EXPECT_EQ(Count("ActionSign") + Count("HealSign"), 1);
    player.Tap(ControlType::Action);
    Until(
        "half of the work", [&] { return The(loid).interactionProgress() >= 0.5f; }, 2);
    Until(
        "the work to end", [&] { return Used(loid); }, 2);
  }
  EXPECT_EQ(player.Has("item_apple"), 1);

  LeaveAndReturn();
  for (const std::string& loid : all) EXPECT_EQ(The(loid).availableForInteraction(), loid == "lever") << loid;
  EXPECT_TRUE(PartOf("brazier", "Model/Flame").activeSelf());
  EXPECT_FALSE(PartOf("apples", "Apples").activeSelf() || PartOf("shrine", "Light").activeSelf());
}

TEST_F(ObjectsInPlay, OneClickUsesObject) {
  Player& player = Play(Yard("l.d.k", R"("l": {"id": "lever", "item": "inter_lever"},
    "d": {"id": "door", "item": "inter_house_door"}, "k": {"id": "keg", "item": "inter_powder_keg"})"),
                        kit::Hands::Mouse);
  auto click = [&](const char* loid, const Player::Condition& done) {
    player.Click(At(loid) + rt::kUp * 0.4f);
    Until(loid, done, 4);
    Wait(1);
  };
  click("lever", [] { return Shown("lever") == "1"; });
  player.WalkTo(At("door") - rt::kForward * 1.6f, 0.4f);  // one comes to a door from in front
  click("door", [] { return !PartOf("door", "Bar").activeSelf(); });
  click("keg", [] { return App::game()->IsInHand("keg"); });
}

TEST_F(ObjectsInPlay, HeroWeighsMoreOnScalesWhileCarryingBox) {
  Player& player = Play(Yard("b.l.sr", R"("b": {"id": "box", "item": "inter_box"},
    "l": {"id": "left", "item": "inter_scales_pan"}, "r": {"id": "right", "item": "inter_scales_pan"},
    "s": {"name": "scales", "rpg.gameobject.Scales": {
      "_Platform1": {"_StateMachine": "*/left", "_Trigger": "*/left", "_UpState": "up", "_DownState": "down"},
      "_Platform2": {"_StateMachine": "*/right", "_Trigger": "*/right", "_UpState": "up", "_DownState": "down",
                     "_Weight": 1}}})"));
  player.WalkTo("left", 0.3f);
  Wait(0.2f);
  EXPECT_EQ(Shown("left") + Shown("right"), "upup");
  player.Use("box");
  EXPECT_EQ(Shown("left") + Shown("right"), "updown");
  player.WalkTo("left", 0.3f);
  Wait(0.2f);
  EXPECT_EQ(Shown("left") + Shown("right"), "downup");
}

// Several states arrive in one frame after a stalled connection.
TEST_F(ObjectsInPlay, GateOpenedAndClosedInOneFrameLooksClosed) {
  Play(Yard("g..d..l", R"("g": {"id": "gate", "item": "inter_gate"}, "d": {"id": "door", "item": "inter_door"},
                          "l": {"id": "lever", "item": "inter_lever", "state": "1"})"));
  auto look = [](std::string_view loid) {
    std::vector<Vec3> places;
    for (auto* part : The<GameItemObject>(loid).object().GetAllInChildren<rt::MeshRenderer>())
      places.push_back(part->transform().ToWorld(rt::kOne));
    return places;
  };
  const std::tuple<const char*, const char*, const char*> things[] = {
      {"gate", "closed", "open"}, {"door", "closed", "open"}, {"lever", "1", "0"}};
  for (auto [loid, state, other] : things) {
    Wait(0.5f);
    const std::vector<Vec3> before = look(loid);
    for (const char* set : {other, state}) TQEvents::SendM2A_SMStateSet(loid, set);
    Wait(2);
    const std::vector<Vec3> after = look(loid);
    ASSERT_EQ(after.size(), before.size());
    for (std::size_t i = 0; i < after.size(); ++i) EXPECT_LT(rt::Distance(after[i], before[i]), 0.01f) << loid;
  }
}

TEST_F(ObjectsInPlay, GateBlocksPathUntilItsLeverIsPulled) {
  Player& player = Play(Place(R"("rows": ["#####", "#.E.#", "#...#", "##g##", "#.@l#", "#####"],
    "legend": {"g": {"id": "gate", "item": "inter_gate"}, "l": {"id": "lever", "item": "inter_lever"},
               "E": {"id": "exit", "item": "inter_exit"}})",
                              "way:\n  wait used lever\n  state gate = open\n"));
  player.Run({0, 1}, 2);
  EXPECT_LT(player.position().z, At("gate").z);
  player.Use("lever");
  Wait(1);
  player.WalkTo(At("gate") + rt::kForward * 1.5f);
  player.Steer({0, 1});
  Until(
      "the hero to reach the exit",
      [&] { return machine().Heard(game::TQEventType::S2S_ExitLocation, heroID(), 0) > 0; }, 2);
}

TEST_F(ObjectsInPlay, HeroCanUseWellDigTreasureAndTalk) {
  Player& player = Play(Yard(".w..x..o", R"("w": {"id": "well", "item": "inter_well"},
    "x": {"id": "treasure", "item": "inter_treasure", "drop": "drop_treasure"}, "o": {"id": "pim", "item": "inter_pim"})",
                             "news:\n  talk pim !\n    npc: Hello.\n"));
  TQEvents::SendA2A_Hit("well", {.target = heroID(), .damageType = game::DamageType::Hit, .damage = 30});
  Frames(3);
  ASSERT_LT(player.hero().health(), player.hero().maxHealth());
  player.Use("well");
  EXPECT_NEAR(player.hero().health(), player.hero().maxHealth(), 0.01);

  player.WalkTo("treasure", 0.5f);
  player.Tap(ControlType::Dig);
  Until(
      "the treasure to be dug up", [] { return !PartOf("treasure", "Model").activeSelf(); }, 5);
  Wait(2);
  player.PickUpAll();
  EXPECT_GT(player.Has("item_sc"), 0);

  player.Talk("pim");
  EXPECT_TRUE(Used("pim"));
}

TEST_F(ObjectsInPlay, BoxStaysOnPlateAndFirewoodLightsStove) {
  Player& player = Play(Yard("b..p.w...s", R"("b": {"id": "box", "item": "inter_box"},
    "p": {"id": "plate", "item": "inter_plate"}, "w": {"id": "wood", "item": "inter_firewood"},
    "s": {"id": "stove", "item": "inter_stove"})"));
  Bring(player, "box", "plate", 1.1f);
  EXPECT_TRUE(Holds("plate", "box"));
  Bring(player, "wood", "stove", 1.5f);
  EXPECT_EQ(Shown("stove"), "on");
  LeaveAndReturn();
  EXPECT_TRUE(Holds("plate", "box"));
  EXPECT_FALSE(Exists("wood"));
}

TEST_F(ObjectsInPlay, HeroWalledInByFirewoodCanTakeItAway) {
  Player& player = Play(Place(R"("rows": ["#####", "#...#", "#..@#", "#####"],
    "legend": {"@": {"start": true, "position": [0.6, 0, -0.6]}},
    "objects": [{"id": "west", "item": "inter_firewood", "position": [6.9, 0, 2.5]},
                {"id": "north", "item": "inter_firewood", "position": [7.5, 0, 3.1]}])"));
  Wait(0.5f);
  const Vec3 corner = player.position();
  for (rt::Vec2 direction : {rt::Vec2{-1, 0}, {0, 1}, {-1, 1}}) player.Run(direction, 1);
  EXPECT_LT(rt::Distance(player.position(), corner), 0.25f);
  kit::Referee referee;
  referee.ExpectThemToGoOn({&player});
  EXPECT_GT(rt::Distance(player.position(), corner), 1);
}

TEST_F(ObjectsInPlay, StallAndCampChestOpenRepeatedly) {
  Player& player = Play(Yard(".s.c", R"("s": {"id": "stall", "item": "inter_stall_boiler"},
                                        "c": {"id": "chest", "item": "inter_camp_chest"})"));
  for (std::string loid : {"stall", "chest", "chest", "stall"}) {
    auto shown = [&] { return player.Sees(loid == "chest" ? "_ChestWindow/Carried" : "_ShopWindow/Goods"); };
    ASSERT_FALSE(shown());
    player.Use(loid);
    Until("the window of the " + loid, shown, 2);
    Wait(0.5f);
    player.Tap(ControlType::Cancel);
    Wait(1);
    EXPECT_GT(PartOf("chest", "Model/Lid").transform().up().y, 0.99f);
  }
}

TEST_F(ObjectsInPlay, WoodpileProducesNewFirewoodAfterOldIsBurnt) {
  Player& player = Play(Yard(".p...s", R"("s": {"id": "stove", "item": "inter_stove"},
    "p": {"id": "pile", "template": "LocObjects/spawner", "spawn": "spawn_firewood", "special": true})"));
  auto wood = [] { return Model<location::Spawn>("pile").spawnedLOID; };
  auto lies = [&] { return GameItemObject::GetByLOID(wood()) && At(wood()).y < 0.1f; };
  for (int load = 0; load < 2; ++load) {
    Until("firewood", lies, 5);
    std::string burnt = wood();
    Bring(player, burnt, "stove", 1.5f);
    EXPECT_EQ(Shown("stove"), "on");
    EXPECT_FALSE(Exists(burnt));
  }
  Until("firewood", lies, 5);
  LeaveAndReturn();
  Wait(4);
  EXPECT_EQ(Count("inter_firewood"), 1);
}

TEST_F(ObjectsInPlay, BlockIsPushedOntoPlateAndStaysThere) {
  Player& player = Play(Yard(".k.p..", R"("k": {"id": "block", "item": "inter_block"},
                                          "p": {"id": "plate", "item": "inter_plate"})"));
  player.WalkTo(At("block") - rt::kRight * 1.8f, 0.15f);
  player.Use("block");
  player.Steer({1, 0});
  Until(
      "the block to reach the plate", [] { return At("block").x > At("plate").x - 0.1f; }, 6);
  player.Steer({});
  player.Tap(ControlType::Action);
  Wait(0.5f);
  Vec3 place = At("block");
  EXPECT_TRUE(Holds("plate", "block"));
  LeaveAndReturn();
  EXPECT_LT(rt::Distance(At("block"), place), 0.05f);
}

TEST_F(ObjectsInPlay, CarriedBoxIsNotLostWhenHeroLeavesOrDies) {
  Player& player = Play(Yard("..b...", R"("b": {"id": "box", "item": "inter_box"})"));
  Vec3 home = At("box");
  player.Use("box");
  player.Run({1, 0}, 1);
  LeaveAndReturn();
  EXPECT_LT(rt::Distance(At("box"), home), 0.1f);

  player.Use("box");
  TQEvents::SendA2A_Die(heroID(), game::DamageType::Hit);
  Until(
      "the box on the ground", [] { return The<HIO_CarriedItem>("box").state() == State::Laying; }, 2);
  EXPECT_FALSE(App::game()->IsInHand("box"));
}

TEST_F(ObjectsInPlay, BombFromBackpackExplodesWherePutDown) {
  Player& player = Play(Yard("....k", R"("k": {"id": "keg", "item": "inter_powder_keg"})"));
  TQEvents::SendM2P_PutToBackpack(heroID(),
                                  {.type = TQEvents::BackpackType::Backpack, .itemID = "item_bomb", .amount = 1});
  player.WalkTo("keg", 2.2f);
  TQEvents::SendA2M_TakeToHandFromBackpack(heroID(), {TQEvents::BackpackType::Backpack, "item_bomb"});
  Wait(0.5f);
  player.Tap(ControlType::Action);
  player.Run({-1, 0}, 2);
  EXPECT_TRUE(Exists("keg"));
  Until(
      "both explosions", [] { return Count("powder_blast") == 2; }, 2);
  EXPECT_FALSE(Exists("keg"));
}

TEST_F(ObjectsInPlay, BombIsLitOnlyWhenPutDown) {
  Player& player = Play(Yard("....b", R"("b": {"id": "bomb", "item": "inter_bomb"})"));
  auto isLit = [](std::string_view loid) { return PartOf(loid, "_Fuse").activeInHierarchy(); };
  Wait(0.5f);
  EXPECT_FALSE(isLit("bomb"));
  TQEvents::SendM2P_PutToBackpack(heroID(),
                                  {.type = TQEvents::BackpackType::Backpack, .itemID = "item_bomb", .amount = 1});
  TQEvents::SendA2M_TakeToHandFromBackpack(heroID(), {TQEvents::BackpackType::Backpack, "item_bomb"});
  Wait(0.5f);
  const std::string held = App::game()->InHand(heroID());
  LeaveAndReturn();
  Wait(5);
  ASSERT_TRUE(Exists(held));
  EXPECT_FALSE(isLit(held));

  player.Use(held);
  Wait(0.5f);
  player.Tap(ControlType::Action);
  Wait(0.5f);
  EXPECT_TRUE(isLit(held));
  Until(
      "the bomb to explode", [&] { return !Exists(held); }, 4);
}

TEST_F(ObjectsInPlay, CaughtHeroBreaksOutOfCage) {
  Player& player = Play(Yard("s.c..", R"("s": {"id": "shovel", "lies": "weapon_shovel"},
                                         "c": {"id": "cage", "item": "inter_cage", "state": "open"})"));
  player.PickUp("shovel");
  player.WalkTo("cage", 0.15f);
  player.Run({1, 0}, 1);
  EXPECT_LT(rt::Distance(player.position(), At("cage")), 0.6f);
  for (int blows = 0; blows < 60 && Shown("cage") == "closed"; ++blows) {
    player.Tap(ControlType::Action);
    Wait(0.5f);
  }
  player.Run({1, 0}, 1);
  EXPECT_GT(rt::Distance(player.position(), At("cage")), 2);
}

}  // namespace
}  // namespace things_test
