// What is pressed in a fight: the last wish counts, and the prompt says what a press does.
#include "data/game_item_manager.h"
#include "game/events/fights.h"
#include "game/events/things.h"
#include "game/events/tq_event_names.h"
#include "hero_kit.h"
#include "levels/gameplay/gameplay.h"
#include "runtime/render/camera.h"
#include "runtime/scene/world.h"
#include "shell/settings.h"
#include "stage/hero_camera.h"
#include "world/interaction/hero_interaction_object.h"

namespace hero_test {

using PlayerIntent = HeroTest;

TEST_P(HeroWithEachDevice, CanRetreatAtAnyMomentOfAttack) {
  Player& player = PlayArmed({",,,,,,", ",,,,,,", ",,,,@d", ",,,,,,", ",,,,,,"}, GetParam());
  Hero& hero = HeroOf(player);
  unevenFrames = true;
  const Vec3 stood = player.position();
  for (int moment = 0; moment < 8; ++moment) {
    hero.AttakTarget(GameItemObject::GetByLOID("d")->sceneTarget());
    Until(
        "the attack to begin", [&] { return StateOf(player) == State::Attack; }, 4);
    Frames(moment);
    if (GetParam() == Hands::Mouse) player.Click(stood + Vec3{-4, 0, 0});
    else player.Steer({-1, 0});
    Until(
        "the hero to run away", [&] { return StateOf(player) == State::Move && !hero.GetMeleeTarget(true); }, 0.65f);
    Wait(0.5f);
    EXPECT_LT(player.position().x, stood.x - 1) << moment;
    player.Steer({});
    Wait(0.5f);
  }
}

TEST_F(PlayerIntent, ClickKeepsItsTargetWhileCameraMoves) {
  std::vector<std::string> rows(9, ",,,,,,,,,,,,,,");
  rows[4][7] = '@';
  Player& player = PlayArmed(rows, Hands::Mouse);
  unevenFrames = true;
  for (float turn : {1.0f, -1.0f, 1.0f}) {
    player.Click(player.position() + Vec3{turn * 6, 0, 0});
    Wait(0.6f);  // it runs
    const Vec3 goal = player.position() + Vec3{turn, 0, turn * 2};
    const Vec3 pixel = rt::World::current().All<rpg::Gameplay>().at(0)->heroCamera()->camera().WorldToScreen(goal);
    machine().mouse().Move({pixel.x, pixel.y});
    machine().mouse().Press();
    Frames(3);  // as long as fingers take
    machine().mouse().Release();
    Wait(2);
    EXPECT_LT(Distance(player.position(), goal), 0.45f);
  }
}

TEST_F(PlayerIntent, DoubleClickOnObjectUsesItOnce) {
  std::vector<std::string> rows(9, ",,,,,,,,,,,,,,");
  rows[4] = ",,@,,,w,,,,,,,";
  Player& player = PlayArmed(rows, Hands::Mouse);
  unevenFrames = true;
  player.Click(player.position() + Vec3{5, 0, 0});
  Wait(0.5f);  // it runs, and the picture with it
  const Vec3 pixel = rt::World::current().All<rpg::Gameplay>().at(0)->heroCamera()->camera().WorldToScreen(
      Where("w") + Vec3{0.5f, 0.5f, 0});
  machine().mouse().Move({pixel.x, pixel.y});
  for (int clicks = 0; clicks < 2; ++clicks) {
    machine().mouse().Press();
    Frames(2);
    machine().mouse().Release();
    Frames(2);
  }
  Wait(3);
  EXPECT_LT(Distance(player.position(), Where("w")), 2);
  EXPECT_EQ(machine().Heard(TQEventType::M2A_OnInteraction, "w"), 1) << "it drinks";
}

TEST_F(PlayerIntent, RepeatedClicksAheadKeepHeroRunning) {
  Player& player = PlayArmed({",,,,,,,,,,", "@,,,,,,,,,", ",,,,,,,,,,"}, Hands::Mouse);
  const Vec3 from = player.position();
  const Vec3 pixel =
      rt::World::current().All<rpg::Gameplay>().at(0)->heroCamera()->camera().WorldToScreen(from + Vec3{2.5f, 0, 0});
  machine().mouse().Move({pixel.x, pixel.y});
  for (int clicks = 0; clicks < 12; ++clicks) {
    machine().mouse().Press();
    Frames(2);
    machine().mouse().Release();
    Frames(8);
  }
  EXPECT_GT(Distance(from, player.position()), 8);
}

TEST_F(PlayerIntent, TapDuringAttackStepsUnlessNewerPressReplacesIt) {
  Player& player = PlayArmed({",,,,", ",,@d", ",,,,"});
  auto tapDuringABlow = [&] {
    HeroOf(player).AttakTarget(GameItemObject::GetByLOID("d")->sceneTarget());
    Until(
        "the attack to begin", [&] { return HeroOf(player).parts().inputBuffer.busy(); }, 4);
    player.Steer({-1, 0});
    Frames(3);
    player.Steer({});
    Frames();
  };
  tapDuringABlow();
  Until("the step after the attack", [&] { return StateOf(player) == State::Move; });
  const float from = player.position().x;
  Wait(1);
  EXPECT_NEAR(from - player.position().x, 0.4f, 0.15f);
  EXPECT_EQ(StateOf(player), State::Idle);

  tapDuringABlow();
  player.Tap(ControlType::Action);
  Wait(1);
  EXPECT_EQ(StateOf(player), State::Attack);
}

TEST_F(PlayerIntent, ButtonPressedDuringSkillActsAfterwards) {
  Player& player = PlayArmed({",,,,,", ",,@,,", ",,,,,"});
  Learn(player, SkillType::Aura);
  Give(player, "item_potion_speed");
  player.Tap(ControlType::Skill1);
  player.Tap(ControlType::QuickPanel1);
  Until(
      "the potion's effect", [&] { return player.hero().HasPowerUp(game::PowerUpType::Speed); }, 1.5f);
}

TEST_F(PlayerIntent, RaisingShieldInterruptsAttackWithinThreeFrames) {
  Player& player = PlayArmed({",,,", ",@,", ",,,"});
  for (int blows = 0; blows < 2; ++blows) player.Tap(ControlType::Action);
  player.Hold(ControlType::Block);
  Frames(3);
  EXPECT_EQ(StateOf(player), State::Block);
}

TEST_F(PlayerIntent, HeldDirectionCountsAgainWhenFoeRunsAway) {
  Player& player = PlayArmed({",,,,,,,,,,,,,,,,,,,,,", ",,,,,,,,,,,,,,d,@,,,,", ",,,,,,,,,,,,,,,,,,,,,"});
  const float from = player.position().x;
  player.Steer({1, 0});
  Frames(3);
  player.Click(Where("d") + rt::kUp * 0.4f);
  afterFrame = [&] { GameItemObject::GetByLOID("d")->transform().SetPosition(player.position() - Vec3{4, 0, 0}); };
  Wait(1);
  EXPECT_LT(player.position().x, from) << "he runs after the foe";
  Wait(4);
  EXPECT_GT(player.position().x, from) << "he has let the foe go";
}

TEST_F(PlayerIntent, PressingOnAndOnWithNoFoeNearStopsNobody) {
  std::vector<std::string> rows(9, ",,,,,,,,,");
  rows[4][4] = '@';
  Player& player = PlayArmed(rows);
  for (const rt::Vec2 way : {rt::Vec2{1, 0}, rt::Vec2{0, 1}, rt::Vec2{-1, 0}}) {
    const Vec3 from = player.position();
    player.Steer(way);
    for (int presses = 0; presses < 10; ++presses) player.Tap(ControlType::Action), Wait(0.1f);
    const Vec3 ran = player.position() - from;
    EXPECT_GT(ran.x * way.x + ran.z * way.y, 2);
  }
}

// Whatever he is doing, the other buttons are answered: now, or as soon as he can.
struct Occupation {
  const char* name;
  std::string beside;  // the sign of what stands beside him
  State state;
  std::function<void(Player&)> begin;
};
void PrintTo(const Occupation& occupation, std::ostream* out) {
  *out << occupation.name;
}
class BusyHero : public HeroTest, public testing::WithParamInterface<Occupation> {};

void TapOn(Player& player, std::string_view loid) {
  player.Approach(std::string(loid));
  player.Tap(ControlType::Action);
  player.Wait(0.3f);
}
const Occupation kOccupations[] = {
    {"Running", ",", State::Move,
     [](Player& player) {
       player.Run({-1, 0}, 0.3f), player.Steer({-1, 0});
     }},
    {"Attacking", "d", State::Attack, [](Player& player) { player.Tap(ControlType::Action); }},
    {"UsingWell", "w", State::Action, [](Player& player) { player.hero().SetHealth(10), TapOn(player, "w"); }},
    {"Pushing", "b", State::PushPull, [](Player& player) { TapOn(player, "b"); }},
    {"UsingSkill", ",", State::AttackSkill, [](Player& player) { player.Tap(ControlType::Skill2); }},
    {"Gesturing", ",", State::Gesture, [](Player& player) {
       TQEvents::SendA2A_Social(player.heroID(), {.gesture = "waving"});
       player.Wait(0.2f);
     }}};
INSTANTIATE_TEST_SUITE_P(, BusyHero, testing::ValuesIn(kOccupations), [](const auto& row) { return row.param.name; });

TEST_P(BusyHero, CanStillBlockDigDrinkOrUseSkill) {
  const Occupation& occupation = GetParam();
  Player& player = PlayArmed({",,,,,,,", ",,,@" + occupation.beside + ",,", ",,,,,,,"});
  App::settings().game.SetAutoAttack(false);
  Learn(player, SkillType::RoundAttack);
  Learn(player, SkillType::Aura);
  player.hero().SetQuickSkill(SkillType::RoundAttack, 1);
  Give(player, "item_potion_speed", 9);
  const Vec3 home = player.position();
  const std::pair<ControlType, State> kAnswers[] = {{ControlType::Block, State::Block},
                                                    {ControlType::Dig, State::Dig},
                                                    {ControlType::Skill1, State::CastSkill},
                                                    {ControlType::QuickPanel1, State::UsePotion}};
  for (const auto& [button, answer] : kAnswers) {
    occupation.begin(player);
    Until(
        occupation.name, [&] { return StateOf(player) == occupation.state; }, 1);
    player.Hold(button);
    Frames(3);
    player.Steer({});  // a little late, as people do
    Until(
        rt::EnumName(answer), [&] { return StateOf(player) == answer; }, 1);
    player.Release(button);
    Wait(0.8f);
    player.Rest();
    HeroOf(player).Stop();
    player.hero().ClearSkillCooldowns();
    TQEvents::SendM2A_Transform(player.heroID(), game::Transformation(home, {}));
    Wait(0.3f);
  }
}

TEST_F(PlayerIntent, AttackHitsFoeInReachInsteadOfChasedOne) {
  Player& player = PlayArmed({"####", "@de,", "####"});
  App::settings().game.SetAutoAttack(false);
  HeroOf(player).AttakTarget(GameItemObject::GetByLOID("e")->sceneTarget());
  Wait(1);
  int blows = 0;
  for (; blows < 12; ++blows) player.Tap(ControlType::Action), Wait(0.7f);
  EXPECT_GE(machine().Heard(TQEventType::S2S_Damaged, "d"), 11);
}

TEST_F(PlayerIntent, ClickOnFoeBehindAnotherHitsNearerOne) {
  Player& player = PlayArmed({"####", "@de,", "####"}, Hands::Mouse);
  HeroOf(player).AttakTarget(GameItemObject::GetByLOID("e")->sceneTarget());
  Wait(4);
  EXPECT_GE(machine().Heard(TQEventType::S2S_Damaged, "d"), 3);
}

TEST_F(PlayerIntent, ClickOnOverlappingFoesHitsOneInReach) {
  Player& player =
      PlayArmed({",,,,,,", ",,,,,,", ",,,@,,", ",,,,,,", ",,,,,,", ",,,,,,"}, Hands::Mouse, R"(, "objects": [
    {"id": "d", "item": "enemy_toll_keeper", "position": [9, 0, 7.6]},
    {"id": "e", "item": "enemy_toll_keeper", "position": [9, 0, 6.4]}])");
  player.Click(Where("d") + rt::kUp * 0.2f);
  Until(
      "a hit", [&] { return machine().Heard(TQEventType::S2S_Damaged, "d") > 0; }, 1);
}

TEST_F(PlayerIntent, ClickRightAfterFoeDiesOpensNoChestBehindHim) {
  PlayArmed({",,,,,,", ",,,,,,", ",,@,,,", ",,,,,,"}, Hands::Mouse, R"(, "objects": [
    {"id": "d", "item": "enemy_toll_keeper", "position": [8.2, 0, 5]},
    {"id": "c", "item": "inter_chest", "position": [8.2, 0, 5.8]}])");
  const Vec3 pixel = rt::World::current().All<rpg::Gameplay>().at(0)->heroCamera()->camera().WorldToScreen(
      Where("c") + rt::kUp * 0.3f);
  machine().mouse().Move({pixel.x, pixel.y});
  auto click = [&] {
    machine().mouse().Press();
    Frames(2);
    machine().mouse().Release();
    Wait(0.2f);
  };
  for (int clicks = 0; clicks < 12; ++clicks) {
    if (clicks == 6) TQEvents::SendA2A_Die("d", DamageType::Hit);
    click();
  }
  EXPECT_GT(machine().Heard(TQEventType::S2S_Damaged, "d"), 0);
  EXPECT_EQ(machine().Heard(TQEventType::M2A_OnInteraction, "c"), 0);
  Wait(0.6f);
  click();
  Until(
      "the chest to be used", [&] { return machine().Heard(TQEventType::M2A_OnInteraction, "c") > 0; }, 3);
}

TEST_F(PlayerIntent, PromptReturnsWhenOpeningChestIsInterrupted) {
  Player& player = PlayArmed({",,,,,,", ",,,,c,", ",,,,,,", ",,@,,,", ",,,,,,"}, Hands::Mouse);
  player.Click(Where("c") + Vec3{0, 0.4f, 0});
  Until("the chest to be used", [&] { return StateOf(player) == State::Action; });
  Wait(0.2f);
  player.Run({0, 1}, 0.1f);
  Wait(0.5f);
  EXPECT_EQ(machine().Heard(TQEventType::M2A_Interacted, "c"), 0);
  EXPECT_EQ(Shown("ActionSign"), 1);
}

TEST_F(PlayerIntent, PromptReturnsWhenCarriedKegIsPutDown) {
  Player& player = PlayArmed({",,,,,", ",,@k,", ",,,,,"});
  player.Approach("k");
  for (bool carries : {true, false, true, false}) {
    player.Tap(ControlType::Action);
    Wait(0.5f);
    EXPECT_EQ(HeroOf(player).isCarrying(), carries);
    EXPECT_EQ(Shown("ActionSign"), !carries);
  }
}

// With a skeleton at his back, he fights; and the press that has killed it doesn't open the chest.
TEST_F(PlayerIntent, HeroUnderAttackOpensNoChest) {
  Player& player = PlayArmed({",,,,,,,", ",s,,@c,", ",,,,,,w"});
  player.Approach("c");
  Until(
      "the skeleton to attack", [&] { return HeroOf(player).parts().actionButton.isFighting(); }, 12);
  Frames(2);
  EXPECT_EQ(HeroOf(player).parts().interactions.current(), nullptr);
  while (GameItemObject::GetByLOID("s") && player.Alive("s")) player.Tap(ControlType::Action), Wait(0.1f);
  player.Tap(ControlType::Action);
  Wait(0.3f);
  EXPECT_EQ(machine().Heard(TQEventType::M2A_OnInteraction, "c"), 0);
  player.Use("c");
}

TEST_F(PlayerIntent, RepeatedAttackPressesAfterKillPullNoLever) {
  Player& player = PlayArmed({",,,,,,,", ",s,,@,,", ",,,,,,,"}, Hands::Keyboard,
                             R"(, "objects": [{"id": "thing", "item": "inter_lever", "position": [7, 0, 4]}])");
  App::settings().game.SetAutoAttack(false);
  Until(
      "the skeleton to attack", [&] { return bool(HeroOf(player).parts().actionButton.FindFoe()); }, 12);
  auto strike = [&] { player.Tap(ControlType::Action), Wait(0.6f); };
  while (player.Alive("s")) strike();
  for (int blows = 0; blows < 6; ++blows) strike();
  EXPECT_EQ(machine().Heard(TQEventType::M2A_OnInteraction, "thing"), 0);
  player.Use("thing");
}

struct Offer {
  const char* itemID;
  bool waits;  // for peace
  bool used = false;
};
void PrintTo(const Offer& offer, std::ostream* out) {
  *out << offer.itemID << (offer.used ? "_used" : "");
}
class HeroUnderAttack : public HeroTest, public testing::WithParamInterface<Offer> {};
INSTANTIATE_TEST_SUITE_P(, HeroUnderAttack,
                         testing::Values(Offer{"inter_well", true}, Offer{"inter_odo", true},
                                         Offer{"inter_stall_grower", true}, Offer{"inter_camp_chest", true},
                                         Offer{"inter_hearth", true, true}, Offer{"inter_hearth", false},
                                         Offer{"inter_lever", false}, Offer{"inter_powder_keg", false}),
                         testing::PrintToStringParamName());

TEST_P(HeroUnderAttack, SeesOnlyPromptsUsefulInFight) {
  const Offer& offer = GetParam();
  Player& player =
      PlayArmed({",,,,,,,", ",s,,@,,", ",,,,,,,"}, Hands::Keyboard,
                fmt::format(R"(, "objects": [{{"id": "thing", "item": "{}", "position": [13, 0, 5]}}])", offer.itemID),
                "chat:\n  mutter thing: Fine weather.\n");
  App::settings().game.SetAutoAttack(false);
  player.Approach("thing");
  if (offer.used) player.Use("thing");
  Until(
      "the skeleton to attack", [&] { return HeroOf(player).parts().actionButton.isFighting(); }, 12);
  Wait(0.6f);
  const GameItemObject* offered = HeroOf(player).parts().interactions.current();
  EXPECT_EQ(offered ? offered->loid() : "", offer.waits ? "" : "thing");
  EXPECT_EQ(GameItemObject::GetByLOID<gameobject::HeroInteractionObject>("thing")->selected(), !offer.waits);
}

TEST_F(PlayerIntent, BrazierLitInFightShowsNoFurtherPrompt) {
  Player& player = PlayArmed({",,,,,,,", ",s,,@,,", ",,,,,,,"}, Hands::Keyboard,
                             R"(, "objects": [{"id": "h", "item": "inter_hearth", "position": [13, 0, 5]}])");
  App::settings().game.SetAutoAttack(false);
  player.Approach("h");
  Until(
      "the skeleton to attack", [&] { return HeroOf(player).parts().actionButton.isFighting(); }, 12);
  player.Tap(ControlType::Action);
  Until(
      "the brazier to be lit", [&] { return machine().Heard(TQEventType::M2A_Interacted, "h") > 0; }, 3);
  Wait(0.2f);
  EXPECT_FALSE(GameItemObject::GetByLOID<gameobject::HeroInteractionObject>("h")->selected());
}

class FightingSkeleton : public HeroTest {
 protected:
  Player& BeginABlow() {
    Player& player = PlayArmed({",,,,,,,", ",s,,@,,", ",,,,,,,"});
    App::settings().game.SetAutoAttack(false);
    Until(
        "the skeleton to attack", [&] { return bool(HeroOf(player).parts().actionButton.FindFoe()); }, 12);
    player.Tap(ControlType::Action);
    return player;
  }
};

TEST_F(FightingSkeleton, RapidAttackPressesNeverLightNearbyBrazier) {
  Player& player = BeginABlow();
  auto& parts = HeroOf(player).parts();
  const rt::Vec3 beside = (player.PlaceOf("s") - player.position()).Normalized() + rt::kForward * 0.6f;
  App::game()->AddToLocation(gameitem::GameItemManager::CreateGameItem("inter_hearth"),
                             game::Position(player.position() + beside), {});
  for (int blows = 0; blows < 3; ++blows) {
    Wait(0.3f);
    EXPECT_EQ(parts.interactions.current(), nullptr);
    player.Tap(ControlType::Action);
  }
  EXPECT_TRUE(player.Alive("s"));
  player.Use(player.Nearest("inter_hearth"));  // there is nothing against it for whoever has stopped
}

TEST_F(FightingSkeleton, HeroCanTurnToKegAndPickItUpMidFight) {
  Player& player = BeginABlow();
  auto& parts = HeroOf(player).parts();
  Wait(0.3f);
  App::game()->AddToLocation(gameitem::GameItemManager::CreateGameItem("inter_powder_keg"),
                             game::Position(player.position() + Vec3{1.3f, 0, 0}), {});
  player.Run({1, 0}, 0.3f);
  ASSERT_TRUE(parts.actionButton.FindFoe()) << "it is still at his heels";
  player.Tap(ControlType::Action);
  Wait(0.5f);
  EXPECT_TRUE(HeroOf(player).isCarrying());
}

// All round, between a keg, a crate and a brazier.
class EachDirection : public HeroTest, public testing::WithParamInterface<int> {};
INSTANTIATE_TEST_SUITE_P(, EachDirection, testing::Range(0, 8));

TEST_P(EachDirection, PressDoesWhatPromptOffers) {
  Player& player = PlayArmed({",,,,,", ",,@,,", ",,,,,"}, Hands::Keyboard, R"(, "objects": [
    {"id": "k", "item": "inter_powder_keg", "position": [5.8, 0, 5]}, {"id": "x", "item": "hp_crate", "position": [8.2, 0, 5]},
    {"id": "h", "item": "inter_hearth", "position": [7, 0, 4.1]}])");
  const float angle = float(GetParam()) * rt::kPi / 4;
  player.Run({std::sin(angle), std::cos(angle)}, 0.1f);
  Wait(0.2f);
  machine().Picture("offer");
  GameItemObject* thing = HeroOf(player).parts().interactions.current();
  const std::string offered = thing ? thing->loid() : "";
  player.Tap(ControlType::Action);
  Wait(0.8f);
  EXPECT_EQ(HeroOf(player).isCarrying(), offered == "k");
  EXPECT_EQ(machine().Heard(TQEventType::S2S_Damaged, "k"), 0);
  EXPECT_EQ(machine().Heard(TQEventType::M2A_OnInteraction, "h") > 0, offered == "h");
  EXPECT_TRUE(offered.empty() || machine().Heard(TQEventType::S2S_Damaged, "x") == 0);
}

TEST_F(PlayerIntent, PressRightAfterLastKillOpensNoChest) {
  Player& player = PlayArmed({",d,,,", ",c,@,", ",,,,,"});
  player.Approach("c");
  player.Rest();
  Wait(0.3f);
  HeroOf(player).AttakTarget(GameItemObject::GetByLOID("d")->sceneTarget());
  Until("a hit", [&] { return machine().Heard(TQEventType::S2S_Damaged, "d") > 0; });
  TQEvents::SendA2A_Die("d", DamageType::Hit);
  Frames(3);
  for (int blows = 0; blows < 2; ++blows)
    player.Tap(ControlType::Action), Wait(0.6f);  // the next foe may be on its way
  EXPECT_EQ(machine().Heard(TQEventType::M2A_OnInteraction, "c"), 0);
  Wait(0.4f);
  player.Tap(ControlType::Action);
  Wait(0.6f);
  EXPECT_EQ(machine().Heard(TQEventType::M2A_OnInteraction, "c"), 1);
}

TEST_F(PlayerIntent, OnePressHitsPlayerBuiltWallOnlyOnce) {
  Player& player = PlayArmed({",,,,,", ",,@,,", ",,,,,"}, Hands::Keyboard,
                             R"(, "objects": [{"id": "wall", "item": "hp_defense_wall", "position": [9, 0, 5]}])");
  player.Run({1, 0}, 0.1f);
  player.Tap(ControlType::Action);
  Wait(3);
  EXPECT_EQ(machine().Heard(TQEventType::S2S_Damaged, "wall"), 1);
}

TEST_F(PlayerIntent, ClickNeverAttacksObjectHeroMustDefend) {
  Player& player = PlayArmed({",,,,,", ",@,L,", ",,,,,"}, Hands::Mouse);
  player.Click(Where("L") + rt::kUp * 0.5f);
  Wait(2);
  EXPECT_EQ(machine().Heard(TQEventType::S2S_Damaged, "L"), 0);
  EXPECT_FALSE(HeroOf(player).parts().targets.autoTarget);
}

TEST_F(PlayerIntent, HeroCannotDamageObjectHeMustDefend) {
  Player& player = PlayArmed({",,,,,", ",@L,e", ",,,,,"});
  const float full = HealthOf("L");
  for (int i = 0; i < 3; ++i) player.Tap(ControlType::Action), Wait(0.7f);
  EXPECT_FALSE(HeroOf(player).GetMeleeTarget(true)) << "it isn't aimed at";
  TQEvents::SendA2A_Hit(player.heroID(), {"L", DamageType::Explosion, 100, {}});
  Frames(3);
  EXPECT_EQ(HealthOf("L"), full);
  TQEvents::SendA2A_Hit("e", {"L", DamageType::Hit, 100, {}});
  Frames(3);
  EXPECT_EQ(HealthOf("L"), full - 100);
}

}  // namespace hero_test
