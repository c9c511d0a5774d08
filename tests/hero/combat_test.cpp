#include "characters/hero/equipment_objects.h"
#include "engine/animation/animator_state.h"
#include "game/events/fights.h"
#include "game/events/things.h"
#include "game/events/tq_event_names.h"
#include "game/location/targets.h"
#include "hero_kit.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/audio/audio_source.h"
#include "runtime/render/material.h"
#include "runtime/render/renderer.h"
#include "runtime/render/trail_renderer.h"
#include "shell/settings.h"

namespace hero_test {

using Combat = HeroTest;

TEST_P(HeroWithEachDevice, SmashesCrate) {
  Player& player = PlayArmed({"@,,x"}, GetParam());
  player.Attack("x", 15);
  Wait(0.2f);
  EXPECT_FALSE(GameItemObject::GetByLOID("x"));
  Until(
      "the hero to stand still", [&] { return HeroOf(player).stay(); }, 2);
}

TEST_P(HeroWithEachDevice, BeatsSkeleton) {
  Player& player = PlayArmed({",,,,,", "@,,,s", ",,,,,"}, GetParam());
  player.Attack("s", 15);
  EXPECT_TRUE(player.hero().alive());
}

TEST_F(Combat, HitEffectAndSoundStartInFrameOfDamage) {
  Player& player = PlayArmed({",,,,,", "@,,s,", ",,,,,"});
  Wait(0.6f);
  GameItemObject& skeleton = *GameItemObject::GetByLOID("s");
  HeroOf(player).AttakTarget(skeleton.sceneTarget());
  Until(
      "the attack to begin", [&] { return StateOf(player) == State::Attack; }, 3);
  int frame = 0;
  Vec3 struck;
  for (float full = HealthOf("s"); HealthOf("s") == full; machine().Picture("swing" + std::to_string(frame))) {
    ASSERT_LT(++frame, 10);
    struck = skeleton.transform().position();
    Frames();
  }
  EXPECT_EQ(Shown("Slash"), 1);
  EXPECT_TRUE(std::ranges::any_of(skeleton.object().GetAllInChildren<rt::MeshRenderer>(), [](rt::Renderer* part) {
    return part->material()->Get("_HighlightColor", rt::Color{0, 0, 0, 1}).r > 0.2f;
  }));
  EXPECT_TRUE(HeroOf(player).parts().look.weapon()->_Trail->enabled());
  EXPECT_TRUE(std::ranges::any_of(rt::World::current().All<rt::AudioSource>(), [](rt::AudioSource* source) {
    return source->IsPlayingClip(rt::Resources::Load<rt::AudioClip>("Sounds/hit"));
  }));
  for (int i = 0; i < 4; ++i) Frames(), machine().Picture("then" + std::to_string(i));
  EXPECT_GT(skeleton.transform().position().x - struck.x, 0.1f);
}

TEST_P(HeroWithEachDevice, StartsAnimationWithinTwoFramesOfPress) {
  Player& player = PlayArmed({"@,,"}, GetParam());
  Learn(player, SkillType::Aura);
  Give(player, "item_potion_speed");
  const std::pair<ControlType, rt::NameHash> presses[] = {{ControlType::Action, AnimationType::attack},
                                                          {ControlType::Block, AnimationType::block},
                                                          {ControlType::Skill1, AnimationType::castAura},
                                                          {ControlType::QuickPanel1, AnimationType::action},
                                                          {ControlType::Dig, AnimationType::dig}};
  for (auto [control, animation] : presses) {
    player.Hold(control);
    Frames(control == ControlType::QuickPanel1 ? 2 : 1);  // the model is asked first
    EXPECT_EQ(HeroOf(player).parts().animation.tag(), animation) << rt::EnumName(control);
    player.Release(control);
    Wait(1);
  }
}

TEST_F(Combat, HeroChasesTargetAndHitsOncePerInterval) {
  Player& player = PlayArmed({"@,,d"});
  Hero& hero = HeroOf(player);
  float full = HealthOf("d");
  hero.AttakTarget(GameItemObject::GetByLOID("d")->sceneTarget());
  Until(
      "the first hit", [&] { return HealthOf("d") < full; }, 3);
  machine().Picture("blow");
  EXPECT_TRUE(hero.parts().look.weapon()->_Trail->enabled());
  float blow = full - HealthOf("d");

  Wait(hero._AttackInterval * 4.5f);
  EXPECT_NEAR(full - HealthOf("d"), 5 * blow, 0.1f);
  player.Run({-1, 0}, 1);
  EXPECT_FALSE(hero.parts().look.weapon()->_Trail->enabled());
}

TEST_F(Combat, WithoutAutoAttackOnePressIsOneHit) {
  Player& player = PlayArmed({"@,d"});
  App::settings().game.SetAutoAttack(false);
  player.Run({1, 0}, 1);
  player.Tap(ControlType::Action);
  Wait(2);
  EXPECT_EQ(machine().Heard(TQEventType::S2S_Damaged, "d"), 1);
  EXPECT_EQ(HeroOf(player).parts().animation.tag(), AnimationType::attackIdle);
  for (int clicks = 0; clicks < 2; ++clicks) player.Click(Where("d") + rt::kUp * 0.4f), Wait(0.2f);
  Wait(2);
  EXPECT_EQ(machine().Heard(TQEventType::S2S_Damaged, "d"), 3) << "the second click came during a blow";
}

TEST_F(Combat, AttackPressedWhileRunningIsNeverLost) {
  Player& player = PlayArmed({"@,,d"});
  player.Steer({1, 0});
  Until(
      "the dummy to be in reach", [&] { return HeroOf(player).parts().targets.HasEnemyTarget(); }, 3);
  player.Tap(ControlType::Action);
  Until(
      "the hit", [&] { return machine().Heard(TQEventType::S2S_Damaged, "d") > 0; }, 0.7f);
}

TEST_F(Combat, AttackMissesTargetThatMovedAway) {
  Player& player = PlayArmed({"@,d,,,"});
  player.Run({1, 0}, 1);
  player.Tap(ControlType::Action);
  TQEvents::SendM2A_Transform("d", game::Transformation(player.position() + Vec3{6, 0, 0}, {}));
  Wait(0.8f);
  EXPECT_EQ(machine().Heard(TQEventType::S2S_Damaged, "d"), 0);
  EXPECT_EQ(StateOf(player), State::Move);
}

TEST_F(Combat, UnarmedHeroGivesUpChase) {
  Player& player = Play(Meadow({"@,,d"}));
  HeroOf(player).AttakTarget(GameItemObject::GetByLOID("d")->sceneTarget());
  Wait(2.5f);
  EXPECT_EQ(StateOf(player), State::Idle);
}

TEST_F(Combat, HeroTargetsEnemyBesideHimBeforeCrateAhead) {
  Player& player = PlayArmed({",x,", "d@,", ",e,"});
  auto best = [&](std::vector<std::string> loids) {
    std::vector<SceneTarget> targets;
    for (const std::string& loid : loids) targets.push_back(GameItemObject::GetByLOID(loid)->sceneTarget());
    return HeroOf(player).parts().targets.GetTarget(targets, false).loid();
  };
  ASSERT_EQ(HeroOf(player).transform().forward(), rt::kForward);
  EXPECT_EQ(best({"x", "d", "e"}), "d");
  EXPECT_EQ(best({"e", "d", "x"}), "d");
  EXPECT_EQ(best({"x", player.heroID()}), "x");
  EXPECT_FALSE(HeroOf(player).GetMeleeTarget(true));  // none is in reach
}

TEST_P(HeroWithEachDevice, BlocksFrontalHits) {
  Player& player = PlayArmed({",d,", ",,,", ",@,", ",,,", ",e,"}, GetParam());
  Give(player, "shield_01");
  ASSERT_TRUE(player.hero().shield() || player.hero().EquipShield(0));
  App::settings().game.SetAutoAttack(false);
  player.Hold(ControlType::Block);
  Wait(0.3f);

  float health = player.hero().health();
  Hit(player, 8, "d");
  machine().Picture("blocked");
  float lost = health - player.hero().health();
  EXPECT_EQ(Shown("Block"), 1);
  health = player.hero().health();
  Hit(player, 8, "e");
  machine().Picture("hurt");
  EXPECT_GT(health - player.hero().health(), lost);

  player.Release(ControlType::Block);
  Frames(2);
  EXPECT_FALSE(App::game()->location()->GetBehavior<location::Hero>(player.heroID())->onBlock());
}

TEST_F(Combat, ShieldCanBeRaisedWhileHealingAtWell) {
  Player& player = PlayArmed({",,,,,", ",@w,d", ",,,,,"});
  Learn(player, SkillType::Aura);
  player.hero().SetHealth(10);
  player.Approach("w");
  player.Tap(ControlType::Action);
  Wait(0.3f);
  ASSERT_EQ(StateOf(player), State::Action);
  player.Hold(ControlType::Block);
  Frames(3);
  EXPECT_EQ(StateOf(player), State::Block);
  player.Release(ControlType::Block);
  Wait(0.3f);

  HeroOf(player).AttakTarget(GameItemObject::GetByLOID("d")->sceneTarget());
  Until(
      "a hit", [&] { return machine().Heard(TQEventType::S2S_Damaged, "d") > 0; }, 5);
  player.Tap(ControlType::Skill1);
  player.Hold(ControlType::Block);
  Until("the skill's end", [&] { return StateOf(player) != State::CastSkill; });
  EXPECT_EQ(StateOf(player), State::Block);
}

TEST_F(Combat, HeroStrafesBehindShieldWithoutRestartingAnimation) {
  Player& player = PlayArmed({",,,", ",@,", ",,,", ",,,"});
  int requests = 0;
  AnimatorState::onCoopNewState().Add(&HeroOf(player), [&](auto&, auto) { ++requests; });
  player.Hold(ControlType::Block);
  Wait(0.3f);
  Vec3 from = player.position();
  player.Steer({0, -1});
  Wait(1);
  EXPECT_NEAR(from.z - player.position().z, HeroOf(player)._Speed / 2, 0.15f);
  EXPECT_EQ(HeroOf(player).transform().forward(), rt::kForward);
  EXPECT_EQ(requests, 2);
  AnimatorState::onCoopNewState().Remove(&HeroOf(player));
}

// On keys nothing says where to look, and who backs off has his back to the foe.
TEST_F(Combat, RaisedShieldFacesEnemyUnlessStickTurnsHero) {
  Player& player = PlayArmed({",,,,,", ",,d,,", ",,@,,", ",,,,,", ",,,,,", ",,,,,", ",,,,,"}, Hands::Keyboard,
                             R"(, "objects": [{"id": "spikes", "item": "enemy_trap_manual", "position": [3, 0, 3]}])");
  App::settings().game.SetAutoAttack(false);
  auto aside = [&] { return rt::DegreesBetween(HeroOf(player).transform().forward(), Where("d") - player.position()); };
  player.Tap(ControlType::Action);
  Wait(1);
  for (const float seconds : {0.3f, 0.8f}) {  // also out of a press's reach
    player.Run({0, -1}, seconds);
    EXPECT_GT(aside(), 90);
    Hit(player, 1, "spikes");  // which nobody fights
    player.Hold(ControlType::Block);
    Wait(0.3f);
    EXPECT_LT(aside(), 5);
    player.Steer({1, 0});
    Wait(0.5f);
    player.Steer({});
    EXPECT_LT(aside(), 5);
    HeroOf(player).FaceTo({1, 0});
    Wait(0.3f);
    EXPECT_GT(aside(), 45);
    player.Release(ControlType::Block);
    Frames(2);
  }
}

TEST_F(Combat, HeroDoesNotResumeAttackAfterRetreatWithShield) {
  Player& player = PlayArmed({",,d,,", ",,@,,", ",,,,,", ",,,,,", ",,,,,"});
  player.Tap(ControlType::Action);
  Wait(0.5f);
  player.Hold(ControlType::Block);
  Wait(0.5f);
  player.Steer({0, -1});
  Wait(1.5f);
  player.Steer({});
  Frames();
  const Vec3 place = player.position();
  player.Release(ControlType::Block);
  Wait(1);
  EXPECT_LT(rt::Distance(player.position(), place), 0.2f);
}

TEST_F(Combat, ShieldStopsKnockbackOfBlockedHits) {
  Player& player = PlayArmed({",,d,,", ",,,,,", ",,@,,", ",,,,,", ",,,,,"});
  Give(player, "shield_01");
  ASSERT_TRUE(player.hero().shield() || player.hero().EquipShield(0));
  App::settings().game.SetAutoAttack(false);
  auto pushed = [&] {
    const Vec3 from = player.position();
    Hit(player, 20, "d", {0, 0, -1});
    Wait(0.5f);
    return rt::Distance(player.position(), from);
  };
  EXPECT_NEAR(pushed(), 1, 0.1f);
  player.Hold(ControlType::Block);
  Wait(0.3f);
  EXPECT_LT(pushed(), 0.1f);
}

TEST_F(Combat, HeroStrikesBackWhenHitByNearbyAttacker) {
  Player& player = PlayArmed({",,,@,d"});
  Vec3 from = player.position();
  Hit(player, 1, "d", {-2, 0, 0});
  Wait(1);
  EXPECT_NEAR(from.x - player.position().x, 2, 0.1f);
  EXPECT_EQ(StateOf(player), State::Idle);

  player.Run({1, 0}, 2);
  Frames(2);
  Hit(player, 1, "d");
  EXPECT_EQ(StateOf(player), State::Attack);
}

TEST_F(Combat, HeroDiesAndResurrects) {
  Player& player = PlayArmed({"@,,"});
  rt::Ref<Hero> first = &HeroOf(player);
  Hit(player, 1e6f);
  EXPECT_EQ(first->state(), State::Die);
  player.Run({1, 0}, 2);
  machine().Picture("dead");
  EXPECT_EQ(first->state(), State::Dead);
  EXPECT_EQ(machine().Heard(TQEventType::S2S_DeathShown), 0);
  Wait(4);
  EXPECT_EQ(machine().Heard(TQEventType::S2S_DeathShown), 1);

  App::game()->ResurrectHero(player.heroID());
  Until(
      "the hero to respawn", [&] { return !first && Shown("HeroResurrectEffect") == 1; }, 2);
  Wait(0.4f);
  machine().Picture("risen");
  EXPECT_TRUE(HeroOf(player).alive() && HeroOf(player).stay());
  EXPECT_EQ(Shown("BuffsSign"), 1);
}

TEST_F(Combat, HeroStopsAttackingTargetThatDisappears) {
  Player& player = PlayArmed({",,,,", "@,d,", ",,,,"});
  HeroOf(player).AttakTarget(GameItemObject::GetByLOID("d")->sceneTarget());
  Until(
      "the attack to begin", [&] { return StateOf(player) == State::Attack; }, 3);
  TQEvents::SendM2A_Activate("d", false);
  Wait(2);
  EXPECT_EQ(StateOf(player), State::Idle);
  EXPECT_FALSE(HeroOf(player).GetMeleeTarget(true));

  TQEvents::SendM2A_Activate("d", true);
  Wait(0.2f);
  EXPECT_EQ(HeroOf(player).GetMeleeTarget(true).loid(), "d");
}

TEST_F(Combat, KickPushesFriendAwayUnlessHeBlocks) {
  std::vector<Player*> players = PlayOnCouch(Meadow({",,,,,,", ",@,@,,", ",,,,,,"}), 2);
  Player &kicker = *players[0], &kicked = *players[1];
  TQEvents::SendM2A_Transform(kicked.heroID(), game::Transformation(kicker.position() + Vec3{2, 0, 0}, {}));
  Frames(3);
  auto kick = [&] {
    kicker.Steer({1, 0});
    Until(
        "the heroes to meet", [&] { return rt::Distance(kicker.position(), kicked.position()) < 1.1f; }, 2);
    Vec3 from = kicked.position();
    kicker.Tap(ControlType::Action);  // on the run
    EXPECT_EQ(StateOf(kicker), State::Kick);
    Wait(0.3f);
    machine().Picture("kick");
    Wait(0.2f);
    kicker.Steer({});
    Wait(0.5f);
    return kicked.position().x - from.x;
  };
  EXPECT_NEAR(kick(), 2, 0.3f);

  kicked.Run({-1, 0}, 0.3f);
  kicked.Hold(ControlType::Block);
  EXPECT_NEAR(kick(), 0.2f, 0.1f);

  App::settings().game.SetFriendlyKick(false);
  kicker.Tap(ControlType::Action);
  EXPECT_NE(StateOf(kicker), State::Kick);
}

TEST_F(Combat, HeroWalksToClickedFriendAndKicksHimIfAllowed) {
  std::vector<Player*> players = PlayOnCouch(Meadow({",,,,,,,,", ",@,@,,,,", ",,,,,,,,"}), 2);
  Player &kicker = *players[0], &kicked = *players[1];
  TQEvents::SendM2A_Transform(kicked.heroID(), game::Transformation(kicker.position() + Vec3{4, 0, 0}, {}));
  Frames(3);
  const Vec3 from = kicked.position();
  kicker.Click(from + rt::kUp * 0.8f);
  kicker.Until(
      "a kick", [&] { return StateOf(kicker) == State::Kick; }, 3);
  Wait(1);
  EXPECT_NEAR(kicked.position().x - from.x, 2, 0.5f);

  App::settings().game.SetFriendlyKick(false);
  Wait(1);
  kicker.Click(kicked.position() + rt::kUp * 0.8f);
  Wait(2);
  EXPECT_EQ(StateOf(kicker), State::Idle);
}

}  // namespace hero_test
