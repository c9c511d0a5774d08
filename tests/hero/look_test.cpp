#include "characters/hero/hero_avatar.h"
#include "data/game_item_manager.h"
#include "game/events/heroes.h"
#include "game/events/items.h"
#include "game/events/story.h"
#include "hero_kit.h"
#include "runtime/physics/collider.h"
#include "shell/client_events.h"
#include "shell/settings.h"

namespace hero_test {

using HeroLook = HeroTest;

TEST_F(HeroLook, ShowsEquippedGear) {
  Player& player = Play(Meadow({"@,,"}));
  gameitem::Hero& hero = player.hero();
  ClientEvents::Subscribe("test", {"appearGameHUD"});
  for (const char* itemID : {"weapon_shovel", "weapon_sword", "hat_helmet", "shield_02"}) Give(player, itemID);
  auto slotOf = [&](std::string_view itemID) {
    const auto& slots = hero.backpack().slots();
    return int(std::ranges::find_if(slots, [&](auto& slot) { return slot.item() && slot.item()->itemID() == itemID; }) -
               slots.begin());
  };
  hero.AddExperience(100000);
  Frames(3);
  ASSERT_TRUE(hero.EquipWeapon(slotOf("weapon_sword")) && hero.EquipHat(slotOf("hat_helmet")) &&
              hero.EquipShield(slotOf("shield_02")));
  player.Run({0, -1}, 0.3f);
  machine().Picture("dressed");
  EXPECT_EQ(std::vector({Shown("weapon_shovel"), Shown("weapon_sword"), Shown("hat_helmet"), Shown("shield_02"),
                         Shown("hair_1")}),
            std::vector({0, 1, 1, 1, 0}));
  int appeared = 0;
  ClientEvents::PopEvents("test", "appearGameHUD", [&](auto&) { ++appeared; });
  EXPECT_EQ(appeared, 1);

  ASSERT_TRUE(hero.UnequipHat() && hero.UnequipShield());
  Frames(3);
  EXPECT_EQ(std::vector({Shown("hat_helmet"), Shown("shield_02"), Shown("hair_1")}), std::vector({0, 0, 1}));
}

TEST_F(HeroLook, IsDressedInFirstFrameOfLocation) {
  Player& player = PlayArmed({"@,,"});
  App::LoadMap();
  UntilShown();
  App::LoadLevel(std::string(kPlace));
  Until("the first frame of the location", [&] { return player.isPlaying(); });
  EXPECT_EQ(Shown("weapon_shovel"), 1);
}

TEST_F(HeroLook, LargerBackpackIsVisible) {
  Player& player = PlayArmed({"@,,"});
  Give(player, "item_sc", 100000);
  for (const char* itemID : {"item_skin", "item_cloth", "item_leather"}) Give(player, itemID, 100);
  EXPECT_EQ(Shown("backpack_2"), 1);
  TQEvents::SendS2S_UpgradeItem(player.heroID(),
                                {player.heroID(), std::string(gameitem::Hero::BACKPACK_UPGRADE_PARAMETER_NAME)});
  Frames(5);
  EXPECT_EQ(std::vector({Shown("backpack_2"), Shown("backpack_3"), Shown("BackpackUpgrade")}), std::vector({0, 1, 1}));
}

TEST_F(HeroLook, AvatarShowsOnlyLatestOutfit) {
  PlayArmed({"@,,"});
  auto& avatar = rt::World::current().Create("Avatar").Add<HeroAvatar>();
  avatar.Setup("hat_hood", "weapon_axe", "shield_03", {.hair = 2}, 0);
  EXPECT_EQ(std::vector({Shown("hat_hood"), Shown("weapon_axe"), Shown("hair_3")}), std::vector({1, 1, 0}));
  avatar.Setup("", "weapon_club", "", {.hair = 3}, 7);
  EXPECT_EQ(std::vector({Shown("hat_hood"), Shown("weapon_club"), Shown("hair_4"), Shown("backpack_4")}),
            std::vector({0, 1, 1, 1}));
  EXPECT_TRUE(avatar.object().Find("Hips"));
  EXPECT_FALSE(avatar.object().GetInChildren<rt::Collider>());
  Frames(3);

  avatar._HeroIndex = 1;
  avatar.Setup();
  EXPECT_FALSE(avatar.object().activeSelf());
}

TEST_F(HeroLook, HeroObjectWithIdOfCrateIgnoresInput) {
  PlayArmed({"@,x"});
  auto* crate = App::game()->location()->AddRuntimeObject(gameitem::GameItemManager::CreateGameItem("hp_crate"),
                                                          game::Transformation());
  Hero& hero = *rt::World::current().Copy(*rt::Resources::Load<Hero>("Heroes/hero_incognito"));
  hero.InitGameItemObject(nullptr, crate->loid());
  EXPECT_EQ(TakeErrors().size(), 1u);
  hero.MoveTo({1, 0});
  hero.OnAction(true, true);
  hero.Block(true, true);
  hero.Dig();
  hero.UseSkill(SkillType::Aura);
  hero.ManualUpdate(0.1f);
  Frames(3);
  EXPECT_EQ(hero.state(), State::None);
}

TEST_F(HeroLook, CouchHeroesHavePlayerMarkersUnlessDisabled) {
  std::vector<Player*> players = PlayOnCouch(Meadow({"@,@", "@,@"}), 4);
  TQEvents::SendA2A_Social(players[1]->heroID(), {.emoji = "smile"});
  TQEvents::SendA2A_Social(players[2]->heroID(), {.itemID = "item_apple", .gesture = "waving"});
  players[3]->hero().AddExperience(12);
  Wait(0.5f);
  machine().Picture("four");
  EXPECT_EQ(Shown("HeroCoopIndicatorP1") + Shown("HeroCoopIndicatorP4"), 2);
  EXPECT_EQ(Shown("_LightCouch"), 4);

  players[0]->Tap(ControlType::Pause);
  Wait(0.5f);
  App::settings().game.SetShowCoopIndicator(false);
  players[0]->Tap(ControlType::Pause);
  Wait(0.5f);
  EXPECT_EQ(Shown("HeroCoopIndicatorP1") + Shown("HeroCoopIndicatorP4"), 0);
}

TEST_F(HeroLook, EmojisAndGesturesShowBriefly) {
  Player& player = PlayArmed({"@,,"});
  player.Steer({1, 0});  // a gamepad chooses the gesture with the stick
  Frames(2);
  TQEvents::SendA2A_Social(player.heroID(), {.gesture = "waving", .emoji = "smile"});
  Frames(3);
  player.Steer({});
  Wait(1);
  EXPECT_EQ(StateOf(player), State::Gesture);
  EXPECT_EQ(Shown("weapon_shovel"), 0);
  Wait(8.5f);
  EXPECT_EQ(StateOf(player), State::Idle);
  EXPECT_EQ(Shown("HeroSocialSign") + Shown("weapon_shovel"), 2);
  Wait(1);
  EXPECT_EQ(Shown("HeroSocialSign"), 0);
}

TEST_F(HeroLook, EffectNamesInEventsCannotContainPaths) {
  Play(Place(R"("rows": ["####", "#@,#", "####"])", {}, "level_gf_trial"));
  for (const char* text : {"hero_effect_HeroResurrectEffect", "hero_effect_../Effects/HeroResurrectEffect",
                           "hero_effect_Hero/healing", "effect_HeroResurrectEffect"})
    TQEvents::SendM2A_DecorationEvent(text);
  Frames(2);
  EXPECT_EQ(Shown("HeroResurrectEffect"), 1);
  EXPECT_EQ(Shown("Healing"), 0);
}

TEST_F(HeroLook, IgnoresForgedGesturesAndEmojis) {
  Player& player = PlayArmed({",,,", ",@,", ",,,"});
  Vec3 from = player.position();
  const TQEvents::SocialParam forged[] = {
      {.gesture = "die"},   {.gesture = "moonwalk"},     {.emoji = "../Items/item_apple"},
      {.emoji = "nothing"}, {.itemID = "item_../apple"}, {.kicked = 362},
      {.kicked = -90}};
  for (const auto& social : forged) {
    TQEvents::SendA2A_Social(player.heroID(), social);
    Frames(3);
    EXPECT_EQ(StateOf(player), State::Idle);
  }
  EXPECT_EQ(Shown("HeroSocialSign"), 0);
  EXPECT_LT(rt::Distance(player.position(), from), 0.01f);
}

}  // namespace hero_test
