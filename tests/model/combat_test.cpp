#include "game/events/fights.h"
#include "game/events/items.h"
#include "game/events/things.h"
#include "game/location/targets.h"
#include "model_kit.h"

namespace model_test {
namespace {

using rpg::location::ITarget;

int Graves(const rpg::location::Location& location) {
  return int(std::ranges::count(location.objects, "hp_grave1", [](auto& o) { return o.second->gameItem()->itemID(); }));
}

struct ThreePeersTest : CoopTest {
  ThreePeersTest() : CoopTest(3) {}
};

TEST_F(ThreePeersTest, EveryPeerSeesHitAndAttackerGetsExperience) {
  rules.difficulties[1].enemyXPMultiplier = 1.25f;
  On(1);
  Hit("bob", "wolf", 5);
  OnEach([&] {
    EXPECT_EQ(location().GetBehavior<ITarget>("wolf")->health(), 15);
    EXPECT_EQ(Sent({"S2S"}), Lines{"S2S_Damaged wolf {attacker=bob receivedDamage=5 damageType=Poison}"});
  });
  On(2);
  Hit("cat", "wolf", 15);
  OnEach([&] {
    EXPECT_EQ(Sent({"S2S_Dead"}).size(), 1u);
    EXPECT_FALSE(location().Exist("wolf"));
    EXPECT_EQ(Ground(), "wood wood weapon_club");
    for (auto [heroID, experience] : {std::pair("ann", 0), {"bob", 13}, {"cat", 13}})
      EXPECT_EQ(hero(heroID).levelExperience(), experience) << heroID;
  });
}

TEST_F(ThreePeersTest, ExperienceGoesToAttackerNotReporterOfDeath) {
  On(1);
  Hit("bob", "wolf", 5);
  On(2);
  TQEvents::SendA2A_Die("wolf", DamageType::Hit);
  Settle();
  OnEach([&] {
    EXPECT_FALSE(location().Exist("wolf"));
    EXPECT_GT(hero("bob").levelExperience(), 0);
    EXPECT_EQ(hero("cat").levelExperience(), 0);
  });
}

TEST_F(CouchTest, EnvironmentDamageScalesWithBossHealth) {
  rules.difficulties[2].enemyHealthMultiplier = 2;
  rules.difficulties[2].coopEnemyHealthMultiplier = {1, 1.6f};
  game().SetDifficulty(GameDifficulty::Hard);
  location().AddRuntimeObject(Make("enemy_ogre"), {5, 0, 5}, Rotation::ZERO, nullptr, "ogre");
  Wait(1);  // it can't be hurt at first
  auto left = [&] {
    const auto* ogre = location().GetBehavior<ITarget>("ogre");
    return std::round(1000 * ogre->health() / ogre->maxHealth());
  };
  Hit("", "ogre", 100);
  EXPECT_EQ(left(), 900);
  Hit("ogre", "ogre", 100);
  EXPECT_EQ(left(), 800);
  Hit("ann", "ogre", 480);
  EXPECT_EQ(left(), 700) << "he has 1000 * 2 * 1.6 * 1.5";
}

TEST_F(ModelTest, AreaHealsAlikeAtEveryFrameRate) {
  for (const int framesPerSecond : {20, 60, 480}) {
    hero().SetHealth(10);
    Sent();
    for (int frame = 0; frame <= 1.3 * framesPerSecond; ++frame) {
      if (frame == 0) hero().AddPowerUp(PowerUpType::Heal, "area", 8);
      if (frame == int(1.3 * framesPerSecond)) hero().RemovePowerUp(PowerUpType::Heal, "area");
      game().Update(1 / float(framesPerSecond));
    }
    EXPECT_LE(Sent({"A2A_Heal"}).size(), 8u) << framesPerSecond;
    EXPECT_NEAR(hero().health(), 10 + 8 * 1.3, 0.01) << framesPerSecond;
  }
}

TEST_F(ModelTest, BlockedAndImmuneTargetsTakeNoDamage) {
  Give("shield_lid");
  hero().EquipShield(0);
  location().GetBehavior<rpg::location::Hero>("ann")->SetOnBlock(true);
  location().SetObjectState_Transform("wolf", {1, 0, 1}, Rotation::ZERO);
  TQEvents::SendA2A_Hit("wolf", {.target = "ann", .damageType = DamageType::Hit, .damage = 5});
  EXPECT_EQ(Sent({"S2S_Damaged"}), Lines{"S2S_Damaged ann {attacker=wolf blockedDamage=41 damageType=Hit}"});
  EXPECT_EQ(hero().health(), 100);

  TQEvents::SendM2A_EnemySetImmune("wolf", true);
  for (auto target : {"wolf", "torch", "nobody"}) Hit("ann", target, 50);
  TQEvents::SendA2A_Freeze("ann", {.target = "wolf", .duration = 0});
  TQEvents::SendA2A_Freeze("ann", {.target = "wolf", .duration = 2});
  EXPECT_EQ(Sent({"S2S"}), Lines{"S2S_Frozen wolf 2"});
}

TEST_F(CoopTest, HeroRespawnsOnBothPeersAfterLethalHit) {
  On(1);
  location().SetObjectState_Transform("bob", {30, 0, 0}, Rotation::ZERO);
  Hit("wolf", "bob", 100);
  OnEach([&] {
    EXPECT_EQ(Sent({"S2S_Dead"}), Lines{"S2S_Dead bob Poison"});
    EXPECT_EQ(Graves(location()), 1);
    EXPECT_EQ(hero("bob").health(), 100);
    EXPECT_EQ(PlaceOf("bob").x, 2);
  });
}

TEST_F(CoopTest, GuestsHitCountsIfCreatureHasJustBecomeImmune) {
  location().GetBehavior<rpg::location::Enemy>("wolf")->SetImmune(true);  // the joiner has yet to hear of it
  On(1);
  Hit("bob", "wolf", 5);
  const float left = location().GetBehavior<ITarget>("wolf")->health();
  OnEach([&] {
    const auto* wolf = location().GetBehavior<ITarget>("wolf");
    EXPECT_TRUE(wolf->health() == left && left < wolf->maxHealth());
  });
  On(0);
  Wait(3);  // no blow is on its way for so long
  On(1);
  Hit("bob", "wolf", 5);
  TQEvents::SendA2A_Die("wolf", DamageType::Hit);
  On(0);
  EXPECT_EQ(location().GetBehavior<ITarget>("wolf")->health(), left);
}

TEST_F(CoopTest, HostNeverDecidesThatGuestsHeroDies) {
  for (bool poisoned : {false, true}) {
    hero("bob").SetHealth(10);  // the master's copy has fallen behind
    if (poisoned) TQEvents::SendA2A_Heal("bob", {.value = -20});
    else Hit("wolf", "bob", 20);
    EXPECT_EQ(Sent({"A2A_Die"}), Lines{});
    EXPECT_EQ(hero("bob").health(), 1);
  }
  On(1);
  EXPECT_EQ(hero("bob").health(), 60);
  TQEvents::SendA2A_Heal("bob", {.value = -60});
  OnEach([&] { EXPECT_EQ(Sent({"S2S_Dead"}), Lines{"S2S_Dead bob Poison"}); });
}

TEST_F(ThreePeersTest, GuestCannotPoisonAnotherHero) {
  On(2);
  TQEvents::SendA2A_Heal("bob", {.value = -500});
  On(1);
  EXPECT_EQ(Sent({"A2A_Die"}), Lines{});
  EXPECT_EQ(TakeLog().size(), 2u) << "the master and the victim refuse it";
}

TEST_F(ModelTest, DifficultyDecidesWhetherDeadHeroLosesNewItems) {
  const std::tuple<LootWhenDie, std::string, std::string, Lines> cases[] = {
      {LootWhenDie::Keep, "wood*7 wood skin*2", "", {}},
      {LootWhenDie::Lose,
       "wood*3 wood",
       "",
       {"A2A_ItemLoosed ann {itemID=item_wood amount=4 playSound=true}",
        "A2A_ItemLoosed ann {itemID=item_skin amount=2 sequenceIndex=1 playSound=true}"}},
      {LootWhenDie::Drop, "wood*3 wood", "wood*4 skin*2", {}}};
  for (auto& [rule, carried, ground, announced] : cases) {
    rules.difficulties[1].lootWhenDie = rule;
    game().RemoveHero(game().firstHero());
    game().AddHero(NewHero("ann"), true);
    Give("item_wood", 3, 0);
    Give("item_wood", 1, 1);
    game().SaveCurrentLocationState("ann");
    Give("item_wood", 4, 0);
    Give("item_skin", 2);
    Hit("wolf", "ann", 500);
    EXPECT_EQ(Sent({"A2A_ItemLoosed"}), announced);
    EXPECT_EQ(Carried(), carried);
    EXPECT_EQ(Ground(), ground);
    EXPECT_TRUE(game().IsAllHeroesDeadAndDeathShown());
  }
}

// A guest can bring others close to death, and be there when a creature does the rest.
TEST_F(CoopTest, ItemsLostAtDeathAreReservedForTheirOwner) {
  const std::string heroes[] = {"ann", "bob"};
  for (int fallen : {0, 1}) {
    On(fallen);
    Give("item_skin", 9);
    Hit("wolf", heroes[fallen], 500);
    Wait(2);
    const std::string loid = DropLoids().at(0);
    for (int taker : {1 - fallen, fallen}) {
      On(taker);
      TQEvents::SendA2M_PickItem(heroes[taker], loid);
      Settle();
      EXPECT_EQ(Carried(heroes[taker]), taker == fallen ? "skin*9" : "") << heroes[taker];
    }
    hero(heroes[fallen]).TakeFromBackpack(kMain, "item_skin", 9);
  }
}

TEST_F(CoopTest, HeroWhoFallsToDeathLeavesNoGrave) {
  auto sinkTo = [&](float y) {
    OnEach([&] { location().SetObjectState_Transform("bob", {0, y, 0}, Rotation::ZERO); });
    Wait(1);
  };
  On(1);
  Give("item_wood");
  sinkTo(-50);
  EXPECT_EQ(Sent({"A2A_Die"}), Lines{}) << "nobody falls on this level";
  OnEach([&] { location().deathOnFall = true; });
  sinkTo(-4.99f);
  EXPECT_EQ(Sent({"A2A_Die"}), Lines{});
  sinkTo(-5);
  EXPECT_EQ(Sent({"A2A_Die"}), Lines{"A2A_Die bob Fall"});
  EXPECT_EQ(Carried("bob"), "wood");
  OnEach([&] {
    EXPECT_EQ(Sent({"A2A_Die"}), Lines{});
    EXPECT_TRUE(hero("bob").alive() && !game().OnFallDeath("bob"));
    EXPECT_EQ(Graves(location()), 0);
  });
}

TEST_F(CouchTest, HeroAtBrazierRevivesDeadFriend) {
  game().SetHeroAtTorch("torch", "ann");
  Hit("wolf", "ann", 100);
  Wait(1);
  EXPECT_FALSE(hero().alive() || game().IsAllHeroesDeadAndDeathShown());
  game().SetHeroAtTorch("torch", "bob");
  EXPECT_EQ(Sent({"M2A_Resurrected"}), Lines{}) << "not while no time passes";
  Wait(1);
  EXPECT_EQ(Sent({"M2A_Resurrected"}), Lines{"M2A_Resurrected ann 100"});
  EXPECT_EQ(PlaceOf("ann"), PlaceOf("torch"));
}

TEST_F(CoopTest, HealingAuraEndsWhenItsOwnerLeavesGame) {
  Hit("wolf", "ann", 50);
  TQEvents::SendA2A_PowerUpArea("ann", {.type = PowerUpType::Armor, .id = "own", .value = 1, .enter = true});
  On(1);
  TQEvents::SendA2A_PowerUpArea("ann", {.type = PowerUpType::Heal, .id = "aura", .value = 2, .enter = true});
  Settle();
  Wait(2);
  OnEach([&] { EXPECT_EQ(hero().health(), 54); });
  On(0);
  game().RemoveHero(game().GetHero("bob"));
  Settle();
  EXPECT_FALSE(hero().HasPowerUp(PowerUpType::Heal));
  EXPECT_TRUE(hero().HasPowerUp(PowerUpType::Armor));
}

TEST_F(CoopTest, GuestCanUseWellAndRepairTrain) {
  Hit("wolf", "bob", 40);
  Hit("wolf", "train", 2);
  On(1);
  TQEvents::SendA2M_Interact("bob", "well");
  Settle();
  Wait(1);
  TQEvents::SendA2M_StopInteraction("bob", "well");
  TQEvents::SendA2M_Interact("bob", "train");
  Settle();
  Wait(3);
  OnEach([&] {
    EXPECT_EQ(hero("bob").health(), 80);
    EXPECT_EQ(location().GetBehavior<ITarget>("train")->health(), 100);
  });
}

}  // namespace
}  // namespace model_test
