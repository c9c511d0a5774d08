/*
 * Plays hazards, smashable objects and hero skills through a Player who walks, fights and taps the
 * controls, alone or with a guest online. Yard builds a small walled place with a few things in a
 * row, and the tests then look at health, named effects in the scene, recorded sound or the hero's
 * power-ups around an action. Online, conditions are run on both machines, because what one peer
 * causes has to show on the other.
 */
#include "data/game_item_manager.h"
#include "engine/sound/sound.h"
#include "game/game.h"
#include "game/hero/hero.h"
#include "game/location/location.h"
#include "kit/play_test.h"
#include "runtime/audio/audio.h"
#include "runtime/scene/resources.h"
#include "runtime/scene/world.h"
#include "stage/game_item_object.h"
#include "world/hazards/hazards.h"
#include "world/hazards/tower.h"

namespace {

using namespace rpg;
using namespace rpg::gameobject;
using kit::Player;
using SkillType = gameitem::HeroKinds::SkillType;

class EffectsInPlay : public kit::PlayTest {
 protected:
  // The things stand in a row, north of the start, and have their signs for loids.
  std::string Yard(const std::vector<std::string>& items) {
    // Item i takes column 2 + 2 * i, so the signs A, B and C stand at 2, 4 and 6. The row is nine
    // wide and a fourth item would replace the wall at 8, so pass three at most.
    std::string legend, row = "#.......#";
    for (std::size_t i = 0; i < items.size(); ++i) {
      char sign = row[2 + 2 * i] = char('A' + i);
      legend += fmt::format(R"({0}"{1}": {{"id": "{1}", "item": "{2}"}})", i ? ", " : "", sign, items[i]);
    }
    // It only stands there, and takes a lot.
    AddFile("Enemies/enemy_gf_stone_boss.object.json", R"({"template": "Figures/skeleton", "layer": "Enemy",
      "rpg.gameobject.GameItemObject": {"_ItemID": "enemy_gf_stone_boss"}, "CapsuleCollider": {"_Center": [0, 1, 0]}})");
    return Place(fmt::format(R"("rows": ["#########", "#.......#", "{}", "#.......#", "#.@.....#", "#.......#",
                                         "#########"], "legend": {{{}}})",
                             row, legend));
  }
  static float HealthOf(std::string_view loid) { return GameHelpers::GetSceneTarget(loid).target()->health(); }
  static bool Shows(std::string_view name) { return rt::World::current().Find(name) != nullptr; }

  static void Arm(Player& player) {
    player.Do([&] {
      if (player.hero().weapon()) return;
      auto shovel = gameitem::GameItemManager::CreateGameItem("weapon_shovel");
      player.hero().PutToBackpack(gameitem::HeroKinds::BackpackType::Backpack, shovel, 1);
    });
  }
  static void Use(Player& player, SkillType skill) {
    Arm(player);
    player.Do([&] {
      // GetSkill gives a pointer to const, so the cast is needed to raise the skill to level 1. It
      // then goes into quick slot 0, the one that Skill1 sets off, in place of the skill a former
      // call put there.
      std::const_pointer_cast<gameitem::Hero::Skill>(player.hero().GetSkill(skill))->SetSkillLevel(1);
      player.hero().SetQuickSkill(skill, 0);
    });
    player.Tap(ControlType::Skill1);
  }
};

TEST_F(EffectsInPlay, SmashedObjectsStayGoneWhenLocationIsReentered) {
  Player& player = Play(Yard({"hp_barrel", "hp_crate", "hp_grave1"}));
  Arm(player);
  player.Attack("A");
  machine().Picture("barrel");
  EXPECT_TRUE(Shows("break_wood"));
  player.Attack("C");
  LeaveAndReturn();
  EXPECT_FALSE(GameItemObject::GetByLOID("A"));
  // The crate was not touched; it shows that the yard itself came back and just the smashed things
  // are missing.
  EXPECT_TRUE(GameItemObject::GetByLOID("B"));
  EXPECT_FALSE(GameItemObject::GetByLOID("C"));
}

TEST_F(EffectsInPlay, SpikesAndEmbersHurtHeroWhoStepsOnThem) {
  Player& player = Play(Yard({"enemy_trap_trigger", "enemy_area_fire", "enemy_trap_spikes"}));
  // A potion would put back the health whose loss is awaited below, and fights could hurt the hero
  // before a hazard does.
  player.fightsOnTheWay = player.usesPotions = false;
  for (const char* hazard : {"A", "B", "C"}) {
    player.WalkTo(player.PlaceOf(hazard) - rt::Vec3{0, 0, 2});
    float health = HealthOf(player.heroID());
    player.WalkTo(player.PlaceOf(hazard), 0.7f);
    Until(
        hazard, [&] { return HealthOf(player.heroID()) < health; }, 4);
    machine().Picture(hazard);
    // He steps off again before the next round reads his health, so one hazard's harm is not taken
    // for another's.
    player.WalkTo(player.PlaceOf(hazard) - rt::Vec3{0, 0, 2});
  }
}

// The loudest sample of the next 0.9 s.
float Loudest() {
  EXPECT_TRUE(rt::Audio::Open(rt::Audio::Output::Memory));
  rt::World::current().Frame(0);
  return std::ranges::max(rt::Audio::Record(0.9f));
}

TEST_F(EffectsInPlay, SpikesAreHeardBeforeTheyRise) {
  Player& player = Play(Yard({"enemy_trap_spikes"}));
  Sound::SetMusicVolume(0);
  player.WalkTo(player.PlaceOf("A") - rt::Vec3{0, 0, 2});
  // Seeing the spikes up first and then down finds the start of a resting phase; waiting for down
  // alone could begin anywhere in it. The sound recorded after that comes ahead of the next rise.
  for (Trap::State state : {Trap::State::Up, Trap::State::Down})
    Until(
        "the spikes to move", [&] { return GameItemObject::GetByLOID<Trap>("A")->state() == state; }, 4);
  Wait(0.6f);
  EXPECT_GT(Loudest(), 0.1f);
}

TEST_F(EffectsInPlay, FirePlatesAndInkAreHeardBeforeTheyHurt) {
  Player& player = Play(Yard({}));
  Sound::SetMusicVolume(0);
  Wait(1);
  const float quiet = Loudest();
  for (const char* hazard : {"Enemies/enemy_area_fire", "Enemies/enemy_area_brew", "Enemies/enemy_trap_trigger",
                             "Effects/Creatures/hot_ink"}) {
    auto* effect = rt::World::current().Copy(*rt::Resources::Load<rt::SceneObject>(hazard));
    effect->transform().SetPosition(player.position() + rt::Vec3{2, 0, 0});
    EXPECT_GT(Loudest(), 2 * quiet) << hazard;
    // Removed at once, or its sound could still count for the next hazard.
    rt::World::current().DestroyImmediate(effect);
  }
}

TEST_F(EffectsInPlay, AttackSkillsHurtTargetAheadThenEnd) {
  Player& player = Play(Yard({"enemy_gf_stone_boss"}));
  // The player's own blows would lower the very health that the skills have to lower.
  player.fightsOnTheWay = false;
  for (SkillType skill :
       {SkillType::PowerAttack, SkillType::RoundAttack, SkillType::FireAttack, SkillType::LightingAttack,
        SkillType::TornadoAttack, SkillType::PoisonAttack, SkillType::Ghosts}) {
    std::string name(rt::TypeOf<SkillType>().EnumeratorName(int(skill)));
    player.WalkTo(player.PlaceOf("A") - rt::Vec3{0, 0, 1.5f});
    player.Face("A");
    float health = HealthOf("A");
    Wait(1);  // the last skill's swing
    Use(player, skill);
    Wait(0.2f);
    machine().Picture(name);
    Until(
        name + " hurts", [&] { return HealthOf("A") < health; }, 3);
    // The next skill waits until this effect has left the scene, so lasting harm from one can't
    // pass for a hit by the next.
    Until(
        name + " is over", [&] { return !Shows("HeroSkill_" + name); }, 13);
  }
}

TEST_F(EffectsInPlay, ArmourPowerUpWorksOnlyInsideItsArea) {
  Player& player = Play(Yard({}));
  auto armored = [&] { return player.hero().HasPowerUp(game::PowerUpType::Armor); };
  Use(player, SkillType::PowerUpArmor);
  Wait(1.5f);
  machine().Picture("armor");
  EXPECT_TRUE(armored());
  player.WalkTo(player.position() + rt::Vec3{6, 0, 0});
  EXPECT_FALSE(armored());
}

class EffectsOnline : public EffectsInPlay {
 protected:
  void OnBoth(std::string_view what, const std::function<bool()>& holds) {
    // Both have to hold in the same check; having been true on one peer earlier is not enough.
    Until(
        what, [&] { return machine(0).Do(holds) && machine(1).Do(holds); }, 5);
  }
};

TEST_F(EffectsOnline, BothPeersSeeTrapAndTowerMove) {
  Player& guest = *PlayOnline(Yard({"enemy_trap_trigger", "hp_defense_crossbow", "enemy_gf_stone_boss"}), 2)[1];
  guest.fightsOnTheWay = false;
  auto trapIs = [](Trap::State state) {
    // Captures the state by copy, as the returned function outlives this call.
    return [=] { return GameItemObject::GetByLOID<Trap>("A")->state() == state; };
  };

  guest.WalkTo(guest.PlaceOf("A") - rt::Vec3{0, 0, 2});
  guest.Steer({0, 1});
  OnBoth("the spikes are up", trapIs(Trap::State::Up));
  guest.Steer({});
  OnBoth("the spikes are down", trapIs(Trap::State::Down));

  OnBoth("a bolt flies", [] { return Shows("arrow"); });
  OnBoth("it has ended", [] { return !Shows("arrow") && Shows("shot_burst"); });
  // It took aim before the guest had come.
  OnBoth("the tower faces its target",
         [] { return rt::DegreesBetween(GameItemObject::GetByLOID<Tower>("B")->_Turret->forward(), rt::kRight) < 2; });
}

TEST_F(EffectsOnline, GuestsSkillShowsOnBothPeersAndHurtsOnce) {
  Player& guest = *PlayOnline(Yard({"enemy_gf_stone_boss"}), 2)[1];
  guest.fightsOnTheWay = false;
  Wait(1);  // a creature is immune for a moment after a peer has loaded it
  guest.WalkTo(guest.PlaceOf("A") - rt::Vec3{0, 0, 2});
  guest.Face("A");
  float left = HealthOf("A");
  Use(guest, SkillType::PowerAttack);
  // Read after Use, which sets the level the value belongs to. One value is taken off, so damage
  // dealt by both peers would show as a second loss.
  left -= guest.Do([&] { return guest.hero().GetSkill(SkillType::PowerAttack)->value(); });
  OnBoth("the rocks are seen", [] { return Shows("HeroSkill_PowerAttack"); });
  OnBoth("they are gone", [] { return !Shows("HeroSkill_PowerAttack"); });
  EXPECT_NEAR(HealthOf("A"), left, 0.1);
  EXPECT_NEAR(guest.Do([] { return HealthOf("A"); }), left, 0.1);

  Use(guest, SkillType::Ghosts);
  Wait(3);
  auto ghost = [] { return rt::Ref(rt::World::current().Find("HeroSkill_Ghosts"))->transform().position(); };
  // The ghosts move, so the two peers need not agree exactly; their places must lie less than 2
  // units apart.
  EXPECT_LT(rt::Distance(ghost(), guest.Do(ghost)), 2);
  Wait(5);
  OnBoth("the ghosts are gone", [] { return !Shows("HeroSkill_Ghosts"); });
}

}  // namespace
