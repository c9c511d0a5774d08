#include "game/events/fights.h"
#include "game/events/heroes.h"
#include "game/events/tq_event_names.h"
#include "hero_kit.h"
#include "shell/settings.h"

namespace hero_test {

using Skills = HeroTest;
using enum gameitem::HeroKinds::SkillType;

struct SkillCase {
  SkillType skill;
  TQEventType sign;  // that it has worked
  rt::NameHash animation = AnimationType::castAura;
};

class EachSkill : public HeroTest, public testing::WithParamInterface<SkillCase> {};

TEST_P(EachSkill, PlaysAnimationTakesEffectThenCoolsDown) {
  const auto [skill, sign, animation] = GetParam();
  const std::string foe = skill == UnleashHounds || skill == Duplicate ? "s" : "d";  // pets want a real one
  Player& player =
      PlayArmed({",,,,,", ",@," + foe + ",", ",,,,,"}, std::array{Hands::Keyboard, Hands::Gamepad}[int(skill) % 2]);
  App::settings().game.SetAutoAttack(false);
  Learn(player, skill);
  player.Run({1, 0}, 0.65f);
  std::size_t before = machine().eventCount();
  player.Tap(ControlType::Skill1);
  EXPECT_EQ(HeroOf(player).parts().animation.tag(), animation);
  EXPECT_GE(Shown("HeroSkill_" + rt::EnumName(skill)), 1);
  Wait(0.35f);
  machine().Picture("cast");

  Until(
      "the skill's effect",
      [&] { return machine().Heard(sign, sign == TQEventType::S2S_Damaged ? foe : "", before) > 0; }, 6);
  Wait(1);
  EXPECT_EQ(StateOf(player), State::Idle);
  player.Tap(ControlType::Skill1);
  EXPECT_EQ(StateOf(player), State::Idle);  // it has to cool down
}

INSTANTIATE_TEST_SUITE_P(, EachSkill,
                         testing::ValuesIn(std::vector<SkillCase>{
                             {PowerAttack, TQEventType::S2S_Damaged, AnimationType::attackPower},
                             {FireAttack, TQEventType::S2S_Damaged, AnimationType::attackPower},
                             {RoundAttack, TQEventType::S2S_Damaged, AnimationType::attackRound},
                             {LightingAttack, TQEventType::S2S_Damaged},
                             {TornadoAttack, TQEventType::S2S_Damaged},
                             {PoisonAttack, TQEventType::S2S_Damaged},
                             {Ghosts, TQEventType::S2S_Damaged},
                             {Freeze, TQEventType::A2A_Freeze},
                             {Aura, TQEventType::S2S_HeroSkillUsed},
                             {Speed, TQEventType::S2S_HeroSkillUsed},
                             {Invisible, TQEventType::S2S_Damaged},
                             {UnleashHounds, TQEventType::S2S_Damaged},
                             {Duplicate, TQEventType::S2S_Damaged},
                             {PowerUpArmor, TQEventType::A2A_PowerUpArea},
                             {PowerUpDamage, TQEventType::A2A_PowerUpArea},
                             {PowerUpHeal, TQEventType::A2A_PowerUpArea}}),
                         [](const auto& row) { return rt::EnumName(row.param.skill); });

TEST_F(Skills, SkillThatCannotStartCostsNoCooldown) {
  Player& player = Play(Meadow({"@,k"}));
  Learn(player, Aura);
  auto tryIt = [&] {
    player.Tap(ControlType::Skill1);
    return player.hero().GetSkill(Aura)->onCooldown();
  };
  EXPECT_FALSE(tryIt()) << "unarmed";
  Give(player, "weapon_shovel");
  HeroOf(player).Taken();
  EXPECT_FALSE(tryIt()) << "taken";
  HeroOf(player).Idle();
  player.Use("k");
  Wait(0.4f);  // sooner, the next press would count as the second half of a double tap
  EXPECT_FALSE(tryIt()) << "carrying";
  player.Tap(ControlType::Action);
  EXPECT_TRUE(tryIt());

  Wait(player.hero().GetSkill(Aura)->duration() - 0.5f);
  EXPECT_EQ(Shown("HeroSkill_Aura"), 1);
  Wait(1);
  EXPECT_EQ(Shown("HeroSkill_Aura"), 0);
}

TEST_F(Skills, AttackPressedAfterSkillIsNotLost) {
  Player& player = PlayArmed({"@,,"});
  Learn(player, Aura);
  player.Hold(ControlType::Action);
  Frames(2);
  player.Tap(ControlType::Skill1);
  player.Release(ControlType::Action);
  Wait(1);
  player.Tap(ControlType::Action);
  EXPECT_EQ(StateOf(player), State::Attack);
}

TEST_F(Skills, DoubleTapDrinksOnlyOnePotion) {
  Player& player = PlayArmed({"@,,"});
  Give(player, "item_potion_heal", 3);
  player.hero().SetHealth(10);
  for (int taps = 0; taps < 2; ++taps) player.Tap(ControlType::QuickPanel1), Wait(0.1f);
  Wait(1);
  EXPECT_EQ(player.Has("item_potion_heal"), 2);
  player.hero().SetHealth(float(player.hero().maxHealth()));
  for (ControlType slot : {ControlType::QuickPanel1, ControlType::QuickPanel2}) player.Tap(slot), Wait(1);
  EXPECT_EQ(player.Has("item_potion_heal"), 2);
  Give(player, "item_potion_poison");
  TQEvents::SendS2S_UseItem(player.heroID(), {.slot = player.hero().backpack().GetSlotIndex("item_potion_poison"),
                                              .backpack = gameitem::Hero::BackpackType::Backpack});
  Wait(1);
  EXPECT_LT(player.hero().health(), float(player.hero().maxHealth()));
}

TEST_P(HeroWithEachDevice, DrinksPotionUnlessDisturbed) {
  Player& player = PlayArmed({"@,,"}, GetParam());
  Give(player, "item_potion_heroic");
  player.Tap(ControlType::QuickPanel1);
  Frames(2);
  ASSERT_EQ(StateOf(player), State::UsePotion);
  HeroOf(player).Gesture("waving");
  Wait(2);
  EXPECT_EQ(player.Has("item_potion_heroic"), 1);

  player.Tap(ControlType::QuickPanel1);
  Wait(0.7f);
  machine().Picture("drunk");
  EXPECT_EQ(player.Has("item_potion_heroic"), 0);
  EXPECT_EQ(std::vector({Shown("_Attack"), Shown("_Defence"), Shown("_Speed"), Shown("_Healing")}),
            std::vector({1, 1, 1, 0}));
  EXPECT_EQ(Shown("HeroSkill_Speed"), 1);

  Hit(player, 1e6f);
  EXPECT_EQ(Shown("HeroSkill_Speed") + Shown("BuffsSign"), 0);
}

// One drinks in the thick of a fight, and gets away at once.
TEST_F(Skills, PotionUsedDuringAttackIsNotCancelledByRunning) {
  Player& player = PlayArmed({"@,,,,,,,"});
  Give(player, "item_potion_heroic");
  player.Tap(ControlType::Action);
  Frames(2);
  ASSERT_EQ(StateOf(player), State::Attack);
  player.Tap(ControlType::QuickPanel1);
  const rt::Vec3 before = player.position();
  player.Steer({1, 0});
  Wait(1.5f);
  EXPECT_EQ(player.Has("item_potion_heroic"), 0);
  EXPECT_GT((player.position() - before).Length(), 1);
}

TEST_F(Skills, PotionUsedJustBeforeRunningIsNotCancelled) {
  Player& player = PlayArmed({"@,,,,,,,"});
  Give(player, "item_potion_heroic", 3);
  for (int left = 2; left >= 0; --left) {
    player.Hold(ControlType::QuickPanel1);
    Frames(left);  // from the key to the first step
    player.Steer({1, 0});
    Wait(0.7f);
    player.Release(ControlType::QuickPanel1);
    player.Steer({});
    Wait(1);
    EXPECT_EQ(player.Has("item_potion_heroic"), left);
  }
}

}  // namespace hero_test
