#include "game/location/targets.h"
#include "game/events/fights.h"
#include "game/events/items.h"
#include "game/events/things.h"

#include "game/hero/hero.h"
#include "game/location/markers.h"
#include "kit/scripted_random.h"
#include "location_kit.h"

namespace location_test {
namespace {

using TargetTest = LocationTest;
using enum DamageType;

TEST_F(TargetTest, TargetTypeDecidesItsDamageImmunities) {
  const std::pair<const char*, std::vector<DamageType>> kinds[] = {
      {"enemy_rat", {Fall, PoisonOnlyHero}},
      {"enemy_skeleton", {Poison, Fall, PoisonOnlyHero}},
      {"enemy_zombie", {Poison, Fall, PoisonOnlyHero}},
      {"pet_skeleton", {Fall, PoisonOnlyHero}},
      {"hp_tree", {Poison, Fall, PoisonOnlyHero}},
      {"inter_bomb", {Hit, HitNotBlockable, Poison, Fall, PoisonOnlyHero, Drown}},
      {"inter_explosion", {}},
      {"inter_train", {}},
      {"hero_ann", {}},
  };
  for (auto& [itemID, deafTo] : kinds) {
    auto& target = Add<ITarget>(itemID, itemID);
    Wait(0.5f);
    for (DamageType type : {Hit, HitNotBlockable, Explosion, Poison, Fall, PoisonOnlyHero, Drown, Fire}) {
      float blocked = -1;
      EXPECT_EQ(target.CalculateReceivedDamage(7, type, nullptr, blocked), std::ranges::count(deafTo, type) ? 0 : 7)
          << itemID << " " << int(type);
      EXPECT_EQ(blocked, 0);
    }
  }
}

TEST_F(TargetTest, NewCreaturesAreImmuneForHalfSecond) {
  Wait(0.25f);
  auto& rat = Add<Enemy>("enemy_rat");
  float blocked;
  Wait(0.25f);
  EXPECT_EQ(rat.CalculateReceivedDamage(7, Hit, nullptr, blocked), 0);
  Wait(0.25f);
  EXPECT_EQ(rat.CalculateReceivedDamage(7, Hit, nullptr, blocked), 7);
  rat.SetImmune(true);
  EXPECT_EQ(rat.CalculateReceivedDamage(7, Hit, nullptr, blocked), 0);
}

TEST_F(TargetTest, ProtectedCreatureHasExtraHealth) {
  auto& skeleton = Add<Enemy>("enemy_skeleton");
  skeleton.OnDamage(25, Hit);
  EXPECT_EQ(std::tuple(skeleton._protectionHealth(), skeleton.enemyHealth(), skeleton.health()),
            std::tuple(-1.5f, 20, 5));
  skeleton.OnDamage(5, Hit);
  EXPECT_FALSE(skeleton.alive());

  auto& rat = Add<Enemy>("enemy_rat", "rat");
  rat.SetProtectionHealth(5);  // it has none to be a fraction of
  EXPECT_EQ(rat.health(), 20);
}

TEST_F(TargetTest, DeadCreaturesDropTheirLootOnce) {
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {"enemy_rat", "", "drop_rat"}, {"enemy_rat", "drop_key", "drop_key"},    {"enemy_zombie", "", nullptr},
      {"hp_tree", "", "drop_tree"},  {"hp_tree", "drop_key", "drop_key"},      {"hp_stone", "", nullptr},
      {"pet_skeleton", "", nullptr}, {"pet_skeleton", "drop_key", "drop_key"},
  };
  for (auto [itemID, own, dropped] : cases) {
    Load("");
    auto& target = Add<ITarget>(itemID);
    location->GetBehavior<Behavior>("it")->drop = own;
    target.OnDamage(target.maxHealth() - 1, Hit);
    EXPECT_EQ(Sent(), Lines{});
    target.OnDamage(2, Hit);
    target.OnDamage(2, Hit);
    EXPECT_EQ(Sent(), dropped ? Lines{fmt::format("M2M_Drop it {{dropID={} position=(1 0 2)}}", dropped)} : Lines{});
  }
}

TEST_F(TargetTest, BossKeepsItsHealthAfterLoad) {
  Load("'boss':{'iid':'enemy_boss'}", "{'objects':{'boss':{'be':{'eh':0.5}}}}");
  EXPECT_EQ(location->GetBehavior<Enemy>("boss")->health(), 700);
  for (auto [blow, left] : {std::pair(200, 500), std::pair(500, 0)}) {
    location->GetBehavior<Enemy>("boss")->OnDamage(float(blow), Hit);
    Reload();
    EXPECT_EQ(location->GetBehavior<Enemy>("boss")->health(), left);
  }
}

TEST_F(TargetTest, HeroBlocksFrontalHitsAndArmourReducesRest) {
  using Definition = rpg::gameitem::Hero;
  auto& ann = Add<Hero>("hero_ann");
  ann.hero().InitHero(vald::FromJSON<Definition::SkillsData>(
      Json("{'skills':{'Aura':{'levels':[{'value':100,'duration':5}]},'Freeze':{'levels':[{'duration':3}]}}}")));
  ann.hero().PutToBackpack(Definition::BackpackType::Backpack, Make("shield_door"), 1, 0);
  ann.hero().EquipShield(0);
  const Transformation front({1, 0, 5}), behind({1, 0, -5});
  auto blow = [&](float damage, DamageType type, const Transformation* from) {
    float blocked, received = ann.CalculateReceivedDamage(damage, type, from, blocked);
    return fmt::format("{:.1f} blocked {}", received, blocked);
  };

  EXPECT_EQ(blow(8, Hit, &front), "8.0 blocked 0");
  ann.SetOnBlock(true);
  EXPECT_EQ(blow(8, Hit, &front), "0.0 blocked 10");
  EXPECT_EQ(blow(14, Hit, &front), "4.0 blocked 10");
  EXPECT_EQ(blow(8, Hit, &behind), "8.0 blocked 0");
  EXPECT_EQ(blow(8, HitNotBlockable, &front), "8.0 blocked 0");

  ann.hero().AddPowerUp(rpg::game::PowerUpType::Armor, "area", 100);
  EXPECT_EQ(blow(70, Hit, nullptr), "10.0 blocked 0");
  EXPECT_EQ(blow(70, Poison, nullptr), "70.0 blocked 0");
  EXPECT_EQ(blow(2, Hit, nullptr), "1.0 blocked 0");
  ann.hero().UpgradeSkill(Definition::SkillType::Aura);
  ASSERT_TRUE(ann.hero().UseSkill(Definition::SkillType::Aura));
  EXPECT_EQ(blow(490, Hit, nullptr), "10.0 blocked 0");
  EXPECT_EQ(blow(70, Poison, nullptr), "10.0 blocked 0");

  EXPECT_EQ(ann.GetFreezeDuration(), 0);
  ann.hero().UpgradeSkill(Definition::SkillType::Freeze);
  EXPECT_EQ(ann.GetFreezeDuration(), 3);

  ann.OnDamage(20, Hit);
  EXPECT_EQ(ann.hero().health(), 30);
}

TEST_F(TargetTest, SpawnPointStaysTakenUntilItsCreatureDies) {
  Load("'den':{'t':{'p':{'x':3}},'iid':'locobj_spawn','bs':{'st':'spawn_rats'}}");
  kit::ScriptedRandom draws{0};
  location->GetBehavior<Spawn>("den")->DoSpawn(4);
  EXPECT_EQ(Sent(), Lines{"M2M_Spawn den {spawnID=spawn_rats heroLevel=4 position=(3 0 0)}"});
  TQEvents::SendM2M_Spawned("den", "rat1");
  TQEvents::SendS2S_Dead("rat2", Hit);
  Sent();

  Reload();
  Spawn& den = *location->GetBehavior<Spawn>("den");
  EXPECT_EQ(std::pair(den.spawned, den.spawnedLOID), std::pair(true, std::string("rat1")));
  TQEvents::SendS2S_Dead("rat1", Hit);
  Sent();
  EXPECT_FALSE(den.changed());
}

}  // namespace
}  // namespace location_test
