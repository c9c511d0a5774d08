// The scene's side of an interaction, driven by the events that a hero or a quest would send.

#include "game/events/items.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "game/location/state_machines.h"
#include "runtime/render/renderer.h"
#include "runtime/scene/world.h"
#include "runtime/tree/behavior_tree.h"
#include "runtime/ui/text.h"
#include "shell/client_events.h"
#include "stage/shop_params.h"
#include "stage/signs.h"
#include "things_kit.h"
#include "world/drops/drop_object.h"
#include "world/interaction/hio_kinds.h"
#include "world/interaction/hio_npc.h"
#include "world/interaction/hio_state_machine.h"

namespace things_test {
namespace {

using Interaction = ThingsTest;

TEST_F(Interaction, PromptShowsProgressOfWorkingHero) {
  Play(Yard("..l", R"("l": {"id": "lever", "item": "inter_lever"})"));
  auto& lever = The("lever");
  EXPECT_EQ(Count("ActionSign"), 0);

  TQEvents::SendM2A_InteractionProgress("lever", {"guest", 70});
  TQEvents::SendM2A_OnInteraction("lever", heroID());
  TQEvents::SendM2A_InteractionProgress("lever", {heroID(), 20});
  Frames(2);
  EXPECT_FLOAT_EQ(lever.interactionProgress(), 0.2f) << "the first hero's, though it came second";

  TQEvents::SendM2A_Interacted("lever", heroID());
  Frames(2);
  EXPECT_FLOAT_EQ(lever.interactionProgress(), 0.7f);
  EXPECT_EQ(Count("ActionSign"), 1) << "the guest is still at work";

  lever.SelectForInteraction(true);
  TQEvents::SendM2A_Interacted("lever", "guest");
  Frames(2);
  EXPECT_FALSE(lever.onInteraction());
  TQEvents::SendM2A_InteractionStopped("lever", "nobody");
  Frames(2);
  EXPECT_EQ(Count("ActionSign"), 1) << "it is still chosen";

  lever.SelectForInteraction(false);
  Frames(2);
  EXPECT_EQ(Count("ActionSign"), 0);
}

TEST_F(Interaction, PromptCoversNoHeroBehindObject) {
  kit::Player& player = Play(Yard("..l..", R"("l": {"id": "lever", "item": "inter_lever"})"));
  auto prompt = [&](Vec3 side) {
    player.WalkTo(At("lever") + side, 0.2f);
    player.Face("lever");
    Wait(0.3f);
    EXPECT_EQ(Count("ActionSign"), 1);
    for (auto* sign : rt::World::current().All<ui::ActionSign>())
      if (sign->object().activeInHierarchy()) return sign->transform().position();
    return Vec3();
  };
  const Vec3 before = prompt({0, 0, -1}), behind = prompt({0, 0, 1});
  constexpr float kHero = 1.6f;
  EXPECT_LT(before.y, At("lever").y + 2) << "it hangs by its thing";
  EXPECT_GT(behind.y, player.position().y + kHero + 0.5f) << "over the head of who is seen above the thing";
}

TEST_F(Interaction, UsedObjectsLookUsedOnNextVisit) {
  Play(Yard("..clgd", R"("c": {"id": "chest", "item": "inter_chest"}, "l": {"id": "lever", "item": "inter_lever"},
                         "g": {"id": "gate", "item": "inter_gate"}, "d": {"id": "door", "item": "inter_door"})",
            "way:\n  wait used lever\n  state gate = open\n"));
  auto look = [] {
    return std::tuple(PartOf("chest", "Model/Lid").transform().up().y < 0, The("chest").availableForInteraction(),
                      The<HIO_StateMachine>("lever").currentState(), PartOf("gate", "Bar").activeSelf(),
                      PartOf("gate", "Grate").transform().position().y < -2, PartOf("door", "Bar").activeSelf());
  };
  EXPECT_EQ(look(), std::tuple(false, true, "0", true, false, true));

  for (const char* loid : {"chest", "lever", "door"}) TQEvents::SendA2M_Interact(heroID(), loid);
  Wait(2);
  auto used = std::tuple(true, false, "1", false, true, false);
  EXPECT_EQ(look(), used);
  LeaveAndReturn();
  EXPECT_EQ(look(), used);
}

TEST_F(Interaction, ClickOnMarkOverNpcBeginsDialogue) {
  kit::Player& player =
      Play(Yard("....o", R"("o": {"id": "odo", "item": "inter_odo"})", "news:\n  talk odo !\n    npc: Hello.\n"),
           kit::Hands::Mouse);
  Until("the mark", [&] { return Count("NewQuestSign") == 1; });
  player.Press("WorldCanvas/NewQuestSign/Point/Mark");
  Until(
      "a dialogue", [] { return App::game()->onDialog(); }, 4);
}

TEST_F(Interaction, MarkAppearsOverNpcWithNewDialogue) {
  Play(Yard("..o", R"("o": {"id": "odo", "item": "inter_odo"})", "news:\n  sleep 1\n  talk odo !\n    npc: Hello.\n"));
  auto& odo = The<HIO_NPC>("odo");
  Until("the villager to have news", [&] { return odo.needInteraction(); });
  EXPECT_EQ(Count("NewQuestSign"), 1);
  odo.SelectForInteraction(true);
  EXPECT_EQ(std::pair(Count("NewQuestSign"), Count("TalkSign")), std::pair(0, 1));
  odo.SelectForInteraction(false);
  EXPECT_EQ(Count("NewQuestSign"), 1);

  odo.Face(-rt::kForward);
  Wait(0.5f);
  EXPECT_NEAR(odo.transform().forward().z, -1, 1e-3);
  TQEvents::SendM2A_DialogEnd("node", "odo");
  Wait(0.6f);
  EXPECT_NEAR(odo.transform().forward().z, 1, 1e-3);

  TQEvents::SendA2M_Interact(heroID(), "odo");
  Until(
      "a dialogue", [] { return App::game()->onDialog(); }, 1);
  EXPECT_EQ(Count("NewQuestSign"), 0);
}

TEST_F(Interaction, MarkOverNpcDisappearsWithoutNewDialogue) {
  Play(Yard("..o", R"("o": {"id": "odo", "item": "inter_odo"})",
            "news:\n  talk odo !\n    npc: Hello.\n"
            "more:\n  wait event more\n  talk odo !\n    npc: Listen.\n"
            "late:\n  wait event late\n  mutter odo: Never mind.\n"));
  for (auto [event, marks] : {std::pair("more", 1), std::pair("late", 0)}) {
    TQEvents::SendM2M_QuestEvent(event);
    Wait(0.2f);
    EXPECT_EQ(Count("NewQuestSign"), marks) << event;
  }
}

TEST_F(Interaction, TalkPromptReturnsWhenNpcHasNewDialogue) {
  kit::Player& player = Play(Yard("....o", R"("o": {"id": "odo", "item": "inter_odo"})",
                                  "news:\n  talk odo\n    npc: Hello.\n  wait event more\n  mutter odo: And so on.\n"));
  const Vec3 start = player.position();
  player.Talk("odo");
  Wait(1.5f);
  EXPECT_EQ(Count("TalkSign"), 0);
  TQEvents::SendM2M_QuestEvent("more");
  Wait(0.2f);
  EXPECT_EQ(Count("TalkSign"), 1);
  player.WalkTo(start);
  EXPECT_EQ(Count("TalkSign"), 0);
}

TEST_F(Interaction, ShopAndStorageOpenOnlyForLocalHero) {
  kit::Player& player = Play(Yard("..s.c", R"("s": {"id": "shop", "item": "inter_stall_smith"},
                        "c": {"id": "storage", "item": "inter_camp_chest"})"));
  ClientEvents::Subscribe("test", {"open_shop", "open_storage"});
  auto opened = [&](const char* loid, const std::string& actor) {
    TQEvents::SendM2A_Interacted(loid, actor);
    Wait(0.6f);
    std::string what;
    ClientEvents::PopEvents("test", "open_storage", [&](const rt::Value& data) { what += data.text(); });
    ClientEvents::PopEvents("test", "open_shop", [&](const rt::Value& data) {
      auto shop = data.Shared<ui::ShopParams>();
      what += fmt::format("{} {} {} {}", shop->shopName, shop->npcID, shop->allowUpgrade, shop->heroID);
    });
    return what;
  };
  EXPECT_EQ(opened("shop", "stranger") + opened("storage", "stranger"), "");

  ClientEvents::SendEvent("storage_closed");  // another chest's
  EXPECT_EQ(opened("storage", heroID()), heroID());
  EXPECT_LT(PartOf("storage", "Model/Lid").transform().up().y, 0);
  player.Tap(ControlType::Cancel);
  Wait(1);
  EXPECT_GT(PartOf("storage", "Model/Lid").transform().up().y, 0.99f);
  EXPECT_EQ(opened("shop", heroID()), "smith shop true " + heroID());
}

TEST_F(Interaction, TwoStorageUpgradesShowOneEffect) {
  Play(Yard("..c", R"("c": {"id": "storage", "item": "inter_camp_chest"})"));
  App::game()->firstHero()->SetUpgradeIndex("CampChest", 2);
  for (int i = 0; i < 2; ++i) TQEvents::SendA2A_ItemUpgraded(heroID(), {heroID(), "CampChest"});
  Frames(2);
  EXPECT_FALSE(PartOf("storage", "Level2").activeSelf());
  EXPECT_TRUE(PartOf("storage", "Level3").activeSelf());
  EXPECT_EQ(Count("thing_gleams"), 1);
}

TEST_F(Interaction, HouseDoorClosesWhenNobodyIsNear) {
  Play(Yard("...d", R"("d": {"id": "door", "item": "inter_house_door"})"));
  rt::Transform& guest = Puppet("hero_incognito", "guest", At("door") - rt::kForward);
  Frames(2);
  TQEvents::SendM2A_Interacted("door", "guest");
  Wait(1);
  EXPECT_FALSE(PartOf("door", "Bar").activeSelf());
  guest.SetPosition(At("door") - rt::kRight * 4);
  Frames(3);
  EXPECT_TRUE(PartOf("door", "Bar").activeSelf());
}

TEST_F(Interaction, WispRunsItsBehaviourTree) {
  AddFile("wisp.tree", "var seen bool\nSet $seen true\n");
  Play(Yard("..w",
            R"("w": {"id": "wisp", "item": "inter_wisp", "rpg.gameobject.HIO_BehaviorTree": {"_Behavior": "wisp"}})"));
  auto* tree = The("wisp").Get<rt::BehaviorTree>();
  ASSERT_TRUE(tree);
  EXPECT_TRUE(tree->isCompleted());
}

TEST_F(Interaction, DepositYieldsNoMoreThanItHas) {
  Play(Yard("..d", R"("d": {"id": "ore", "item": "inter_deposit"})"));
  rt::Ref ore = &The<HIO_GameResource>("ore");
  for (auto [power, units] : {std::pair{-1.0f, 0}, {0.75f, 0}, {0.75f, 1}, {0.5f, 1}, {1e30f, 1}, {5.0f, 0}})
    EXPECT_EQ(ore->Mine(power), units) << power;
  Frames();
  EXPECT_FALSE(ore);
  EXPECT_EQ(Count("pebbles"), 1);
}

TEST_F(Interaction, DropShowsItemAndAmountUntilPicked) {
  Play(
      Yard("..a.b", R"("a": {"id": "one", "lies": "item_wood"}, "b": {"id": "five", "lies": "item_sc", "amount": 5})"));
  rt::Ref one = &The<DropObject>("one"), five = &The<DropObject>("five");
  rt::Ref<rt::Text> label = five->_AmountText;
  EXPECT_FALSE(one->_AmountText->isRunning());
  EXPECT_TRUE(label->isRunning());
  EXPECT_EQ(label->text(), "5");
  EXPECT_TRUE(dynamic_cast<rt::SpriteRenderer&>(*one->_IconRenderer)._Sprite);

  five->transform().SetPosition(At("five") + rt::kUp);
  Frames();
  EXPECT_EQ(label->transform().position(), five->_UIPoint->position());

  TQEvents::SendS2S_ItemPicked(heroID(), "five");
  Frames(2);
  EXPECT_TRUE(one && !five && !label);
  EXPECT_EQ(Count("item_picked"), 1);
}

TEST_F(Interaction, InvalidObjectSettingsAreReportedOnce) {
  Play(Yard("..sdpbt", R"("s": {"id": "s", "item": "inter_camp_chest", "rpg.gameobject.HIO_Storage": {"_Upgrades": []}},
    "d": {"id": "d", "item": "inter_deposit", "rpg.gameobject.HIO_GameResource": {"_MinePower": 0}},
    "p": {"id": "p", "item": "inter_plate", "rpg.gameobject.PlatformObject": {"_FlySpeed": 0}},
    "b": {"id": "b", "item": "inter_box"}, "t": {"id": "t", "item": "inter_train"})"));
  TQEvents::SendM2A_Interacted("s", heroID());
  EXPECT_EQ(The<HIO_GameResource>("d").Mine(1), 3);
  Carry("b", At("p") + rt::kRight * 0.5f);
  Wait(0.2f);
  EXPECT_EQ(At("b"), PartOf("p", "_LandingPoint").transform().position());
  EXPECT_EQ(TakeErrors().size(), 4u);
}

}  // namespace
}  // namespace things_test
