#include "data/game_item_manager.h"
#include "engine/animation/animator_state.h"
#include "game/events/fights.h"
#include "game/events/heroes.h"
#include "game/events/items.h"
#include "game/events/things.h"
#include "game/events/tq_event_names.h"
#include "game/location/triggers.h"
#include "hero_kit.h"
#include "runtime/render/camera.h"
#include "runtime/render/graphics.h"
#include "shell/client_events.h"
#include "stage/hero_camera.h"
#include "world/interaction/hero_interaction_object.h"

namespace hero_test {

using Interaction = HeroTest;

TEST_P(HeroWithEachDevice, OpensChest) {
  Player& player = PlayArmed({"@,,c"}, GetParam());
  player.Use("c");
  Wait(0.2f);
  EXPECT_EQ(machine().Heard(TQEventType::M2A_Interacted, "c"), 1);
  EXPECT_EQ(StateOf(player), State::Idle);
  EXPECT_EQ(Shown("weapon_shovel"), 1);
}

TEST_F(Interaction, TellsWhichItemIsMissing) {
  Player& player = PlayArmed({"@,t"});
  ClientEvents::Subscribe("test", {"answer"});
  player.Approach("t");
  player.Tap(ControlType::Action);
  Wait(1);
  std::string told;
  ClientEvents::PopEvents("test", "answer", [&](const rt::Value& text) { told += text.text(); });
  EXPECT_EQ(told, "You need: " + gameitem::GameItemManager::CreateGameItem("item_torch")->title());
  EXPECT_EQ(machine().Heard(TQEventType::A2M_Interact), 0);
  EXPECT_EQ(StateOf(player), State::Idle);
}

TEST_F(Interaction, HeroCanThrowBombWhileBlockButtonIsHeld) {
  Player& player = PlayArmed({",,,,,", "@,,,,", ",,,,,"});
  Give(player, "item_bomb");
  player.Hold(ControlType::Block);
  Wait(0.3f);
  player.Tap(ControlType::QuickPanel1);
  Wait(0.5f);
  EXPECT_TRUE(HeroOf(player).isCarrying());
  player.Tap(ControlType::Action);
  Wait(0.3f);
  EXPECT_FALSE(HeroOf(player).isCarrying());
  EXPECT_EQ(StateOf(player), State::Block);
}

TEST_F(Interaction, SlightPushInterruptsNoWork) {
  Player& player = PlayArmed({",,,,,", "@,w,,", ",,,,,"});
  player.hero().SetHealth(10);
  player.Approach("w");
  player.Tap(ControlType::Action);
  Until("the hero to drink", [&] { return StateOf(player) == State::Action; });
  auto pushedTo = [&](float metres) {
    const Vec3 away = (player.position() - Where("w")).Normalized();
    while (HeroOf(player).parts().interactions.IsInReach(*GameItemObject::GetByLOID("w")))
      HeroOf(player).transform().SetPosition(player.position() + away * 0.05f), Frames();
    HeroOf(player).transform().SetPosition(player.position() + away * metres);
    Wait(0.3f);
    return StateOf(player);
  };
  EXPECT_EQ(pushedTo(0.1f), State::Action);
  EXPECT_EQ(pushedTo(0.8f), State::Idle);
}

TEST_F(Interaction, WellHealsUntilHeroWalksAway) {
  Player& player = PlayArmed({"@,w"});
  player.hero().SetHealth(10);
  player.Steer({1, 0});
  Wait(1);
  player.Tap(ControlType::Action);
  Wait(0.1f);
  player.Steer({});  // a little late, as people do
  Wait(1.5f);
  machine().Picture("well");
  EXPECT_GT(player.hero().health(), 20);
  EXPECT_EQ(Shown("Healing"), 1);
  player.Run({-1, 0}, 0.5f);
  EXPECT_EQ(Shown("Healing"), 0);
  EXPECT_EQ(machine().Heard(TQEventType::M2A_InteractionStopped, "w"), 1);
}

TEST_F(Interaction, ShrineWorksOnlyForInjuredHero) {
  Player& player = Play(Meadow({",,,,,", ",,@,,", ",,,,,"},
                               R"(, "objects": [{"id": "s", "item": "inter_shrine", "position": [6, 0, 5]}])"));
  gameitem::Hero& hero = HeroOf(player).hero();
  for (bool hurt : {false, true}) {
    hero.SetHealth(hurt ? 10 : float(hero.maxHealth()));
    player.Approach("s");
    player.Tap(ControlType::Action);
    Wait(1.5f);
    EXPECT_EQ(machine().Heard(TQEventType::M2A_Interacted, "s"), hurt);
  }
  EXPECT_GT(hero.health(), 40);
}

class Pickups : public HeroTest {
 protected:
  static std::string Lay(std::string_view itemID, Vec3 at) {
    auto item = gameitem::GameItemManager::CreateGameItem(itemID);
    App::game()->DropGameItem(item, 1, game::Position(at), game::Game::DropType::Other, false, 0, {},
                              game::Position(at));
    return App::game()->location()->GetAllLocationObjects().back()->loid();
  }
  void FillBackpack(Player& player) {
    while (player.hero().backpack().HasEmptySlot()) Give(player, "weapon_club");
  }
  static void ThrowOut(Player& player, std::string_view itemID) {
    player.Do([&] {
      const auto& slots = player.hero().backpack().slots();
      auto slot =
          std::ranges::find_if(slots, [&](auto& each) { return each.item() && each.item()->itemID() == itemID; });
      TQEvents::SendS2S_DropFromBackpack(
          player.heroID(), {.type = gameitem::Hero::BackpackType::Backpack, .slot = int(slot - slots.begin())});
    });
  }
};

TEST_F(Pickups, FullBackpackTakesOneItemForEachThrownOut) {
  Player& player = PlayArmed({",,,,,", ",,@,,", ",,,,,"});
  FillBackpack(player);
  const int clubs = player.Has("weapon_club");
  const char* const wanted[] = {"weapon_axe", "item_apple", "hat_hood"};
  for (const char* itemID : wanted) Lay(itemID, player.position()), Frames(2);
  Wait(1);
  EXPECT_EQ(machine().Heard(TQEventType::S2S_BackpackFull), 3);
  EXPECT_EQ(machine().Heard(TQEventType::A2M_PickItem), 0);
  for (int thrown = 0; thrown < 3; ++thrown) {
    for (int i = 0; i < 3; ++i) EXPECT_EQ(player.Has(wanted[i]), i < thrown) << thrown;
    ThrowOut(player, "weapon_club");
    Wait(1.5f);
  }
  EXPECT_EQ(player.Has("hat_hood"), 1);
  EXPECT_EQ(player.Has("weapon_club"), clubs - 3);
}

TEST_F(Pickups, HeroWithRoomForOneItemTakesNearest) {
  Player& player = PlayArmed({",,,,,,", "@,,,,,", ",,,,,,"});
  FillBackpack(player);
  const Vec3 place = player.position() + rt::kRight * 4;
  Lay("item_apple", place - rt::kRight), Lay("weapon_axe", place), Lay("hat_hood", place + rt::kRight);
  player.WalkTo(place, 0.2f);
  ThrowOut(player, "weapon_club");
  Wait(1.5f);
  EXPECT_EQ(player.Has("weapon_axe"), 1);
}

TEST_F(Pickups, ThrownOutItemsStayWhileHeroFetchesItemBesideThem) {
  Player& player = PlayArmed({",,,,,,", "@,,,,,", ",,,,,,"});
  FillBackpack(player);
  const int clubs = player.Has("weapon_club");
  const Vec3 place = player.position() + rt::kRight * 2.4f;
  Lay("weapon_axe", place);
  player.Face(place);
  for (int i = 0; i < 3; ++i) ThrowOut(player, "weapon_club"), Wait(0.5f);
  Wait(1);
  player.WalkTo(place, 0.2f);
  Wait(1);
  EXPECT_EQ(player.Has("weapon_axe"), 1);
  EXPECT_EQ(player.Has("weapon_club"), clubs - 3);
  player.Click(player.PlaceOf(player.Nearest("locobj_drop")));
  Wait(1);
  EXPECT_GT(player.Has("weapon_club"), clubs - 3);
}

TEST_F(Pickups, ThrownOutItemStaysInReachUntilHeroStopsAtIt) {
  Player& player = PlayArmed({"#####", "##@##", "#####"});
  Give(player, "hat_hood");
  for (int round = 0; round < 5; ++round) {
    SCOPED_TRACE(round);
    ThrowOut(player, "hat_hood");
    Wait(2);
    EXPECT_EQ(player.Has("hat_hood"), 0);
    if (round == 4) {
      App::SaveGame();
      Restart(machine());
      player.Press("_Single/Slot0");
      UntilShown();
      Wait(1);
      EXPECT_EQ(player.Has("hat_hood"), 0);
    }
    const Vec3 hood = player.PlaceOf(player.Nearest("locobj_drop"));
    const Vec3 step = hood - player.position();
    player.Run({step.x, step.z}, 0.1f + step.Length() / 5);
    Wait(1);
    ASSERT_EQ(player.Has("hat_hood"), 1);
  }
}

TEST_F(Pickups, HeroCanReturnForItemThatHeHasThrownOut) {
  Player& player = PlayArmed({"#########", "@,,,,,,,,", "#########"});
  const Vec3 start = player.position();
  FillBackpack(player);
  const int clubs = player.Has("weapon_club");
  Lay("weapon_axe", start + rt::kRight * 8);
  player.Run({1, 0}, 0.05f);
  ThrowOut(player, "weapon_club");
  Wait(1.5f);
  player.WalkTo(start + rt::kRight * 8);
  EXPECT_EQ(player.Has("weapon_axe"), 1);
  EXPECT_EQ(player.Has("weapon_club"), clubs - 1);

  ThrowOut(player, "weapon_axe");
  Wait(1.5f);
  player.Run({-1, 0}, 2.5f);
  EXPECT_EQ(player.Has("weapon_axe"), 0);
  EXPECT_EQ(player.Has("weapon_club"), clubs);
}

TEST_F(Pickups, FriendGetsAtOnceWhatIsThrownToHim) {
  auto players = PlayOnline(Meadow({",,,,,,", ",,@,,,", ",,,,,,"}), 2);
  line(1).delay = 0.1;
  players[1]->WalkTo(players[0]->position() + rt::kRight * 2, 0.3f);
  Give(*players[0], "hat_hood");
  for (int thrower : {0, 1, 0}) {
    Player &from = *players[thrower], &to = *players[1 - thrower];
    from.Face(to.position());
    Wait(0.5f);
    ThrowOut(from, "hat_hood");
    Wait(2);
    EXPECT_EQ(from.Has("hat_hood"), 0);
    EXPECT_EQ(to.Has("hat_hood"), 1);
  }
}

TEST_P(HeroWithEachDevice, DigsForThreeSecondsUnlessDisturbed) {
  Player& player = PlayArmed({"@,,"}, GetParam());
  player.Tap(ControlType::Dig);
  Wait(2.7f);
  machine().Picture("digging");
  Hit(player, 1);
  Wait(1);
  EXPECT_EQ(machine().Heard(TQEventType::A2A_Dig), 0);

  player.Tap(ControlType::Dig);
  Wait(2);
  player.Tap(ControlType::Dig);  // more haste, the same speed
  Wait(1.2f);
  EXPECT_EQ(machine().Heard(TQEventType::A2A_Dig), 1);
  EXPECT_EQ(StateOf(player), State::Idle);
}

TEST_F(Interaction, DiggingHeroTurnsToNearbyTreasure) {
  Player& player = Play(Place(R"("rows": ["######", "#@,,,#", "#,,T,#", "#,,,,#", "######"],
                                 "legend": {"T": {"id": "cross", "item": "inter_treasure"}})"));
  const Vec3 cross = Where("cross");
  player.WalkTo(cross - rt::kRight * 1.4f, 0.1f);
  player.Run({-1, 0}, 0.03f);  // its back to it
  Wait(0.3f);
  player.Tap(ControlType::Dig);
  Wait(1);
  EXPECT_LT(rt::DegreesBetween(HeroOf(player).transform().forward(), cross - player.position()), 10);
  Wait(2.4f);
  EXPECT_TRUE(App::game()->location()->GetBehavior<location::Interactable_Treasure>("cross")->digged());
}

TEST_F(Interaction, HeroWalksToMiddleClickedTreasureAndDigs) {
  Player& player = PlayArmed({",,,,,,", "@,,,,,", ",,,,,,"}, Hands::Mouse,
                             R"(, "objects": [{"id": "cross", "item": "inter_treasure", "position": [9, 0, 5]}])");
  const Vec3 pixel = HeroOf(player).parts().body.camera->camera().WorldToScreen(Where("cross"));
  machine().mouse().Click({pixel.x, pixel.y}, SDL_BUTTON_MIDDLE);
  Wait(6);
  EXPECT_TRUE(App::game()->location()->GetBehavior<location::Interactable_Treasure>("cross")->digged());
}

TEST_P(HeroWithEachDevice, CarriesKegAndPutsItDown) {
  Player& player = PlayArmed({",,,,,", "@,k,,", ",,,,d"}, GetParam());
  player.Use("k");
  Frames(3);
  ASSERT_TRUE(HeroOf(player).isCarrying());
  EXPECT_EQ(Shown("weapon_shovel"), 0);

  player.WalkTo(player.PlaceOf("d") + Vec3{-1.2f, 0, 1.2f});
  Wait(0.3f);
  machine().Picture("carrying");
  int requests = 0;
  AnimatorState::onCoopNewState().Add(&HeroOf(player), [&](auto&, auto) { ++requests; });
  Wait(0.5f);
  EXPECT_EQ(requests, 0);
  AnimatorState::onCoopNewState().Remove(&HeroOf(player));

  player.Run({-1, 0}, 0.5f);
  player.Tap(ControlType::Action);
  Wait(1.5f);
  EXPECT_FALSE(HeroOf(player).isCarrying() || App::game()->IsInHand("k"));
  EXPECT_LT(rt::Distance(player.PlaceOf("k"), player.position()), 1.6f);
  EXPECT_NEAR(player.PlaceOf("k").y, 0, 0.1f);
  EXPECT_EQ(Shown("weapon_shovel"), 1);
}

// At whatever moment the direction is let go, he stands.
TEST_F(Interaction, HeroLiftingKegWhileRunningStopsOnKeyRelease) {
  Player& player = PlayArmed({",,,,,,,,", "@,,k,,,,", ",,,,,,,,"});
  const Vec3 home = player.position(), keg = Where("k");
  for (int heldFrames = 1; heldFrames < 16; ++heldFrames) {
    player.Steer({1, 0});
    Until(
        "the keg's prompt", [&] { return HeroOf(player).parts().interactions.current(); }, 3);
    player.Tap(ControlType::Action);
    Frames(heldFrames);
    player.Steer({});
    Wait(0.5f);
    EXPECT_EQ(StateOf(player), State::Idle) << heldFrames;
    ASSERT_TRUE(HeroOf(player).isCarrying()) << heldFrames;
    player.Tap(ControlType::Action);
    Wait(0.5f);
    TQEvents::SendM2A_Transform("k", game::Transformation(keg, {}));
    TQEvents::SendM2A_Transform(player.heroID(), game::Transformation(home, {}));
    Wait(0.2f);
  }
}

TEST_F(Interaction, DoubleTapPicksUpOrPutsDownKegButNotBoth) {
  Player& player = PlayArmed({",,,,,,,", ",k,,@,,", ",,,,,,,"});
  auto tapTwice = [&] {
    for (int taps = 0; taps < 2; ++taps) player.Tap(ControlType::Action), Wait(0.2f);
    Wait(0.6f);
  };
  Give(player, "item_defense_crossbow");
  player.Run({1, 0}, 0.1f);
  player.Tap(ControlType::QuickPanel1);
  Wait(0.4f);
  tapTwice();
  EXPECT_EQ(HealthOf(player.Nearest("hp_defense_crossbow")), 100) << "nobody strikes what he has just built";
  player.Approach("k");
  for (bool carries : {true, false}) {
    tapTwice();
    EXPECT_EQ(HeroOf(player).isCarrying(), carries);
  }
  player.Approach("k");
  bool lifted = false, putDown = false;
  for (int taps = 0; taps < 8; ++taps) {
    player.Tap(ControlType::Action);
    Wait(0.2f);
    lifted |= HeroOf(player).isCarrying();
    putDown |= lifted && !HeroOf(player).isCarrying();
  }
  EXPECT_TRUE(putDown) << "who hammers on gets it out of his hands";
}

TEST_F(Interaction, HandsAreFreeAfterCarriedBombExplodes) {
  Player& player = PlayArmed({"@,k"});
  Give(player, "item_bomb");
  player.hero().SetHealth(1000);
  player.Tap(ControlType::QuickPanel1);
  Until(
      "the bomb in the hero's hands", [&] { return HeroOf(player).isCarrying(); }, 1);
  TQEvents::SendA2A_Hit({}, {App::game()->InHand(player.heroID()), DamageType::Fire, 10});
  Until(
      "the bomb to explode", [&] { return !HeroOf(player).isCarrying(); }, 5);
  Wait(1);
  EXPECT_FALSE(App::game()->IsInHand(player.heroID()));
  EXPECT_EQ(HeroOf(player).parts().animation.tag(), AnimationType::idle);
  EXPECT_EQ(Shown("weapon_shovel"), 1);
}

TEST_F(Interaction, KegIsDroppedWhenItsCarrierLeavesGame) {
  std::vector<Player*> players = PlayOnCouch(Meadow({"@,k", "@,,"}), 2);
  players[0]->Use("k");
  Frames(3);
  rt::Destroy(&HeroOf(*players[0]).object());
  Frames(3);
  EXPECT_TRUE(GameItemObject::GetByLOID("k"));
  EXPECT_FALSE(App::game()->IsInHand("k"));
}

TEST_P(HeroWithEachDevice, PushesAndPullsBlock) {
  Player& player = PlayArmed({",,,,,", "@,b,,", ",,,,,"}, GetParam());
  Vec3 start = Where("b");
  player.WalkTo(start - rt::kRight * 1.5f, 0.2f);  // behind it, not at its corner
  player.Use("b");
  Frames(3);
  ASSERT_EQ(StateOf(player), State::PushPull);

  player.Run({1, 0}, 1);
  machine().Picture("pushing");
  EXPECT_NEAR(Where("b").x - start.x, 1.5f, 0.3f);
  player.Steer({-1, 0});
  Wait(2);
  EXPECT_EQ(HeroOf(player).parts().animation.tag(), AnimationType::runPull);
  player.Steer({});
  Frames(3);
  EXPECT_NEAR(Where("b").x - start.x, -1.6f, 0.4f);
  EXPECT_NEAR(Where("b").z, start.z, 0.1f);

  player.Tap(ControlType::Action);
  Frames(3);
  EXPECT_EQ(StateOf(player), State::Idle);
  EXPECT_FALSE(App::game()->IsInHand("b"));
}

TEST_F(Interaction, BlockIsPushedAsFarAsClicked) {
  Player& player = PlayArmed({"@,b,,,"});
  const float start = Where("b").x;
  player.Use("b");
  Frames(3);
  HeroOf(player).MoveTo(player.position() + Vec3{1.5f, 0, 0}, false);
  Wait(3);
  EXPECT_NEAR(Where("b").x - start, 1.5f, 0.3f);
  EXPECT_EQ(StateOf(player), State::PushPull) << "it keeps hold";
}

TEST_F(Interaction, PressDuringGrabNeverLeavesBlockStuckToHero) {
  Player& player = PlayArmed({"@,,b,,,"});
  const Vec3 home = player.position();
  for (int frames = 0; frames < 4; ++frames) {
    const int asked = machine().Heard(TQEventType::A2M_TakeToHand);
    HeroOf(player).MoveToAction(*GameItemObject::GetByLOID("b"));
    Until(
        "the hero to reach for the block", [&] { return machine().Heard(TQEventType::A2M_TakeToHand) > asked; }, 4);
    Frames(frames);
    player.Tap(ControlType::Action);
    Wait(0.5f);
    EXPECT_EQ(App::game()->IsInHand("b"), StateOf(player) == State::PushPull) << frames;
    HeroOf(player).Stop();
    TQEvents::SendM2A_Transform(player.heroID(), game::Transformation(home, {}));
    Wait(0.5f);
    EXPECT_FALSE(App::game()->IsInHand("b")) << frames;
  }
}

TEST_F(Interaction, BlockIsReleasedWhenItsPusherDies) {
  Player& player = PlayArmed({"@,b,,"});
  player.Use("b");
  Frames(3);
  ASSERT_TRUE(App::game()->IsInHand("b"));
  Hit(player, 1e6f);
  Frames(3);
  EXPECT_FALSE(App::game()->IsInHand("b"));
}

class Building : public HeroTest {
 protected:
  // It stands before the crate, with a barricade in its hands and no room for it.
  Player& Blocked() {
    Player& player = PlayArmed({",,,,", "@,x,", ",,,,"});
    Give(player, "item_defense_barricade");
    player.Run({1, 0}, 0.7f);
    player.Tap(ControlType::QuickPanel1);
    Wait(0.4f);
    machine().Picture("blocked");
    EXPECT_TRUE(HeroOf(player).isCarrying());
    EXPECT_EQ(player.Has("item_defense_barricade"), 0);
    return player;
  }
};

TEST_F(Building, WallCanBePlacedOnceCrateIsSmashed) {
  Player& player = Blocked();
  TQEvents::SendA2A_Hit({}, {"x", DamageType::Hit, 1000});
  Wait(2);
  machine().Picture("free");
  player.Tap(ControlType::Action);
  Wait(0.3f);
  EXPECT_FALSE(HeroOf(player).isCarrying());
  EXPECT_NEAR(player.PlaceOf(player.Nearest("hp_defense_barricade")).x - player.position().x, 1.3f, 0.1f);
  EXPECT_EQ(Shown("_PlaceChecker"), 0);
}

TEST_F(Building, UnplaceableWallReturnsToBackpackAndFreesHands) {
  Player& player = Blocked();
  for (auto key : {ControlType::Action, ControlType::Block, ControlType::Dig}) {
    player.Tap(key);
    Wait(0.5f);
    EXPECT_FALSE(HeroOf(player).isCarrying());
    EXPECT_EQ(player.Has("item_defense_barricade"), 1);
    EXPECT_EQ(Shown("_PlaceChecker"), 0);
    HeroOf(player).Stop();
    player.Tap(ControlType::QuickPanel1);
    Wait(0.5f);
    EXPECT_TRUE(HeroOf(player).isCarrying());
  }
  while (player.hero().backpack().HasEmptySlot()) Give(player, "weapon_club");
  player.Tap(ControlType::Action);
  Wait(1);
  EXPECT_FALSE(HeroOf(player).isCarrying());
  EXPECT_EQ(player.Has("item_defense_barricade"), 0);
  const std::string drop = player.Nearest("locobj_drop");
  EXPECT_LT(Distance(player.PlaceOf(drop), player.position()), 2) << "a full backpack leaves it at his feet";

  for (int blows = 0; blows < 4; ++blows) player.Tap(ControlType::Action), Wait(0.7f);
  EXPECT_FALSE(player.Alive("x")) << "he can strike his way out";
}

TEST_F(Building, HeroWithUnplaceableWallCanStillStop) {
  Player& player = Blocked();
  player.Steer({1, 0});
  player.Hold(ControlType::Block);
  Frames(3);
  player.Steer({});
  Wait(0.2f);
  EXPECT_FALSE(HeroOf(player).parts().movement.isSteered());
}

TEST_F(Building, UnplaceableWallReturnsToBackpackAfterDeath) {
  Player& player = Blocked();
  Hit(player, 1e6f);
  EXPECT_FALSE(HeroOf(player).isCarrying());
  App::game()->ResurrectHero(player.heroID());
  Frames(3);
  EXPECT_EQ(player.Has("item_defense_barricade"), 1);
}

TEST_F(Building, GreenPlacementFrameShowsThroughScenery) {
  Player& player = PlayArmed({",,,,", "@,,,", ",,,,"}, Hands::Keyboard, R"(, "objects": [
    {"name": "Screen", "position": [6, 0.7, 3.6], "MeshRenderer": {"_Materials": ["Materials/scenery"],
     "_Mesh": {"parts": [{"shape": "Box", "size": [8, 1.4, 0.1], "color": "#808080"}]}}}])");
  Give(player, "item_defense_barricade");
  player.Run({1, 0}, 0.3f);
  player.Tap(ControlType::QuickPanel1);
  Wait(1);
  machine().SetScreen(640, 360);
  machine().OpenScreen();
  machine().Picture("hidden");
  const Vec3 bar =
      HeroOf(player).parts().body.camera->camera().WorldToScreen(player.position() + Vec3{1.3f, 0.07f, -0.75f});
  const rt::Color color = rt::Graphics::Screenshot(640)->Pixel(int(bar.x), int(bar.y));
  EXPECT_GT(color.g, std::max(color.r, color.b) + 0.15f) << color.r << " " << color.g << " " << color.b;
}

TEST_F(Building, NothingCanBeBuiltWhileFallingIntoPit) {
  Player& player = PlayArmed({"@,    ", ",,    ", ",,    "});
  Give(player, "item_defense_barricade");
  player.Tap(ControlType::QuickPanel1);
  Wait(0.3f);
  HeroOf(player)._MaxPlaceDistance = 1;  // as if pictures came faster, and it fell less far between two
  player.Steer({1, 0});
  Until(
      "the hero's death", [&] { return !player.hero().alive(); }, 6);
  Frames(3);
  App::game()->ResurrectHero(player.heroID());
  Frames(3);
  EXPECT_EQ(player.Has("item_defense_barricade"), 1);
}

TEST_F(Building, UnplaceableWallReturnsToBackpackOnLeaving) {
  Player& player = Blocked();
  LeaveAndReturn();
  EXPECT_EQ(player.Has("item_defense_barricade"), 1);
}

// As when a friend lights a brazier meanwhile.
TEST_F(Building, WallInHandsIsSaved) {
  using enum gameitem::Hero::BackpackType;
  Player& player = Blocked();
  for (auto home : {Backpack, CampChest}) {
    App::SaveGame();
    EXPECT_TRUE(HeroOf(player).isCarrying());
    Restart(machine());
    player.Press("_Single/Slot0");
    UntilShown();
    EXPECT_EQ(player.hero().GetBackpack(home)->GetAmount("item_defense_barricade"), 1) << int(home);
    if (home == CampChest) break;
    player.Tap(ControlType::QuickPanel1);
    Wait(0.4f);
    while (player.hero().backpack().HasEmptySlot()) Give(player, "weapon_club");
  }
}

class Prompts : public HeroTest {
 protected:
  // Beside the chest, which shows its prompt.
  Player& AtTheChest() {
    Player& player = PlayArmed({",,,,,", "@,c,w", ",,,,,"});
    player.Run({1, 0}, 1.2f);
    EXPECT_TRUE(Thing("c").selected());
    return player;
  }
  static HeroInteractionObject& Thing(std::string_view loid) {
    return *GameItemObject::GetByLOID<HeroInteractionObject>(loid);
  }
};

TEST_F(Prompts, DisappearWhenHeroDies) {
  Hit(AtTheChest(), 1e6f);
  Wait(0.5f);
  EXPECT_FALSE(Thing("c").selected());
}

TEST_F(Prompts, OpenDoorShowsNone) {
  Player& player = PlayArmed({",,,,,", ",,@,,", ",,,,,"}, Hands::Keyboard,
                             R"(, "objects": [{"id": "door", "item": "inter_house_door", "position": [7, 0, 6.4]}])");
  player.Use("door");
  Wait(0.5f);
  EXPECT_FALSE(Thing("door").selected());
  EXPECT_EQ(Shown("ActionSign"), 0);
  player.Run({0, -1}, 0.8f);
  player.Approach("door");  // it has shut behind him
}

// Each covers the other thing from where the picture is taken.
TEST_F(Prompts, BrokenCageDoesNotBlockClicks) {
  Player& player = PlayArmed({",,,,,", ",,,,,", "@,,,,"}, Hands::Mouse, R"(, "objects": [
    {"id": "c", "item": "inter_chest", "position": [9, 0, 6.2]}, {"id": "cage", "item": "inter_cage", "position": [9, 0, 5]}])");
  TQEvents::SendM2M_SMSetState("cage", "broken");
  Frames(3);
  player.Click(Where("c") + Vec3{0, 0.3f, 0});
  Until(
      "the chest to be used", [&] { return machine().Heard(TQEventType::M2A_Interacted, "c") > 0; }, 5);
}

TEST_F(Prompts, BlotterCanBeClickedAtItsEdge) {
  Player& player = PlayArmed({",,,,,", ",,,,,", ",,,,,", "@,,,,"}, Hands::Mouse, R"(, "objects": [
    {"name": "Blotter", "template": "Scenery/Fen/blotter", "position": [9, 0, 7.3]},
    {"id": "n", "item": "inter_blotter", "position": [9, 0, 6]}])");
  player.Click({9.8f, 1.2f, 7.3f});
  Until(
      "the letter to be used", [&] { return machine().Heard(TQEventType::M2A_Interacted, "n") > 0; }, 6);
}

// The stall stands in a hole of the navigation mesh, with its keeper beside it.
TEST_F(Prompts, MarketStallBehindMerchantIsReachableFromAllSides) {
  Player& player = PlayArmed({",,,,,,,,", ",,,,,,,,", ",,,,,,,,", ",,,@,,,,", ",,,,,,,,", ",,,,,,,,", ",,,,,,,,"},
                             Hands::Mouse, R"(, "objects": [
    {"id": "stall", "item": "inter_stall_worker", "position": [6.5, 0, 9], "rotation": [0, 165, 0]},
    {"id": "tace", "item": "inter_tace", "position": [9, 0, 8.6], "rotation": [0, 170, 0]},
    {"id": "storage", "item": "inter_camp_chest", "position": [11.3, 0, 9.2], "rotation": [0, 180, 0]}])");
  for (int angle = 0; angle < 360; angle += 10) {
    const Vec3 from = Vec3{9, 0, 9} + rt::Quat::Euler(0, float(angle), 0) * Vec3{0, 0, 6};
    TQEvents::SendM2A_Transform(player.heroID(), game::Transformation(from, {}));
    Wait(0.5f);
    const std::size_t before = machine().eventCount();
    HeroOf(player).MoveToAction(Thing("stall"));
    Wait(5);
    EXPECT_EQ(machine().Heard(TQEventType::M2A_Interacted, "stall", before), 1) << angle;
    player.Tap(ControlType::Cancel);
    Wait(0.5f);
  }
}

TEST_F(Prompts, DisappearWhenHeroIsSentToAnotherObject) {
  Player& player = AtTheChest();
  TQEvents::SendM2A_Transform("w", game::Transformation(player.position() + Vec3{0, 0, 1.4f}, {}));
  Wait(0.2f);
  ASSERT_TRUE(Thing("c").selected());
  HeroOf(player).MoveToAction(Thing("w"));
  Wait(0.5f);
  ASSERT_EQ(machine().Heard(TQEventType::A2M_Interact, player.heroID()), 1);
  player.Run({-1, 0}, 1);
  EXPECT_FALSE(Thing("c").selected());
}

}  // namespace hero_test
