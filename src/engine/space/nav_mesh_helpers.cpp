#include "engine/space/nav_mesh_helpers.h"

#include "engine/space/nav_mesh_areas.h"
#include "runtime/core/peer.h"

namespace rpg {

namespace {

struct Search {
  rt::NavFilter enemyWalkQueryFilter, enemyFleeQueryFilter;
  rt::NavPath path;
};
rt::PerPeer<Search> s_search;

rt::NavFilter AvoidingLight(std::uint32_t mask) {
  rt::NavFilter filter{.areaMask = mask};
  for (int area : {NavMeshAreas::lightArea(), NavMeshAreas::lightAreaExtension()})
    if (area >= 0 && area < std::ssize(filter.costs))
      filter.costs[area] = NavMeshHelpers::ENEMY_LIGHT_AREA_COST_MULTIPLIER;
  return filter;
}

// Offers ground on the ring until some is accepted: at 0, -45, 45, -90, ... degrees.
bool FindOnRing(const NavMeshHelpers::SeekParams& sp, const auto& accept) {
  rt::Vec3 start = rt::Vec3{sp.startSeekDir.x, 0, sp.startSeekDir.z}.Normalized();
  float radius = (sp.seekRadiusMin + sp.seekRadiusMax) / 2, tolerance = (sp.seekRadiusMax - sp.seekRadiusMin) / 2;
  for (int k = 0; k < NavMeshHelpers::SEEK_TRY; ++k) {
    float angle = float((k + 1) / 2) * (k % 2 ? -45.0f : 45.0f);
    rt::Vec3 direction = rt::Quat::Euler({0, angle, 0}) * start, point;
    if (NavMeshHelpers::FindPoint(sp.seekPoint, radius, direction, tolerance, sp.mask, point) && accept(point))
      return true;
  }
  return false;
}

}  // namespace

void NavMeshHelpers::Init() {
  s_search->enemyWalkQueryFilter = AvoidingLight(NavMeshAreas::enemyWalkableMask());
  s_search->enemyFleeQueryFilter = AvoidingLight(NavMeshAreas::enemyFleeMask());
}

rt::NavFilter NavMeshHelpers::enemyWalkQueryFilter() {
  return s_search->enemyWalkQueryFilter;
}

rt::NavFilter NavMeshHelpers::enemyFleeQueryFilter() {
  return s_search->enemyFleeQueryFilter;
}

bool NavMeshHelpers::FindPoint(rt::Vec3 fromPos, float distance, rt::Vec3 direction, float seekArea, std::uint32_t mask,
                               rt::Vec3& point) {
  rt::NavHit hit;
  bool found = rt::Navigation::FindGround(fromPos + direction * distance, seekArea, mask, hit);
  point = found ? hit.position : fromPos;
  return found;
}

bool NavMeshHelpers::GetMaskAtPoint(rt::Vec3 pos, std::uint32_t& mask) {
  rt::NavHit hit;
  bool found = rt::Navigation::FindGround(pos, PICK_MASK_DISTANCE, rt::kAllNavAreas, hit);
  mask = found ? hit.areaMask : 0;
  return found;
}

bool NavMeshHelpers::IsPathExist(rt::Vec3 from, rt::Vec3 to, std::uint32_t mask, float maxPathLength) {
  rt::NavPath& path = s_search->path;
  if (!rt::Navigation::FindPath(from, to, mask, path) || path.status() != rt::NavPath::Status::Complete) return false;
  return maxPathLength <= 0 || GetPathLength(path) <= maxPathLength;
}

float NavMeshHelpers::GetPathLength(const rt::NavPath& path) {
  constexpr std::size_t kMaxCorners = 64;
  const auto& corners = path.corners();
  float length = 0;
  for (std::size_t i = 1; i < std::min(corners.size(), kMaxCorners); ++i)
    length += (corners[i] - corners[i - 1]).Length();
  return length;
}

bool NavMeshHelpers::FindReachablePoint(const SeekParams& sp, rt::Vec3& point) {
  rt::Vec3 last;
  bool found = FindOnRing(sp, [&](rt::Vec3 ground) { return IsPathExist(sp.fromPoint, last = ground, sp.mask, 0); });
  point = found ? last : sp.fromPoint;
  return found;
}

bool NavMeshHelpers::FindPath(const SeekParams& sp, rt::NavPath& resPath) {
  resPath.Clear();
  return FindOnRing(sp,
                    [&](rt::Vec3 ground) { return rt::Navigation::FindPath(sp.fromPoint, ground, sp.mask, resPath); });
}

}  // namespace rpg
