#include "engine/components/trigger_actions.h"
#include "game/events/fights.h"
#include "game/events/heroes.h"
#include "game/events/things.h"
#include "game/events/tq_event_names.h"
#include "hero_kit.h"
#include "shell/saves/saves.h"

namespace hero_test {

// The test runs as the master; `guest` has joined.
class HeroesOnline : public HeroTest {
 protected:
  Player& Begin(std::vector<std::string> rows, std::string_view more = {}) {
    std::vector<Player*> players = PlayOnline(Meadow(std::move(rows), more), 2);
    host = players[0];
    players[1]->fightsOnTheWay = false;
    Give(*players[1], "weapon_shovel");
    return *players[1];
  }

  Player* host = nullptr;
};

TEST_F(HeroesOnline, HostSeesGuestsMovementAndActions) {
  Player& guest = Begin({"@,,,", "@,,,"});
  Hero& copy = HeroOf(guest);
  EXPECT_FALSE(copy.isOwned() || copy._PickTriggerActions->isRunning() || copy._MeleeTriggerActions->isRunning());
  guest.Run({1, 0}, 1);
  Wait(0.5f);
  EXPECT_LT(rt::Distance(copy.transform().position(), guest.position()), 0.2f);

  guest.Tap(ControlType::Dig);
  Wait(0.5f);
  EXPECT_EQ(copy.parts().animation.tag(), AnimationType::dig);
  EXPECT_TRUE(copy._DigShovelPoint->child(0).object().activeSelf());

  guest.Tap(ControlType::Map);
  Wait(0.5f);
  machine().Picture("on_map");
  EXPECT_EQ(Shown("HeroSocialSign"), 1);
  guest.Tap(ControlType::Map);
  Wait(0.8f);
  EXPECT_EQ(Shown("HeroSocialSign"), 0);

  Hit(guest, 1e6f);
  Until(
      "the death to be shown", [&] { return machine().Heard(TQEventType::S2S_DeathShown, guest.heroID()) == 1; }, 6);
}

TEST_F(HeroesOnline, UnplaceableBarricadeReturnsToGuestsBackpack) {
  Player& guest = Begin({"@,,,,", "@,,x,", ",,,,,"});
  Give(guest, "item_defense_barricade");
  guest.WalkTo(guest.PlaceOf("x") - Vec3{2, 0, 0}, 0.3f);
  guest.Run({1, 0}, 0.5f);
  for (int times = 0; times < 2; ++times) {
    guest.Tap(ControlType::QuickPanel1);
    Wait(0.8f);
    EXPECT_TRUE(HeroOf(guest).isCarrying()) << "as the host sees him";
    guest.Tap(ControlType::Action);
    Wait(0.8f);
    EXPECT_FALSE(HeroOf(guest).isCarrying() || App::game()->IsInHand(guest.heroID()));
    EXPECT_EQ(guest.Do([&] { return guest.Has("item_defense_barricade"); }), 1);
  }
}

TEST_F(HeroesOnline, OpeningMapStopsHeroWalkingBehindShield) {
  Player& guest = Begin({"@,,,,,", "@,,,,,"});
  guest.Hold(ControlType::Block);
  guest.Steer({1, 0});
  Wait(0.5f);
  guest.Tap(ControlType::Map);
  Wait(0.2f);
  const Vec3 stood = guest.position();
  Wait(1);
  EXPECT_LT(rt::Distance(guest.position(), stood), 0.1f);
}

TEST_F(HeroesOnline, PotionInterruptsDanceOnEveryPeer) {
  Player& guest = Begin({"@,,,", "@,,,"});
  auto dances = [&](Player& onScreenOf) {
    return onScreenOf.Do([&] { return HeroOf(*host).parts().animation.tag() == rt::HashName("dance_hiphop"); });
  };
  TQEvents::SendA2A_Social(host->heroID(), {.gesture = "dance_hiphop"});
  Wait(1);
  EXPECT_TRUE(dances(*host) && dances(guest));
  host->Run({1, 0}, 0.5f);
  Wait(1);

  Give(*host, "item_potion_attack");
  const int slot = host->hero().backpack().GetSlotIndex("item_potion_attack");
  TQEvents::SendA2A_Social(host->heroID(), {.gesture = "dance_hiphop"});
  TQEvents::SendS2S_UsePotion(host->heroID(), {.slot = slot, .backpack = gameitem::Hero::BackpackType::Backpack});
  for (int frames = 0; frames < 30; ++frames) {  // he drinks, and forgets the dance
    Frames();
    EXPECT_FALSE(dances(*host) || dances(guest)) << frames;
  }
}

TEST_F(HeroesOnline, GuestCannotForceGesturesOnHostsHero) {
  Player& guest = Begin({"@,,,", "@,,,"});
  std::string hostID = host->heroID();
  Vec3 from = host->position();
  guest.Do([&] {
    TQEvents::SendA2A_Social(hostID, {.gesture = "sitting", .emoji = "sad"});
    TQEvents::SendA2A_Social(hostID, {.kicked = 91, .kicker = hostID});
  });
  Wait(0.6f);
  EXPECT_EQ(StateOf(*host), State::Idle);
  EXPECT_EQ(Shown("HeroSocialSign"), 0);
  EXPECT_LT(rt::Distance(host->position(), from), 0.01f);
  EXPECT_EQ(TakeErrors().size(), 2u) << "the log says who was refused";

  guest.WalkTo(from + Vec3{4, 0, 0});  // out of his way
  guest.Do([&] { TQEvents::SendA2A_Social(hostID, {.kicked = 91, .kicker = guest.heroID()}); });
  Wait(0.6f);
  EXPECT_NEAR(host->position().x - from.x, 2, 0.1f);
}

TEST_F(HeroesOnline, DuplicateSkillEventCreatesPetsOnlyOnce) {
  Player& guest = Begin({"@,,,", "@,,,"});
  Learn(guest, SkillType::UnleashHounds);
  Wait(0.5f);
  guest.Tap(ControlType::Skill1);
  guest.Do([&] { TQEvents::SendA2A_HeroSkillUsed(guest.heroID(), SkillType::UnleashHounds); });
  Wait(0.5f);
  auto pets = [] {
    return std::ranges::count(App::game()->location()->GetAllLocationObjects(), location::BehaviorType::Pet,
                              &location::LocationObject::behaviorType);
  };
  EXPECT_EQ(pets(), 2);
  EXPECT_EQ(guest.Do(pets), 2);
}

TEST_F(HeroesOnline, SpeedPotionShowsOnceOnEveryPeer) {
  Player& guest = Begin({"@,,,", "@,,,"});
  Give(guest, "item_potion_speed");
  guest.Tap(ControlType::QuickPanel1);
  Wait(1.5f);
  EXPECT_EQ(Shown("_Speed"), 1);
  EXPECT_EQ(Shown("HeroSkill_Speed"), 1);
  EXPECT_EQ(guest.Do([] { return Shown("HeroSkill_Speed"); }), 1);
}

TEST_F(HeroesOnline, GuestCanPushAndCarryDespiteSlowConnection) {
  Player& guest = Begin({"@,,k,,,", "@,b,,,,"});
  line(1).delay = 0.15;
  Vec3 start = guest.PlaceOf("b");
  guest.WalkTo(start - Vec3{1.5f, 0, 0}, 0.2f);
  guest.Use("b");
  Wait(0.5f);
  guest.Run({1, 0}, 2);
  Wait(1);
  EXPECT_EQ(StateOf(guest), State::PushPull);
  EXPECT_GT(Where("b").x - start.x, 2.5f);
  guest.Tap(ControlType::Action);
  Wait(1);
  EXPECT_EQ(HeroOf(guest).state(), State::Idle);

  guest.Use("k");
  Wait(1);
  EXPECT_TRUE(HeroOf(guest).isCarrying());
  guest.Run({1, 0}, 1);
  guest.Tap(ControlType::Action);
  Wait(2);
  EXPECT_FALSE(HeroOf(guest).isCarrying());
  EXPECT_LT(rt::Distance(host->PlaceOf("k"), guest.PlaceOf("k")), 0.2f);
}

TEST_F(HeroesOnline, GuestGetsNoPromptForThingsFriendCarries) {
  Player& guest = Begin({"@,k,,", "@,,,,"});
  host->Use("k");
  Wait(0.5f);
  guest.WalkTo(host->position() + HeroOf(*host).transform().forward() * 1.3f, 0.2f);
  guest.Face(host->heroID());
  guest.Do([&] {
    const auto* offered = HeroOf(guest).parts().interactions.current();
    EXPECT_NE(offered ? offered->loid() : "", "k");
  });
  host->Tap(ControlType::Action);
  Wait(1);
  guest.Use("k");
  EXPECT_TRUE(HeroOf(guest).isCarrying());
}

TEST_F(HeroesOnline, KegIsReleasedWhenGuestDiesWhilePickingItUp) {
  Player& guest = Begin({"@,,k,", "@,,,,"});
  line(1).delay = 0.15;
  guest.Approach("k");
  guest.Run({1, 0}, 0.3f);  // right up to it, or the press would first take him there
  guest.Tap(ControlType::Action);
  guest.Do([&] { TQEvents::SendA2A_Hit({}, {guest.heroID(), DamageType::Hit, 1e6f}); });
  Wait(1.5f);
  EXPECT_EQ(machine().Heard(TQEventType::M2A_TakenToHand), 1);
  EXPECT_FALSE(App::game()->IsInHand("k") || HeroOf(guest).isCarrying());
}

TEST_F(HeroesOnline, GuestsWallWithoutRotationIsSolid) {
  Player& guest = Begin({",,,,", "@,,,", "@,,,"});
  Give(guest, "item_defense_barricade");
  guest.Tap(ControlType::QuickPanel1);
  Wait(0.5f);
  Vec3 site = host->position() + Vec3{3, 0, 0};
  guest.Do([&] { TQEvents::SendA2M_PlaceFromHand(guest.heroID(), {game::Position(site), game::Rotation()}); });
  Wait(0.5f);
  host->Steer({1, 0});
  for (int i = 0; i < 45; ++i, Frames()) ASSERT_GT(rt::Distance(host->position(), site), 0.4f) << "it runs through it";
  host->Steer({});
  EXPECT_NEAR(host->position().y, 0, 0.1f);
}

TEST_F(HeroesOnline, CarriedWallReturnsToBackpackAfterLostConnection) {
  Player& guest = Begin({"@,,,", "@,,,"});
  for (Player* player : {host, &guest}) {
    Give(*player, "item_defense_barricade");
    player->Tap(ControlType::QuickPanel1);
  }
  Until("both heroes to hold a wall",
        [&] { return !host->Has("item_defense_barricade") && Shown("_PlaceChecker") == 2; });
  line(0).cut = true;
  for (Player* player : {host, &guest}) {
    player->Until("the message about the lost connection", [&] { return player->Sees("_DisconnectedWindow/Ok"); });
    player->Press("_DisconnectedWindow/Ok");
    player->Until("the main menu", &App::isInMainMenu);
    const int kept =
        player->Do([] { return App::LoadHeroFromSave(0)->backpack().GetAmount("item_defense_barricade"); });
    EXPECT_EQ(kept, 1) << (player == host ? "host" : "guest");
  }
}

TEST_F(HeroesOnline, PickedUpItemReturnsIfHostRefuses) {
  Player& guest = Begin({"@,,,,,", "@,,,,,"},
                        R"(, "objects": [{"id": "hammer", "lies": "item_quest_smithhammer", "position": [9, 0, 3]}])");
  App::game()->AddQuestItem("item_quest_smithhammer");  // the party has one already
  line(1).delay = 0.3;
  auto lies = [&] { return guest.Do([] { return GameItemObject::GetByLOID("hammer") != nullptr; }); };
  guest.WalkTo(guest.PlaceOf("hammer"));
  EXPECT_FALSE(lies());
  Until("the hammer to be back", lies, 2);
  for (int i = 0; i < 60; ++i, Frames()) ASSERT_TRUE(lies());
}

}  // namespace hero_test
