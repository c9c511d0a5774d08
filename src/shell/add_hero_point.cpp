#include "shell/add_hero_point.h"

#include "engine/space/nav_mesh_areas.h"
#include "engine/space/nav_mesh_helpers.h"
#include "foundation/random.h"
#include "game/game.h"
#include "game/location/bosses.h"
#include "game/location/location_object.h"
#include "runtime/nav/navigation.h"
#include "shell/app.h"

namespace rpg::GameHelpers {

game::Transformation FindAddHeroPoint(bool takeItsRotation, std::string_view heroID) {
  constexpr float kStep = 0.6f, kSeekRadius = 0.4f, kElbowRoom = 0.3f;
  const game::Game& game = *App::game();
  if (!game.onLocation()) return {};
  if (heroID.empty()) heroID = game.firstHeroID();

  rt::Quat rotation = rt::Quat::Euler(0, 180, 0);
  rt::Vec3 base;
  std::vector<rt::Vec3> taken;
  for (const auto& hero : game.heroes()) {
    auto* object = game.location()->GetObject(hero->instanceID());
    if (!object) continue;
    taken.push_back(object->transform().position.asVector());
    if (hero->instanceID() != heroID) continue;
    base = taken.back();
    if (takeItsRotation) rotation = object->transform().rotation.asQuaternion();
  }

  for (int i = 0; i < 8; ++i) {
    rt::Vec3 candidate = base + rt::Quat::Euler(0, 45.0f * float(i), 0) * rt::kForward * kStep;
    rt::NavHit hit;
    if (!rt::Navigation::Sample(candidate, kSeekRadius, NavMeshAreas::heroWalkableMask(), hit)) continue;
    auto crowds = [&](rt::Vec3 other) {
      return std::hypot(other.x - hit.position.x, other.z - hit.position.z) < kElbowRoom;
    };
    if (std::ranges::none_of(taken, crowds)) return {hit.position, rotation};
  }
  auto& random = vald::math::Random::Default;
  rt::Vec3 anyWay{2 * (random.nextFloat() - 0.5f), 0, 2 * (random.nextFloat() - 0.5f)};
  return {base + anyWay.Normalized() * kStep, rotation};
}

std::optional<game::Transformation> FindPointAwayFromBoss(const game::Transformation& place) {
  constexpr float kReach = 8, kNearest = 9, kFurthest = 11;
  const rt::Vec3 from = place.position.asVector();
  const auto* boss = location::FindLivingBoss(*App::game()->location(), from, kReach);
  if (!boss) return std::nullopt;

  const auto mask =
      NavMeshAreas::heroWalkableMask() & ~NavMeshAreas::ToMask({NavMeshAreas::Area::Swamp, NavMeshAreas::Area::Hazard});
  const rt::Vec3 home = boss->transform().position.asVector();
  rt::Vec3 point;
  if (!NavMeshHelpers::FindReachablePoint({from, home, kNearest, kFurthest, from - home, mask}, point))
    return std::nullopt;
  return game::Transformation(game::Position(point), place.rotation);
}

std::optional<game::Transformation> FindPointAtFire(std::string_view heroID) {
  constexpr float kAtHand = 1.6f, kNearest = 0.7f, kFurthest = 1.2f;
  const game::ITransformation* hero = App::game()->GetHeroTransform(heroID);
  const game::ITransformation* fire = App::game()->GetHeroTransform(App::game()->currentLocationTorchID());
  if (!hero || !fire) return std::nullopt;
  const rt::Vec3 from = hero->position.asVector(), at = fire->position.asVector();
  rt::Vec3 point;
  if (rt::Distance(from, at) < kAtHand ||
      !NavMeshHelpers::FindReachablePoint({from, at, kNearest, kFurthest, from - at, NavMeshAreas::heroWalkableMask()},
                                          point))
    return std::nullopt;
  return game::Transformation(game::Position(point), hero->rotation);
}

}  // namespace rpg::GameHelpers
