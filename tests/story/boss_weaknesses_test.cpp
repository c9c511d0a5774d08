#include "characters/creatures/creature_host.h"
#include "foundation/game_time.h"
#include "game/events/fights.h"
#include "places.h"
#include "runtime/scene/world.h"
#include "runtime/tree/behavior_tree.h"
#include "world/effects/fireball.h"

namespace story {
namespace {

using rt::Vec3;

// What stuns a boss, and what doesn't. He stands in a bare yard, before a hero who can't fall and doesn't fight.
class BossWeaknesses : public Party {
 protected:
  Player& Meet(std::string_view boss, std::string_view more = {}, Company company = Company::Alone) {
    const std::string yard =
        Place(fmt::format(R"("rows": ["#############", {0}{0}{0}"#.....K.....#", {0}{0}"#.....@.....#", {0}{0}
                                                "#############"],
                                      "legend": {{"K": {{"id": "boss", "item": "{1}", "rotation": [0, 180, 0]{2}}}}})",
                          R"("#...........#",)", boss, more),
              {}, "level_yard");
    Player& player = Arrive({yard, {.level = 12, .items = {{"weapon_sword"}}}, nullptr}, company);
    player.fightsOnTheWay = false;
    afterFrame = [&] {
      for (Player* each : players)
        if (each->isPlaying()) each->hero().SetHealth(float(each->hero().maxHealth()));
    };
    return player;
  }

  void StepAside(float seconds) {
    const Vec3 way = leader().position() - leader().PlaceOf("boss");
    leader().Run({way.z, -way.x}, seconds);
  }
  bool ReelsSoon() {
    for (int frames = 0; frames < 45 && !IsStunned("boss"); ++frames) Frames();
    return IsStunned("boss");
  }
  // Towards a point, or away from it, until `done`.
  void Keep(std::string_view what, float gap, const std::function<std::optional<Vec3>()>& point) {
    leader().Until(what, [&] {
      const std::optional<Vec3> there = point();
      if (!there) return true;
      const Vec3 way = *there - leader().position();
      const float off = way.Length() - gap;
      leader().Steer(std::abs(off) < 0.3f ? rt::Vec2{} : rt::Vec2{way.x, way.z} * (off < 0 ? -1.0f : 1.0f));
      return false;
    });
    leader().Steer({});
  }
};

TEST_F(BossWeaknesses, AuntBilgeIsStunnedWhenHerPuddingMissesHero) {
  Player& player = Meet("enemy_aunt_bilge");
  auto pudding = [&] { return player.Nearest("enemy_pudding"); };
  enum { Stays, StepsAside, KnocksItBack };
  for (int manner : {Stays, StepsAside, KnocksItBack}) {
    Keep("pudding", 1.6f, [&] { return pudding().empty() ? std::optional(player.PlaceOf("boss")) : std::nullopt; });
    const float before = HealthOf("boss");
    if (manner == StepsAside) StepAside(1.2f);
    if (manner == KnocksItBack) {
      Keep("its place", 0.6f, [&] {
        const Vec3 place = player.PlaceOf(pudding());
        return Distance(place, player.position()) > 1 ? std::optional(place) : std::nullopt;
      });
      player.Tap(ControlType::Action);
    }
    player.Until("the pudding to burst", [&] { return pudding().empty(); });
    EXPECT_EQ(ReelsSoon(), manner != Stays) << manner;
    EXPECT_EQ(HealthOf("boss") < before - 300, manner == KnocksItBack) << manner;
  }
}

TEST_F(BossWeaknesses, PrintingPressIsStunnedWhenItsFireMisses) {
  Player& player = Meet("enemy_press");
  auto inFront = [&] {
    const auto& press = rpg::gameobject::GameItemObject::GetByLOID("boss")->transform();
    return DegreesBetween(press.forward(), player.position() - press.position()) < 45;
  };
  auto lane = [] {
    const auto* press = rpg::gameobject::GameItemObject::GetByLOID("boss");
    return press->object().Find("Lane")->activeSelf();
  };
  player.WalkTo(player.PlaceOf("boss") + rt::kForward * 3);
  ASSERT_FALSE(inFront());
  player.Until("the Press's warning whistle", lane);
  EXPECT_TRUE(inFront()) << "who is behind it hasn't drawn its fire";
  player.Until("the end of the fire", [&] { return !lane(); });

  for (bool stays : {true, false}) {
    Keep("its whistle", 3.5f, [&] { return lane() ? std::nullopt : std::optional(player.PlaceOf("boss")); });
    if (!stays) StepAside(0.7f);
    player.Until("the end of the fire", [&] { return !lane(); });
    EXPECT_EQ(ReelsSoon(), !stays);
  }
}

TEST_F(BossWeaknesses, ColossusIsStunnedOnlyIfHeroTouchesHangingStone) {
  Player& player = Meet("enemy_gf_stone_boss");
  auto stone = [&](bool flying) -> std::optional<Vec3> {
    for (auto* one : rt::World::current().All<rpg::gameobject::StoneBossFireball>())
      if (one->flying() == flying) return one->transform().position();
    return {};
  };
  for (bool touches : {false, true}) {
    Keep("a stone", 6, [&] { return stone(false) ? std::nullopt : std::optional(player.PlaceOf("boss")); });
    if (!touches) StepAside(1);  // and close up to him, so that it comes down on them both
    Keep("its end", touches ? 0 : 2, [&] {
      const bool hangs = stone(false).has_value();
      return touches || !(hangs || stone(true)) ? stone(false) : std::optional(player.PlaceOf("boss"));
    });
    EXPECT_EQ(ReelsSoon(), touches);
  }
}

TEST_F(BossWeaknesses, ColossusThrowsStoneAtDistantHeroDespiteNearFriend) {
  Player& player = Meet("enemy_gf_stone_boss", {}, Company::Couch);
  auto away = [&](const Player& one) { return Distance(one.position(), one.PlaceOf("boss")); };
  Keep("his first blow", 2.3f,
       [&] { return HealthShareOf("boss") < 1 ? std::nullopt : std::optional(player.PlaceOf("boss")); });
  int frames = 0, busy = 0;
  auto stone = [&] { return !rt::World::current().All<rpg::gameobject::StoneBossFireball>().empty(); };
  Keep("a stone", 5.5f, [&] {
    busy += away(*players[1]) < 3;
    return stone() || ++frames > 450 ? std::nullopt : std::optional(player.PlaceOf("boss"));
  });
  EXPECT_TRUE(stone());
  EXPECT_GT(busy, frames / 2) << "the friend did fight him";
}

// He ends his blow first, and says so. By then a stone would have flown.
TEST_F(BossWeaknesses, ColossusIsStunnedEvenMidAttack) {
  Player& player = Meet("enemy_gf_stone_boss");
  const auto* boss = rpg::gameobject::GameItemObject::GetByLOID<rpg::gameobject::CreatureHost>("boss");
  auto hurt = [](std::string_view by, float damage) {
    rpg::game::TQEvents::SendA2A_Hit(by, {.target = "boss", .damage = damage});
  };
  Wait(1);  // he can't be hurt at first
  hurt(player.heroID(), HealthOf("boss") - 5000);
  const auto blow = boss->behaviorTree()->Find<rpg::bt::SharedEnemyAttackState>("attackState");
  Keep("a blow", 2.3f, [&] {
    const bool strikes = *blow == rpg::bt::EnemyAttackState::Attack;
    return strikes ? std::nullopt : std::optional(player.PlaceOf("boss"));
  });
  auto stoneUp = boss->behaviorTree()->Find<rt::tree::Shared<double>>("stoneUp");
  stoneUp = vald::GameTime::gameTime() - 3.8;
  hurt("boss", 850);
  for (int frames = 0; frames < 90 && !IsStunned("boss"); ++frames) Frames();
  EXPECT_TRUE(IsStunned("boss"));
}

}  // namespace
}  // namespace story
