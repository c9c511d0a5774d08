// Clicks and held keys anywhere, as people do them: no click kills, and none of the two leaves the hero running on the
// spot. CLICKS=1000 and WALKS=1000 for more.

#include "characters/hero/hero.h"
#include "characters/hero/parts/hero_parts.h"
#include "engine/space/layers.h"
#include "engine/space/nav_mesh_areas.h"
#include "places.h"
#include "runtime/nav/navigation.h"
#include "runtime/physics/physics.h"
#include "runtime/scene/world.h"
#include "stage/terrain_areas.h"
#include "ui/hud/hud.h"

namespace story {
namespace {

using rpg::gameobject::GameItemObject;
using rpg::gameobject::Hero;
using rt::Vec3;

class Clicks : public Party, public testing::WithParamInterface<const Visit*> {
 protected:
  // Within the picture, also behind walls and over pits. Who clicks on a swamp wants to go in.
  Vec3 AnyPlace() {
    auto upTo = [&](float limit) { return (float(m_chance() % 2001) / 1000 - 1) * limit; };
    for (;;) {
      const Vec3 place = leader().position() + Vec3{upTo(12), 0, upTo(8)};
      if (!rpg::TerrainAreas::IsSwamp(place)) return place;
    }
  }

  std::string Around() {
    std::string names;
    for (const auto* object : App::game()->location()->GetAllLocationObjects())
      if (Distance(Vec3(object->transform().position), leader().position()) < 2) names += ", beside " + object->loid();
    return names;
  }

  // Leaves whatever window a step has opened.
  void ShutWindows() {
    leader().Listen();
    for (int tries = 0; App::onUI() != rpg::OnUIType::None && tries < 5; ++tries) {
      leader().Tap(ControlType::Cancel);
      Wait(0.5f);
    }
  }

 private:
  std::mt19937 m_chance{seed};
};

INSTANTIATE_TEST_SUITE_P(In, Clicks,
                         testing::Values(&kDitch, &kCamp, &kWoods, &kArchive, &kTollYard, &kInnYard, &kInnRoom,
                                         &kBridge, &kGraveyard, &kMill, &kMire, &kStilts, &kLabyrinth, &kReeds,
                                         &kVillage, &kCellar, &kStoneRing, &kSpring),
                         [](const auto& row) { return std::string(row.param->place); });

TEST_P(Clicks, NeverKillHeroOrLeaveHimRunningInPlace) {
  const char* setting = std::getenv("CLICKS");
  Player& player = Arrive(*GetParam());
  float walked = 0;
  const int count = setting ? std::atoi(setting) : 25;
  for (int clicks = 0; clicks < count; ++clicks) {
    const Vec3 from = player.position(), goal = AnyPlace();
    auto place = [&](Vec3 at) { return fmt::format("({:.1f}, {:.1f})", at.x, at.z); };
    const std::string click = "after a click from " + place(from) + " to " + place(goal);
    GameItemObject::GetByLOID<Hero>(player.heroID())->MoveTo(goal, false);
    Vec3 heldAt = from;
    int heldFrames = 0;
    for (int frames = 0; frames < 90; ++frames) {
      Frames();
      if (!player.isPlaying() || App::onUI() != rpg::OnUIType::None) break;
      ASSERT_TRUE(player.hero().alive()) << click;
      player.hero().SetHealth(float(player.hero().maxHealth()));  // whoever bites is of no concern here
      const auto* hero = GameItemObject::GetByLOID<Hero>(player.heroID());
      ASSERT_FALSE(hero->fall()) << click;
      const bool runs = hero->state() == Hero::State::Move;
      if (!runs || Distance(player.position(), heldAt) > 0.3f) heldAt = player.position(), heldFrames = 0;
      ASSERT_LT(++heldFrames, 36) << click << " it runs on the spot at " << place(player.position()) << Around();
      if (frames > 5 && !runs) break;
    }
    ASSERT_TRUE(player.isPlaying()) << click;
    walked += Distance(from, player.position());
    ShutWindows();
    ASSERT_EQ(App::onUI(), rpg::OnUIType::None) << click << " a window stays open";
  }
  EXPECT_GT(walked, 0.2f * float(count)) << "hardly a click was obeyed";
}

float NearestFoe(const Player& player) {
  const std::string foe = player.Nearest("enemy_");
  return foe.empty() ? INFINITY : Distance(player.PlaceOf(foe), player.position());
}

// Ground that is at least `gain` metres nearer to the goal, and no more than `way` metres away.
std::optional<Vec3> FindNearerGround(Vec3 from, Vec3 goal, float gain, float way) {
  const rt::NavFilter dry{.agentType = rpg::NavMeshAreas::kHeroAgent,
                          .areaMask = rt::kAllNavAreas & ~rpg::NavMeshAreas::ToMask({rpg::NavMeshAreas::Area::Swamp,
                                                                                     rpg::NavMeshAreas::Area::Hazard})};
  const float radius = Distance(from, goal) - gain;
  rt::NavHit ground;
  rt::NavPath path;
  for (float x = -radius; x <= radius; ++x)
    for (float z = -radius; z <= radius; ++z)
      if (rt::Navigation::FindGround(goal + Vec3{x, 0, z}, 0.5f, dry, ground) &&
          Distance(ground.position, goal) < radius && rt::Navigation::FindPath(from, ground.position, dry, path) &&
          path.status() == rt::NavPath::Status::Complete && path.Length() < way)
        return ground.position;
  return {};
}

// Sends the hero to random points, also on rocks, in the woods and past the end of a road, where no path leads.
TEST_P(Clicks, LeadAsNearAsHeroCanGet) {
  const char* setting = std::getenv("CLICKS");
  const int count = setting ? std::atoi(setting) : 10;
  Player& player = Arrive(*GetParam());
  Wait(4);  // until obstacles have been cut out of the navigation mesh, and the hero in the ditch has got up
  int ended = 0;
  for (int clicks = 0; clicks < count && player.hero().alive(); ++clicks, ShutWindows()) {
    auto* hero = GameItemObject::GetByLOID<Hero>(player.heroID());
    const Vec3 from = player.position(), goal = AnyPlace();
    const float health = player.hero().health();
    hero->MoveTo(goal, false);
    for (int frames = 0; frames < 400 && player.isPlaying() && App::onUI() == rpg::OnUIType::None; ++frames) {
      Frames();
      if (frames > 5 && hero->state() != Hero::State::Move) break;
    }
    if (!player.isPlaying()) return;  // through an exit
    const bool wasDisturbed = player.hero().health() < health || NearestFoe(player) < 3;
    player.hero().SetHealth(float(player.hero().maxHealth()));
    if (wasDisturbed || App::onUI() != rpg::OnUIType::None || hero->state() != Hero::State::Idle) continue;
    if (const auto nearer = FindNearerGround(player.position(), goal, 3, 10))
      ADD_FAILURE() << fmt::format("sent from ({:.1f}, {:.1f}) to ({:.1f}, {:.1f}), it stops at ({:.1f}, {:.1f})",
                                   from.x, from.z, goal.x, goal.z, player.position().x, player.position().z)
                    << fmt::format(", though ({:.1f}, {:.1f}) is nearer", nearer->x, nearer->z) << Around();
    ++ended;
  }
  EXPECT_GT(ended, 0);
}

// Barrels, bushes, lamps, posts.
std::vector<rt::Bounds> SmallThings() {
  std::vector<rt::Collider*> solid;
  rt::Physics::Overlap(rt::Shape::Box({}, rt::kOne * 500), solid,
                       rpg::Layers::ToMask({rpg::Layers::wall(), rpg::Layers::hp(), rpg::Layers::gameItem()}),
                       rt::Triggers::Ignore);
  std::vector<rt::Bounds> small;
  for (const rt::Collider* collider : solid)
    if (const rt::Bounds bounds = collider->bounds(); std::max(bounds.extents.x, bounds.extents.z) < 1.2f)
      small.push_back(bounds);
  return small;
}

TEST_P(Clicks, LeadPastSmallObjects) {
  namespace NavMeshAreas = rpg::NavMeshAreas;
  const char* setting = std::getenv("CLICKS");
  const int count = setting ? std::atoi(setting) : 25;
  Player& player = Arrive(*GetParam());
  Wait(4);  // until obstacles have been cut out of the navigation mesh, and the hero in the ditch has got up
  const std::vector<rt::Bounds> things = SmallThings();
  const rt::NavFilter dry{
      .agentType = rpg::NavMeshAreas::kHeroAgent,
      .areaMask = rt::kAllNavAreas & ~NavMeshAreas::ToMask({NavMeshAreas::Area::Swamp, NavMeshAreas::Area::Hazard})};
  std::mt19937 chance{seed};
  int arrived = 0;
  for (int clicks = 0; clicks < count && player.hero().alive(); ++clicks, ShutWindows()) {
    auto* hero = GameItemObject::GetByLOID<Hero>(player.heroID());
    const rt::Bounds thing = things[chance() % things.size()];
    const Vec3 way = rt::Quat::Euler({0, float(chance() % 360), 0}) * rt::kForward;
    const float beside = std::max(thing.extents.x, thing.extents.z) + 0.4f;
    const Vec3 middle{thing.center.x, 0, thing.center.z};
    rt::NavHit from, to;
    rt::NavPath path;
    if (!rt::Navigation::FindGround(middle - way * beside, 0.5f, dry, from) ||
        !rt::Navigation::FindGround(middle + way * (beside + float(chance() % 4)), 0.5f, dry, to) ||
        !rt::Navigation::FindPath(from.position, to.position, dry, path) ||
        path.status() != rt::NavPath::Status::Complete || path.Length() > 12)
      continue;
    hero->transform().SetPosition(from.position);
    Wait(0.2f);  // some holes send him back
    if (hero->state() != Hero::State::Idle || Distance(player.position(), from.position) > 0.2f) continue;
    hero->MoveTo(to.position, false);
    for (int frames = 0; frames < 150 && player.isPlaying() && App::onUI() == rpg::OnUIType::None; ++frames) {
      Frames();
      player.hero().SetHealth(float(player.hero().maxHealth()));
      if (frames > 5 && hero->state() != Hero::State::Move) break;
    }
    if (!player.isPlaying()) return;  // through an exit
    if (App::onUI() != rpg::OnUIType::None || hero->state() != Hero::State::Idle || NearestFoe(player) < 3) continue;
    EXPECT_LT(Distance(player.position(), to.position), 0.3f)
        << fmt::format("sent from ({:.2f}, {:.2f}) to ({:.2f}, {:.2f}), it stops at ({:.2f}, {:.2f})", from.position.x,
                       from.position.z, to.position.x, to.position.z, player.position().x, player.position().z)
        << Around();
    ++arrived;
  }
  EXPECT_GT(arrived, 0);
}

// Whoever steers into a gap behind a fence gets out of it by the mouse, too.
TEST_P(Clicks, BringHeroBackFromEveryReachablePlace) {
  constexpr float kStep = 0.2f;
  constexpr std::size_t kCracks = 10;  // so few steps are none to stand on
  const Player& player = Arrive(*GetParam());
  Wait(1);  // until obstacles have been cut out of the navigation mesh
  const Vec3 start = player.position();
  const rt::Shape trunk = GameItemObject::GetByLOID<Hero>(player.heroID())->parts().body.ObstacleCapsule();
  using namespace rpg;
  const rt::LayerMask solid = Layers::CalculateLayerCollisionMask(Layers::hero()) &
                              ~Layers::ToMask({Layers::hero(), Layers::pet(), Layers::enemy(), Layers::drop()});
  auto fits = [&](Vec3 place) {
    rt::Shape there = trunk;
    there.center += place - start;
    rt::Collider* buffer[1];
    return rt::Physics::Overlap(there, buffer, solid, rt::Triggers::Ignore).empty() &&
           rt::Physics::Cast(rt::Shape::Point(place + rt::kUp), -rt::kUp, 1.4f, solid, rt::Triggers::Ignore);
  };

  const rt::NavFilter hero{.agentType = NavMeshAreas::kHeroAgent};
  rt::NavHit ground;
  rt::NavPath way;
  std::vector<Vec3> cutOff;
  std::set<std::pair<int, int>> known{{0, 0}};
  std::vector<std::pair<int, int>> reached{{0, 0}};
  for (std::size_t i = 0; i < reached.size(); ++i) {
    const auto [x, z] = reached[i];
    const Vec3 here = start + Vec3{float(x), 0, float(z)} * kStep;
    if (rt::Navigation::FindGround(here, 0.3f, hero, ground) &&
        (!rt::Navigation::FindPath(ground.position, start, hero, way) || way.status() != rt::NavPath::Status::Complete))
      cutOff.push_back(here);
    for (auto [east, north] : {std::pair{1, 0}, {-1, 0}, {0, 1}, {0, -1}})
      if (known.emplace(x + east, z + north).second && fits(here + Vec3{float(east), 0, float(north)} * kStep))
        reached.emplace_back(x + east, z + north);
  }
  EXPECT_GT(reached.size(), 1000u);
  EXPECT_LT(cutOff.size(), kCracks) << fmt::format("as at ({:.1f}, {:.1f})", cutOff.back().x, cutOff.back().z);
}

// Free ground ahead, within half a metre to a side.
bool HasWayPast(Vec3 from, Vec3 direction) {
  const rt::NavFilter hero{.agentType = rpg::NavMeshAreas::kHeroAgent};
  auto free = [&](Vec3 start, Vec3 way) {
    rt::NavHit hit;
    for (float share = 0; share <= 1; share += 0.125f) {
      const Vec3 point = start + way * share;
      if (!rt::Navigation::FindGround(point, 0.5f, hero, hit) ||
          std::hypot(hit.position.x - point.x, hit.position.z - point.z) > 0.05f)
        return false;
    }
    return true;
  };
  const Vec3 side{direction.z, 0, -direction.x};
  for (float aside : {0.2f, -0.2f, 0.35f, -0.35f, 0.5f, -0.5f})
    if (free(from, side * aside) && free(from + side * aside, direction * 0.9f)) return true;
  return false;
}

TEST_P(Clicks, HeldKeysLeadAroundSmallObjects) {
  const char* setting = std::getenv("WALKS");
  const int count = setting ? std::atoi(setting) : 25;
  Player& player = Arrive(*GetParam());
  std::mt19937 chance{seed};
  for (int walks = 0; walks < count && player.hero().alive(); ++walks, ShutWindows()) {
    const Vec3 direction = rt::Quat::Euler({0, 45 * float(chance() % 8), 0}) * rt::kForward;
    Vec3 heldAt = player.position();
    player.Steer({direction.x, direction.z});
    for (int frames = 0, heldFrames = 0; frames < 60 && heldFrames < 15; ++frames) {
      Frames();
      if (!player.isPlaying() || App::onUI() != rpg::OnUIType::None || !player.hero().alive()) break;
      player.hero().SetHealth(float(player.hero().maxHealth()));
      const bool runs = GameItemObject::GetByLOID<Hero>(player.heroID())->state() == Hero::State::Move;
      if (!runs || Distance(player.position(), heldAt) > 0.15f) heldAt = player.position(), heldFrames = 0;
      if (++heldFrames < 15 || NearestFoe(player) < 2) continue;
      EXPECT_FALSE(HasWayPast(player.position(), direction))
          << fmt::format("it is caught at ({:.2f}, {:.2f}) on the way to ({:.1f}, {:.1f})", player.position().x,
                         player.position().z, direction.x, direction.z)
          << Around();
    }
    player.Steer({});
    ASSERT_TRUE(player.isPlaying());
  }
}

class Arrow : public Party, public testing::WithParamInterface<const Visit*> {};
// In the other places, a wall, a person or the corner of a pier stands between the entrance and the first task.
INSTANTIATE_TEST_SUITE_P(In, Arrow,
                         testing::Values(&kDitch, &kCamp, &kWoods, &kInnYard, &kGraveyard, &kVillage, &kStoneRing,
                                         &kSpring),
                         [](const auto& row) { return std::string(row.param->place); });

TEST_P(Arrow, LeadsStraightFromEntranceToFirstTask) {
  Player& player = Arrive(*GetParam());
  Wait(4);  // the hero in the ditch gets up
  const auto goal = rt::World::current().All<rpg::ui::HUD>().front()->tasks().GetTaskArrow();
  ASSERT_TRUE(goal);
  for (float time = 0; Distance(player.position(), *goal) > 4; time += kFrame) {
    ASSERT_LT(time, 20) << fmt::format("it is caught at ({:.1f}, {:.1f})", player.position().x, player.position().z);
    const Vec3 way = *goal - player.position();
    player.Steer({way.x, way.z});
    Frames();
    player.hero().SetHealth(float(player.hero().maxHealth()));
  }
}

}  // namespace
}  // namespace story
