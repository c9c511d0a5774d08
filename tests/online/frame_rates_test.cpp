// Players whose screens show different numbers of frames a second.

#include "game/location/targets.h"
#include "online_test.h"
#include "runtime/scene/world.h"
#include "world/effects/ghost.h"

namespace online_test {
namespace {

using gameitem::HeroKinds;
using gameobject::Ghost;

class FrameRates : public OnlineTest {
 protected:
  static void Learn(Player& player, HeroKinds::SkillType skill, int slot) {
    player.Do([&] {
      std::const_pointer_cast<gameitem::Hero::Skill>(player.hero().GetSkill(skill))->SetSkillLevel(3);
      player.hero().SetQuickSkill(skill, slot);
    });
  }
  static float HealthOf(Player& viewer, std::string_view loid) {
    return viewer.Do([&] { return App::game()->location()->GetBehavior<location::ITarget>(loid)->health(); });
  }
  // The ghosts that a player's own hero has released, or those that he sees of others.
  static std::vector<rt::Vec3> GhostsOf(Player& player, bool own) {
    std::vector<rt::Vec3> places;
    player.Do([&] {
      for (auto* ghost : rt::World::current().All<Ghost>())
        if (ghost->initialized() == own) places.push_back(ghost->transform().position());
    });
    return places;
  }
};

// Everything that a hero sends while he stands in a healing circle among his ghosts. If it came in every frame, the
// other game would refuse some of it, which is an error in the log, and handle the rest ever later.
TEST_F(FrameRates, HitsAndGhostsArriveInTimeAt240Hz) {
  // This boss only stands there.
  AddFile("Enemies/enemy_gf_stone_boss.object.json", R"({"template": "Figures/skeleton", "layer": "Enemy",
    "rpg.gameobject.GameItemObject": {"_ItemID": "enemy_gf_stone_boss"}, "CapsuleCollider": {"_Center": [0, 1, 0]}})");
  Party party = PlayOnline(Place(R"("rows": ["#######", "#.....#", "#..b..#", "#..@..#", "#.....#", "#######"],
                                    "legend": {"b": {"id": "boss", "item": "enemy_gf_stone_boss"}})"),
                           2);
  Wait(1);  // a creature is immune for a moment after a peer has loaded it
  for (Player* player : party) {
    player->fightsOnTheWay = false;
    Learn(*player, HeroKinds::SkillType::PowerUpHeal, 0);
    Learn(*player, HeroKinds::SkillType::Ghosts, 1);
  }
  for (Player* fast : party) {
    SCOPED_TRACE(fast->machine().name());
    for (Player* player : party) {
      player->machine().framesPerStep = player == fast ? 8 : 1;
      player->Do([&] { player->hero().ClearSkillCooldowns(); });
      player->Tap(ControlType::Skill1);
      player->Wait(1);
      player->Tap(ControlType::Skill2);
    }
    Wait(1);
    float late = 0, longest = 0, farthest = 0;  // seconds, metres
    for (int frame = 0; frame < 7 / kFrame; ++frame, Frames()) {
      const bool alike = std::abs(HealthOf(*party[0], "boss") - HealthOf(*party[1], "boss")) < 0.1f;
      longest = std::max(longest, late = alike ? 0 : late + kFrame);
      for (Player* owner : party) {
        const std::vector<rt::Vec3> ghosts = GhostsOf(*owner, true);
        const std::vector<rt::Vec3> seen = GhostsOf(owner == party[0] ? *party[1] : *party[0], false);
        ASSERT_EQ(ghosts.size(), 4u);
        ASSERT_EQ(seen.size(), 4u);
        for (std::size_t i = 0; i < seen.size(); ++i) farthest = std::max(farthest, rt::Distance(ghosts[i], seen[i]));
      }
    }
    EXPECT_LT(longest, 0.3f);
    EXPECT_LT(farthest, 2);
    Wait(5);  // the ghosts have gone
  }
}

// Between the block and the hero who pushes it there is the same gap in every frame, on his screen and on his friend's.
TEST_F(FrameRates, PushedBlockMovesAsEvenlyAsHero) {
  Party party = PlayOnline(Yard(), 2);
  const std::string block = Add("inter_block", party[0]->position() + rt::Vec3{-2, 0, -3});
  Wait(1);
  struct Gap {
    bool isMeasured = false;
    float least = INFINITY, most = -INFINITY;  // metres
  } gaps[2];
  Player* pusher = party[0];
  for (Player* viewer : party)
    viewer->Do([&, gap = &gaps[viewer == party[1]]] {
      rt::World::current().RegisterStep(rt::World::Stage::EndOfFrame, [&, gap] {
        if (!gap->isMeasured) return;
        const rt::Vec3 hero = Object(pusher->heroID())->transform().position();
        const float now = rt::Distance(Object(block)->transform().position(), hero);
        gap->least = std::min(gap->least, now);
        gap->most = std::max(gap->most, now);
      });
    });
  for (const int framesPerStep : {1, 2, 8}) {
    for (Player* player : party) player->machine().framesPerStep = framesPerStep;
    for (Player* next : party) {
      SCOPED_TRACE(fmt::format("{} Hz, {}", 30 * framesPerStep, next == party[0] ? "host" : "guest"));
      pusher = next;
      pusher->Use(block);
      const rt::Vec3 ahead = pusher->PlaceOf(block) - pusher->position();
      for (const float way : {1.f, -1.f}) {  // pushes it, and pulls it back
        pusher->Steer({way * ahead.x, way * ahead.z});
        Wait(0.5f);
        for (Gap& gap : gaps) gap = {.isMeasured = true};
        Wait(0.5f);
        for (Gap& gap : gaps) {
          EXPECT_LT(gap.most - gap.least, 0.003f) << (&gap == gaps ? "seen by the host" : "seen by the guest");
          gap.isMeasured = false;
        }
      }
      pusher->Rest();
      pusher->Tap(ControlType::Action);
      Wait(0.5f);
    }
  }
}

}  // namespace
}  // namespace online_test
