#include "shell/add_hero_point.h"

#include <array>

#include "engine/space/nav_mesh_areas.h"
#include "engine/space/nav_mesh_helpers.h"
#include "foundation/random.h"
#include "game/game.h"
#include "game/location/bosses.h"
#include "game/location/location_object.h"
#include "runtime/nav/navigation.h"
#include "shell/app.h"

namespace rpg::GameHelpers {

// Ground that doesn't hurt heroes.
static std::uint32_t SafeGround() {
  return NavMeshAreas::heroWalkableMask() &
         ~NavMeshAreas::ToMask({NavMeshAreas::Area::Swamp, NavMeshAreas::Area::Hazard});
}

game::Transformation FindAddHeroPoint(std::string_view heroID, rt::Vec3 side) {
  constexpr float kSeekRadius = 0.4f, kMinClearance = 0.3f, kMaxWade = 20;  // metres
  constexpr std::array kAnglesAround{0, 45, 90, 135, 180, 225, 270, 315},
      kAnglesAside{90, 270, 45, 315, 135, 225, 180, 0};
  const bool isOnline = !App::isCouch();
  const float step = isOnline ? 1 : 0.6f;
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
    if (isOnline) rotation = object->transform().rotation.asQuaternion();
  }

  const std::uint32_t mask = NavMeshAreas::heroWalkableMask();
  // On a couch, the new hero's player may be away. His hero would drown beside a wading one, so the place is ashore.
  if (rt::NavHit shore; !isOnline && rt::Navigation::FindGround(base, kMaxWade, SafeGround(), shore) &&
                        NavMeshHelpers::IsPathExist(base, shore.position, mask, 0))
    base = shore.position;
  for (const std::uint32_t ground : {SafeGround(), mask})
    for (int angle : isOnline ? kAnglesAside : kAnglesAround) {
      rt::Vec3 candidate = base + rt::Quat::Euler(0, float(angle), 0) * side * step;
      rt::NavHit hit;
      rt::NavPath path;
      if (!rt::Navigation::FindGround(candidate, kSeekRadius, ground, hit)) continue;
      // Skips the place if a wall is in between.
      if (!rt::Navigation::FindPath(base, hit.position, mask, path) || path.Length() > 2 * step) continue;
      auto crowds = [&](rt::Vec3 other) {
        return std::hypot(other.x - hit.position.x, other.z - hit.position.z) < kMinClearance;
      };
      if (std::ranges::none_of(taken, crowds)) return {hit.position, rotation};
    }
  auto& random = vald::math::Random::Default;
  rt::Vec3 anyWay{2 * (random.nextFloat() - 0.5f), 0, 2 * (random.nextFloat() - 0.5f)};
  return {base + anyWay.Normalized() * step, rotation};
}

std::optional<game::Transformation> FindPointAwayFromBoss(const game::Transformation& place) {
  constexpr float kBossRange = 8, kMinDistance = 9, kMaxDistance = 11;  // metres
  const rt::Vec3 from = place.position.asVector();
  const auto* boss = location::FindLivingBoss(*App::game()->location(), from, kBossRange);
  if (!boss) return std::nullopt;

  const rt::Vec3 home = boss->transform().position.asVector();
  rt::Vec3 point;
  if (!NavMeshHelpers::FindReachablePoint({from, home, kMinDistance, kMaxDistance, from - home, SafeGround()}, point))
    return std::nullopt;
  return game::Transformation(game::Position(point), place.rotation);
}

std::optional<game::Transformation> FindPointAtCampfire(std::string_view heroID) {
  constexpr float kMaxReach = 1.6f, kMinDistance = 0.7f, kMaxDistance = 1.2f, kStep = 0.5f;  // metres
  const game::ITransformation* hero = App::game()->GetHeroTransform(heroID);
  const game::ITransformation* fire = App::game()->GetHeroTransform(App::game()->currentLocationTorchID());
  if (!hero || !fire) return std::nullopt;
  const rt::Vec3 from = hero->position.asVector(), at = fire->position.asVector();
  const auto mask = NavMeshAreas::heroWalkableMask();
  rt::NavHit ground;
  const bool stands = rt::Navigation::FindGround(from, kStep, mask, ground);
  if (stands && rt::Distance(from, at) < kMaxReach) return std::nullopt;
  rt::Vec3 point;
  if (stands && NavMeshHelpers::FindReachablePoint({from, at, kMinDistance, kMaxDistance, from - at, mask}, point))
    return game::Transformation(game::Position(point), hero->rotation);
  // Takes any ground at the fire: another player's hero may be where nobody can stand.
  if (!rt::Navigation::FindGround(at, kMaxDistance, mask, ground)) return std::nullopt;
  return game::Transformation(game::Position(ground.position), hero->rotation);
}

}  // namespace rpg::GameHelpers
