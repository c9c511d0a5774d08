#include "game/events/fights.h"
#include "characters/creatures/auto_behavior_tree.h"
#include "characters/creatures/pet_bt.h"
#include "characters/creatures/target_groups.h"
#include "creatures_kit.h"
#include "engine/sound/sound.h"
#include "game/events/heroes.h"
#include "game/events/items.h"
#include "game/events/things.h"
#include "game/events/tq_event_names.h"
#include "game/hero/new_heroes.h"
#include "kit/allocations.h"
#include "runtime/audio/audio.h"
#include "runtime/audio/audio_source.h"
#include "runtime/tree/behavior_tree.h"

RT_DESCRIBE(creatures_test::Nurse) {}

namespace creatures_test {
namespace {

class EachCreature : public CreatureTest, public testing::WithParamInterface<const char*> {};
INSTANTIATE_TEST_SUITE_P(, EachCreature,
                         testing::Values("enemy_wolf", "enemy_skeleton", "enemy_spitter", "enemy_imp", "enemy_nest",
                                         "enemy_blot", "enemy_spider", "enemy_puffball", "enemy_egg"),
                         [](const auto& info) { return std::string(info.param); });

TEST_P(EachCreature, HitsIdleHero) {
  Player& player = Play(Yard(GetParam()));
  player.Until(
      "the creature to hit the hero", [&] { return HitsTaken(player) > 0; }, 15);
  machine().Picture("hit");
}

TEST_P(EachCreature, CanBeKilledWithShovel) {
  Player& player = Play(Yard(GetParam()));
  GameHelpers::GiveStartItemsToHero(player.hero(), false);
  player.alert = true;
  player.hero().AddHeroPoints(8);  // an egg's two spiders bite hard
  for (int i = 0; i < 8; ++i)
    game::TQEvents::SendS2S_UseHeroPoint(player.heroID(), gameitem::HeroKinds::PointType::Health);
  Frames(4);
  player.hero().SetHealth(player.hero().maxHealth());
  const int experience = player.hero().levelExperience();
  player.Attack("foe");
  machine().Picture("beaten");
  Wait(0.3f);  // for what comes out of it
  player.Fight();
  player.Until(
      "the creature's body to disappear", [] { return !Host() && !App::game()->location()->Exist("foe"); }, 8);
  EXPECT_TRUE(player.hero().level() > 1 || player.hero().levelExperience() > experience);
}

TEST_F(CreatureTest, TollManIsHeardWellBeforeHeRuns) {
  Player& player = Play(Yard("enemy_imp"));
  Sound::SetMusicVolume(0);
  player.Until(
      "the toll man to paw the ground", [] { return Plays("melee2"); }, 5);
  Wait(0.4f);  // his battle cry has died away
  ASSERT_TRUE(rt::Audio::Open(rt::Audio::Output::Memory));
  Frames();
  EXPECT_GT(std::ranges::max(rt::Audio::Record(0.2f)), 0.1f);
  EXPECT_TRUE(Plays("melee2"));
}

TEST_F(CreatureTest, DeathSoundOutlastsPuffball) {
  Player& player = Play(Yard("enemy_puffball"));
  Wait(0.6f);  // new creatures are immune for a moment
  Wound("foe", 1000);
  player.Until(
      "the puffball to disappear", [] { return !Host(); }, 2);
  const auto* sound = rt::Resources::Load<rt::AudioClip>("Sounds/Creatures/puffball_death");
  EXPECT_TRUE(std::ranges::any_of(rt::World::current().All<rt::AudioSource>(),
                                  [&](const rt::AudioSource* source) { return source->IsPlayingClip(sound); }));
}

TEST_F(CreatureTest, ChasesAroundWallAndCrates) {
  Player& player = Play(Yard("enemy_skeleton", R"(
      "#######",
      "#,,x,,#",
      "#,@#F,#",
      "#,,#,,#",
      "#######")",
                             R"(, "x": {"item": "hp_crate"})"));
  player.Until(
      "the creature to hit the hero", [&] { return HitsTaken(player) > 0; }, 15);
}

TEST_F(CreatureTest, IgnoresUnreachableHeroAndGivesUpDistantOne) {
  Player& player = Play(Yard("enemy_skeleton", R"(
      "######################",
      "#,,,,,,,,,,,,,,,,,,,,#",
      "#,,,,,,,,,,,,,,,,@,F,#",
      "######################",
      "#################c####",
      "######################")",
                             R"(, "c": {"id": "caged", "item": "enemy_wolf", "ground": "grass"})"));
  player.Until(
      "the creature to notice the hero", [] { return Host()->target().alive(); }, 3);
  EXPECT_FALSE(Host("caged")->target());
  Host()->forceUpdate = true;
  player.fightsOnTheWay = false;
  player.WalkTo({3, 0, 7});
  player.Until(
      "the creature to lose its target", [] { return !Host()->target().target(); }, 7);
  EXPECT_EQ(Host()->enemyState(), bt::EnemyState::Idle);
}

TEST_F(CreatureTest, SleepsWhileUnseenButCanStillDie) {
  Player& player = Play(Yard("enemy_wolf", R"(
      "######################",
      "#@,,,,,,,,,,,,,,,,,F,#",
      "######################")"));
  Wait(1);
  EXPECT_FALSE(Host()->runner()->behaviorEnabled());
  Wound("foe", 1000);
  player.Until(
      "the creature's body to disappear", [] { return !Host(); }, 8);
}

TEST_F(CreatureTest, IsKnockedBackUnlessFrozen) {
  Player& player = Play(Yard("enemy_wolf"));
  Wait(0.6f);  // new creatures are immune for a moment
  game::TQEvents::SendA2A_Freeze(player.heroID(), {.target = "foe", .duration = 2});
  Frames(3);
  const rt::Vec3 frozenAt = player.PlaceOf("foe");
  Wound("foe", 1, player.heroID(), {0, 0, 2});
  Wait(1.5f);
  EXPECT_TRUE(Host()->frozen());
  EXPECT_LT(Distance(player.PlaceOf("foe"), frozenAt), 0.15f);

  player.Until(
      "the wolf to thaw and bite", [&] { return !Host()->frozen() && HitsTaken(player) > 0; }, 5);
  const float z = player.PlaceOf("foe").z;
  Wound("foe", 1, player.heroID(), {0, 0, 2});
  Wait(0.4f);
  EXPECT_GT(player.PlaceOf("foe").z, z + 1.2f);
}

TEST_F(CreatureTest, SkeletonLosesArmourBeforeItDies) {
  Play(Yard("enemy_skeleton"));
  Wait(0.6f);
  const std::vector armour = Host()->_ProtectionObjects;
  ASSERT_FALSE(armour.empty());
  Wound("foe", Host()->stats().protectionHealth - 1);
  Frames(2);
  EXPECT_TRUE(armour.front());
  Wound("foe", 2);
  Frames(2);
  EXPECT_FALSE(armour.front());
  EXPECT_TRUE(Host()->sceneTarget());
}

TEST_F(CreatureTest, GroupAttacksTargetThatOneMemberFinds) {
  const char* pack = R"("rpg.gameobject.Enemy_BT": {"_EnemyGroup": "pack"})";
  Player& player = Play(Yard("enemy_wolf", R"(
      "##################",
      "#@,n,,,,,,,,,f,,F#",
      "##################")",
                             fmt::format(R"(, "n": {{"id": "near", "item": "enemy_wolf", {0}}},
                                             "f": {{"id": "far", "item": "enemy_wolf", {0}}})",
                                         pack)));
  for (int visit = 0; visit < 2; ++visit) {
    if (visit) LeaveAndReturn();  // the group of the first visit has gone with it
    Wait(0.5f);
    EXPECT_EQ(Host("far")->target().loid(), player.heroID());
    EXPECT_FALSE(Host("foe")->target());
    EXPECT_EQ(TargetGroups::GetGroup("pack")->enemies.size(), 2u);
  }
}

TEST_F(CreatureTest, WolvesKeepOutOfTorchLight) {
  Player& player = Play(Yard("enemy_wolf", R"(
      "################",
      "#,,,,,,,,,,,,,,#",
      "#,,,,,,,,,,,,,,#",
      "#,,@t,,,,,,,,F,#",
      "#,,,,,,,,,,,,,,#",
      "#,,,,,,,,,,,,,,#",
      "################")",
                             R"(, "t": {"id": "torch", "item": "inter_torch"})"));
  App::game()->PutToBackpack(player.heroID(), gameitem::GameItemManager::CreateGameItem("item_torch"), 1);
  player.Use("torch");
  Wait(1);
  Host()->forceUpdate = true;
  Host()->runner()->UpdateBehaviorExecution();
  SetOn(player);
  Wait(10);
  machine().Picture("torch");
  EXPECT_EQ(HitsTaken(player), 0);
  EXPECT_GT(Distance(player.PlaceOf("foe"), player.PlaceOf("torch")), 2);
}

TEST_F(CreatureTest, ChasingCreatureSwitchesToNewTarget) {
  Player& player = Play(Field("enemy_skeleton", "", R"({"id": "crate", "item": "hp_crate", "position": [29, 0, 7]})"));
  Frames(3);
  Host()->forceUpdate = true;
  Host()->runner()->UpdateBehaviorExecution();
  SetOn(player);
  Wait(0.5f);
  game::TQEvents::SendS2S_SetTarget("foe", "crate");
  Until(
      "the crate to be struck", [&] { return machine().Heard(TQEventType::S2S_Damaged, "crate") > 0; }, 4.5f);
}

TEST_F(CreatureTest, SkeletonPatrolsItsPoints) {
  Player& player = Play(Field(
      "enemy_skeleton", R"(, "rpg.gameobject.Enemy_BT": {"_EnemyGroup": "watch", "_PatrolPoints": ["*/a", "*/b"]})",
      R"({"name": "a", "position": [23, 0, 9]}, {"name": "b", "position": [27, 0, 4]})"));
  for (Vec3 point : {Vec3{27, 0, 4}, {23, 0, 9}, {27, 0, 4}})
    Until(
        "the skeleton to reach its next point", [&] { return Distance(player.PlaceOf("foe"), point) < 0.5f; }, 8);
}

TEST_F(CreatureTest, SummonedCreaturesNeverAppearInWall) {
  Player& player = Play(Yard("enemy_toll_keeper", R"("#######", "#@,,F,#", "#######")"));
  Wait(1);
  Wound("foe", 1110);
  player.Until(
      "a summoned imp", [] { return Count("enemy_imp") == 1; }, 8);
  for (auto* object : App::game()->location()->GetAllLocationObjects())
    EXPECT_NEAR(player.PlaceOf(object->loid()).z, 3, 1) << object->gameItem()->itemID();
}

TEST_F(CreatureTest, SpitterSwitchesTargetAfterKill) {
  auto players = PlayOnCouch(Yard("enemy_spitter"), 2);
  Until(
      "the spitter's first target", [] { return bool(Host()->target()); }, 5);
  Player& first = *players[Host()->target().loid() == players[1]->heroID()];
  Player& next = *players[&first == players[0]];
  Wound(first.heroID(), 1e6f);
  const int blows = HitsTaken(next);
  Until(
      "a hit on the next target", [&] { return HitsTaken(next) > blows; }, 8);
}

TEST_F(CreatureTest, NestKeepsSpawningWhenGivenTarget) {
  Player& player = Play(Yard("enemy_nest"));
  Until(
      "an imp", [] { return Count("enemy_imp") == 1; }, 3);
  Champion(player);
  SetOn(player);
  Until(
      "another imp", [] { return Count("enemy_imp") == 2; }, 10);
}

TEST_F(CreatureTest, DashAndLeapMissHeroWhoStepsAside) {
  for (const char* id : {"imp", "spider"})
    Place(fmt::format(R"("rows": [",,,,,,,", ",,,,,,,", ",@,,F,,", ",,,,,,,", ",,,,,,,"],
                         "legend": {{"F": {{"id": "foe", "item": "enemy_{}"}}}})",
                      id),
          "", std::string("level_") + id);
  Player& player = Play("level_imp");
  for (std::string_view warning : {"melee2", "activation"}) {
    if (warning == "activation") App::LoadLevel("level_spider"), Frames(3), UntilShown();
    Until(
        "the attack's warning", [&] { return Plays(warning); }, 8);
    const Vec3 stood = player.position();
    const int blows = HitsTaken(player);
    player.Run({0, 1}, 0.6f);
    Until(
        "the creature to pass the hero's old place", [&] { return Distance(player.PlaceOf("foe"), stood) < 0.7f; },
        1.5f);
    Wait(0.4f);
    EXPECT_EQ(HitsTaken(player), blows) << warning;
  }
}

TEST_F(CreatureTest, CreatureKilledInLeapFallsToGround) {
  SetOn(Champion(Play(Yard("enemy_spider"))));
  auto height = [] { return Host()->transform().position().y; };
  Until(
      "a leap", [&] { return height() > 0.6f; }, 20);
  Wound("foe", 1000);
  Wait(0.6f);
  machine().Picture("dead");
  ASSERT_TRUE(Host()) << "it still lies there";
  EXPECT_NEAR(height(), 0, 0.1f);
}

TEST_F(CreatureTest, SwitchesTargetToNearestHero) {
  auto players = PlayOnCouch(Yard("enemy_skeleton"), 2);
  for (Player* player : players) Champion(*player);
  auto put = [&](const Player& player, float east) {
    const Vec3 place = player.PlaceOf("foe") + Vec3{east, 0, 0};
    game::TQEvents::SendM2A_Transform(player.heroID(), game::Transformation(place, {}));
  };
  put(*players[0], -1.1f);
  put(*players[1], -6);
  Until(
      "a bite", [&] { return HitsTaken(*players[0]) > 0; }, 5);
  ASSERT_EQ(Host()->target().loid(), players[0]->heroID());
  game::TQEvents::SendA2A_Freeze(players[0]->heroID(), {.target = "foe", .duration = 2});  // so its blow ends
  Wait(0.6f);
  put(*players[0], -1);
  Wait(0.1f);
  put(*players[1], 0.8f);
  Wait(1);
  EXPECT_EQ(Host()->target().loid(), players[1]->heroID());
}

TEST_F(CreatureTest, BlotSplitsOnDeathUnlessFrozen) {
  AddFile("Trees/misspelt.tree", "like Trees/creature\ndeath:\n  Until EnemySlugDeath enemy_blott\n");
  Player& player = Play(Yard("enemy_blot", R"("#######", "#@,,F,#", "#,,i,x#", "#######")", R"(,
      "i": {"id": "iced", "item": "enemy_blot"}, "x": {"id": "odd", "item": "enemy_blot",
            "rpg.gameobject.AutoBehaviorTree": {"_Behavior": "Trees/misspelt"}})"));
  Wait(0.6f);
  game::TQEvents::SendA2A_Freeze(player.heroID(), {.target = "iced", .duration = 5});
  Frames(2);
  Wound("iced", 1000);
  Wound("odd", 1000);
  Wait(0.5f);
  EXPECT_EQ(Count("enemy_blot_small"), 0);
  EXPECT_FALSE(TakeErrors().empty());
  rt::Destroy(&Host("odd")->object());

  Wound("foe", 1000);
  Frames(6);
  TakeErrors();
  EXPECT_EQ(Count("enemy_blot_small"), 2);
  EXPECT_EQ(Host(player.Nearest("enemy_blot_small"))->target().loid(), player.heroID());
  EXPECT_FALSE(Host());
  Until(
      "the frozen blot to disappear", [] { return !Host("iced"); }, 4);
}

TEST_F(CreatureTest, PuffballKilledWhileSwellingDoesNoDamage) {
  Player& player = Play(Yard("enemy_puffball"));
  Until(
      "the puffball to swell", [] { return Plays("cast2"); }, 5);
  Wait(0.7f);
  machine().Picture("swollen");
  Wound("foe", 1000);
  Until(
      "it to go", [] { return !Host(); }, 2);
  EXPECT_EQ(HitsTaken(player), 0);
  EXPECT_EQ(machine().Heard(TQEventType::M2M_Drop, "foe"), 1);
}

TEST_F(CreatureTest, PetsFollowOwnerAndAttackEnemies) {
  using Skill = gameitem::HeroKinds::SkillType;
  Player& player = Champion(Play(Field("enemy_skeleton")));
  player.fightsOnTheWay = false;
  gameitem::Hero& hero = player.hero();
  for (int slot = 0; Skill skill : {Skill::UnleashHounds, Skill::Duplicate}) {
    while (hero.level() < hero.GetSkill(skill)->heroLevel()) hero.AddExperience(hero.GetNextLevelExperience());
    ASSERT_TRUE(hero.UpgradeSkill(skill) && hero.SetQuickSkill(skill, slot++));
  }
  for (ControlType button : {ControlType::Skill1, ControlType::Skill2}) Wait(1), player.Tap(button);
  player.WalkTo({5, 0, 7});
  Wait(3);
  machine().Picture("pets");
  EXPECT_GE(Count("pet_skill_kotopes"), 1);
  EXPECT_GE(Count("pet_skill_hero_incognito"), 1);
  for (auto* pet : rt::World::current().All<gameobject::Pet_BT>())
    EXPECT_LT(Distance(pet->transform().position(), player.position()), 4);

  player.WalkTo({18, 0, 7});
  Until(
      "the pets to win", [&] { return !player.Alive("foe"); }, 10);
}

TEST_F(CreatureTest, SummonedPetsAreReplacedAndKeepOwnerAfterLoad) {
  using Skill = gameitem::HeroKinds::SkillType;
  Player& player = Champion(Play(Place(R"("rows": [",,,,,,", ",,@,,,", ",,,,,,"])")));
  gameitem::Hero& hero = player.hero();
  while (hero.level() < hero.GetSkill(Skill::UnleashHounds)->heroLevel())
    hero.AddExperience(hero.GetNextLevelExperience());
  ASSERT_TRUE(hero.UpgradeSkill(Skill::UnleashHounds) && hero.SetQuickSkill(Skill::UnleashHounds, 0));
  auto hounds = [&] {
    int count = 0;
    for (auto* pet : rt::World::current().All<gameobject::Pet_BT>())
      count += pet->petOwner() && pet->petOwner() == gameobject::GameItemObject::GetByLOID(player.heroID());
    return count;
  };
  for (int call = 0; call < 3; ++call) {
    player.hero().ClearSkillCooldowns();
    player.Tap(ControlType::Skill1);
    Wait(3);
    EXPECT_TRUE(hounds() == 2 && Count("pet_skill_kotopes") == 2) << call;
  }

  game::TQEvents::SendA2A_Hit("", {player.heroID(), game::DamageType::Hit, 1e6f, {}});
  Wait(6);
  App::game()->ResurrectHero(player.heroID());
  Wait(2);
  EXPECT_EQ(hounds(), 2);

  App::SaveGame();
  Wait(1);
  Restart(machine());
  Play({});
  Wait(1);
  EXPECT_EQ(hounds(), 2);
  LeaveAndReturn();
  Wait(1);
  EXPECT_EQ(Count("pet_skill_kotopes"), 0);
}

// Seeing an idle hero, and with a letter within reach
class EachGloamfenCreature : public CreatureTest, public testing::WithParamInterface<const char*> {};
INSTANTIATE_TEST_SUITE_P(, EachGloamfenCreature, testing::Values("woof", "skeleton"),
                         [](const auto& typo) { return std::string(typo.param); });

TEST_P(EachGloamfenCreature, AttacksTargetInReach) {
  Player& player = Champion(Play(Yard(fmt::format("enemy_gf_{}", GetParam()),
                                      R"("###########", "#,,,,,,,,,#", "#,,,@,LF,,#", "#,,,,,,,,,#", "###########")",
                                      R"(, "L": {"id": "letter", "item": "hp_base_gloamfen"})")));
  unevenFrames = true;
  Wait(0.6f);
  Host()->SetTarget(gameobject::GameItemObject::GetByLOID("letter")->sceneTarget());
  auto bites = [&] { return machine().Heard(TQEventType::S2S_Damaged, "letter") + HitsTaken(player); };
  const int before = bites();
  Wait(9);
  EXPECT_GE(bites() - before, 3);
}

TEST_F(CreatureTest, AbsurdNumbersFromPeersAreIgnored) {
  Player& player = Play(Field("enemy_toll_keeper", R"(, "rpg.gameobject.Enemy_BT": {"_PushBackSensivity": 1})"));
  Wait(0.6f);
  const Vec3 stood = player.PlaceOf("foe");
  Wound("foe", 1, "", {0, 0, 1e15f});
  game::TQEvents::SendA2A_Freeze(player.heroID(), {.target = "foe", .duration = 1e30f});
  for (int kind : {INT_MIN, -12, 12, INT_MAX})
    game::TQEvents::SendM2O_EnemyPlaySound("foe", Enemy_BT::SoundType(kind), false);
  Wait(0.5f);
  EXPECT_FALSE(Host()->frozen());
  EXPECT_LT(Distance(player.PlaceOf("foe"), stood), 0.1f);
}

#ifdef __SANITIZE_ADDRESS__
TEST_F(CreatureTest, BehaviourTreesAllocateNothingWhileChasingOrWaiting) {
  Player& player =
      Play(Yard("enemy_skeleton", R"("##########", "#,@,,,F,s#", "#,w,,b,,,#", "##########")",
                R"(, "w": {"item": "enemy_wolf"}, "s": {"item": "enemy_spitter"}, "b": {"item": "enemy_sexton"})"));
  Champion(player);
  Wait(8);
  for (Enemy_BT* host : rt::World::current().All<Enemy_BT>()) {
    host->behaviorTree()->Tick();  // whatever is just due
    host->behaviorTree()->Tick();
    kit::allocations() = 0;
    for (int tick = 0; tick < 20; ++tick) host->behaviorTree()->Tick();
    EXPECT_EQ(kit::allocations(), 0) << host->itemID();
  }
}
#endif

}  // namespace
}  // namespace creatures_test
