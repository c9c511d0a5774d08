/*
 * Checks how a hero learns skills, places them in quick slots and uses them. Learning goes through
 * UpgradeSkill, which unlocks further skills and fills a free quick slot; UseSkill then starts a
 * cooldown that Wait lets run down. The fixture collects events along the way, so tests clear or
 * read them before the part whose events they compare.
 */
#include "game/events/heroes.h"
#include "hero_kit.h"

namespace hero_test {
namespace {

using HeroSkillsTest = HeroTest;
using enum Hero::SkillType;
using Skills = std::vector<Hero::SkillType>;

TEST_F(HeroSkillsTest, LearnedSkillUnlocksNextOnes) {
  // A row names a skill and what becomes available once it is learned. The order matters: the loop
  // learns them from top to bottom, and a skill must have been opened by an earlier row.
  const std::pair<Hero::SkillType, Skills> opens[] = {
      {None, {RoundAttack, PowerUpArmor}},
      {RoundAttack, {Aura}},
      {Aura, {PowerAttack, Freeze}},
      {PowerAttack, {FireAttack}},
      {Freeze, {LightingAttack}},
      {LightingAttack, {TornadoAttack, Speed}},
      {Speed, {PoisonAttack}},
      {PoisonAttack, {Invisible, UnleashHounds, Ghosts, Duplicate}},
      {PowerUpArmor, {PowerUpDamage}},
      {PowerUpDamage, {PowerUpHeal}},
  };
  Skills all;
  for (auto& [name, number] : rt::TypeOf<Hero::SkillType>().enumerators) all.push_back(Hero::SkillType(number));
  // One level with default values for every skill, so that only the order of unlocking decides
  // what can be learned.
  for (auto type : all) skills->skills[type].levels = {{}};
  hero->InitHero(skills);

  Skills available;
  for (auto& [learned, expected] : opens) {
    ASSERT_TRUE(learned == None || hero->UpgradeSkill(learned));
    Skills opened;
    // Skills opened earlier stay available and are filtered out. The rest come in the order of the
    // enumerators, which the expected lists follow.
    for (auto type : all)
      if (hero->IsSkillAvailable(type) && !std::ranges::count(available, type)) opened.push_back(type);
    EXPECT_EQ(opened, expected) << rt::EnumName(learned);
    available.insert(available.end(), opened.begin(), opened.end());
  }
  for (auto type : all) EXPECT_EQ(hero->GetSkill(type)->isGFSkill(), int(type) >= 100);
  // The first three that were learned took the quick slots.
  EXPECT_EQ(Sent(),
            (Lines{"S2S_QuickPanelSkillSet skillType=RoundAttack", "S2S_QuickPanelSkillSet slot=1 skillType=Aura",
                   "S2S_QuickPanelSkillSet slot=2 skillType=PowerAttack"}));
}

TEST_F(HeroSkillsTest, SkillUpgradeNeedsHeroLevelAndItems) {
  auto round = hero->GetSkill(RoundAttack);
  // Before it is learned, a skill already shows the values of its first level, here 10; the second
  // level gives 15.
  EXPECT_EQ(std::tuple(round->hasSkill(), round->value(), round->value2(), round->pushBack()),
            std::tuple(false, 10, 2, 1));
  EXPECT_FALSE(hero->IsSkillAvailable(PowerUpArmor) || hero->UpgradeSkill(PowerUpArmor));
  EXPECT_FALSE(hero->GetSkill(Freeze) || hero->CanUpgradeSkill(Freeze) || hero->UpgradeSkill(Freeze));

  // The nine skins in the chest do not count towards the cost. The two in the main backpack are
  // too few, and one more in another slot makes the required three, so stacks are added up.
  ASSERT_TRUE(hero->PutToBackpack(kChest, Make("item_skin"), 9));
  Give("item_skin", 2);
  EXPECT_FALSE(hero->CanUpgradeSkill(RoundAttack));
  Give("item_skin", 1, 3);
  EXPECT_TRUE(hero->CanUpgradeSkill(RoundAttack) && hero->UpgradeSkill(RoundAttack));
  EXPECT_EQ(hero->GetItemAmount("item_skin"), 3);  // the caller takes the cost
  EXPECT_TRUE(hero->IsSkillAvailable(RoundAttack));
  // The second level needs hero level 2, which the 100 experience below provides.
  EXPECT_FALSE(hero->CanUpgradeSkill(RoundAttack) || hero->UpgradeSkill(RoundAttack));

  hero->AddExperience(100);
  events.clear();
  EXPECT_TRUE(hero->CanUpgradeSkill(RoundAttack) && hero->UpgradeSkill(RoundAttack));
  EXPECT_EQ(std::tuple(round->skillLevel(), round->value(), round->heroLevel()), std::tuple(2, 15, 2));
  EXPECT_FALSE(round->GetNextLevelParams() || hero->CanUpgradeSkill(RoundAttack) || hero->UpgradeSkill(RoundAttack));
  // The skill already has its quick slot, so a further level sends nothing.
  EXPECT_EQ(Sent(), Lines());
}

TEST_F(HeroSkillsTest, SkillUpgradeIsFlaggedWhenAffordable) {
  auto state = [&] { return std::pair(hero->newSkillUpgrade, hero->newSkillUpgrades()); };
  Give("item_crystal_blue", 5);
  Give("item_skin", 3);
  EXPECT_EQ(state(), std::pair(true, Skills{RoundAttack}));
  // Dropping the flag keeps the list. Another skin opens no new upgrade, so the flag stays down;
  // it rises again below when Aura joins the list.
  hero->DropNewSkillUpgradeFlag();
  Give("item_skin");
  EXPECT_EQ(state(), std::pair(false, Skills{RoundAttack}));

  ASSERT_TRUE(hero->UpgradeSkill(RoundAttack));
  Give("item_sc");
  EXPECT_EQ(state(), std::pair(true, Skills{Aura}));
  // Aura needs five blue crystals. With four left, both the list and the flag are withdrawn.
  ASSERT_TRUE(hero->TakeFromBackpack(kMain, "item_crystal_blue", 1));
  EXPECT_EQ(state(), std::pair(false, Skills()));
}

TEST_F(HeroSkillsTest, SkillCannotBeReusedDuringCooldown) {
  auto round = hero->GetSkill(RoundAttack);
  auto state = [&] { return std::tuple(round->onSkill(), round->onCooldown(), round->cooldownNormalized()); };
  EXPECT_FALSE(hero->UseSkill(RoundAttack) || hero->UseSkill(Freeze));
  // UpgradeSkill succeeds without items in the backpack; checking the cost is left to
  // CanUpgradeSkill.
  ASSERT_TRUE(hero->UpgradeSkill(RoundAttack));
  // Removes the quick slot event that learning has sent, as only uses are compared at the end.
  events.clear();
  Wait(1);

  EXPECT_TRUE(hero->UseSkill(RoundAttack));
  EXPECT_EQ(state(), std::tuple(true, true, 1));
  Wait(2);
  // The cooldown lasts 8 seconds: after 2 of them 6 / 8 = 0.75 remains, and the 6 seconds below
  // end it. The skill's own effect is over sooner.
  EXPECT_EQ(state(), std::tuple(false, true, 0.75));
  EXPECT_FALSE(hero->UseSkill(RoundAttack));
  Wait(6);
  EXPECT_EQ(state(), std::tuple(false, false, 0));
  EXPECT_TRUE(hero->UseSkill(RoundAttack));
  // Ends only the cooldown; the skill that is running goes on.
  hero->ClearSkillCooldowns();
  EXPECT_EQ(state(), std::tuple(true, false, 0));
  hero->SetHealth(0);
  EXPECT_FALSE(hero->UseSkill(RoundAttack));
  // Two uses succeeded, and the refused ones sent nothing.
  EXPECT_EQ(Sent(), Lines(2, "S2S_HeroSkillUsed RoundAttack"));
}

TEST_F(HeroSkillsTest, SkillCanBeInOnlyOneQuickSlot) {
  // A skill need not be learned to be placed. Setting Aura in slot 2 takes it out of slot 0.
  EXPECT_TRUE(hero->SetQuickSkill(Aura, 0) && hero->SetQuickSkill(RoundAttack, 1) && hero->SetQuickSkill(Aura, 2));
  EXPECT_FALSE(hero->SetQuickSkill(Aura, 3) || hero->SetQuickSkill(Aura, -1));
  EXPECT_FALSE(hero->SetQuickSkill(Ghosts, 0)) << "the skills' data don't know it";
  EXPECT_TRUE(hero->SetQuickSkill(None, 1));
  // Indices outside 0 to 2 read as None instead of failing.
  for (int i = -1; i <= 3; ++i) EXPECT_EQ(hero->GetQuickSkill(i), i == 2 ? Aura : None);
  EXPECT_EQ(std::pair(hero->GetQuickSkillIndex(Aura), hero->GetQuickSkillIndex(RoundAttack)), std::pair(2, -1));
  // Three placements and one clearing succeeded; the refused calls sent no event.
  EXPECT_EQ(Sent().size(), 4u);
}

}  // namespace
}  // namespace hero_test
