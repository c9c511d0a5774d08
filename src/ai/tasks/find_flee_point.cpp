#include "ai/tasks/find_flee_point.h"

#include "engine/random_extension.h"
#include "engine/space/nav_mesh_helpers.h"

RT_DESCRIBE(rpg::bt::tasks::FindFleePoint) {
  RT_EDITOR(_DestinationPoint);
}

namespace rpg::bt::tasks {

using rt::tree::Status;

Status FindFleePoint::OnUpdate() {
  rt::Vec3 point;
  if (_DestinationPoint.isUnbound() || !SeekFleePath(transform().position(), point)) return Status::Failure;
  _DestinationPoint = point;
  return Status::Success;
}

bool FindFleePoint::SeekFleePath(rt::Vec3 start, rt::Vec3& point) {
  if (SamplePoint(start, FLEE_POINT_SEARCH_DISTANCE, point, false)) return true;

  rt::Vec3 direction = vald::engine::RandomExtension::NextDir3(vald::math::Random::Default);
  direction.y = 0;
  const rt::Vec3 reach = direction.Normalized() * FLEE_POINT_SEARCH_DISTANCE;
  for (int i = 0; i < FLEE_POINT_SEEK_TRY; ++i) {
    rt::Quat turn = rt::Quat::Euler(0, float(i) * 360 / FLEE_POINT_SEEK_TRY, 0);
    if (SamplePoint(start + turn * reach, FLEE_POINT_SEARCH_DISTANCE, point, false)) return true;
  }
  return SamplePoint(start, FLEE_POINT_FAIL_SEARCH_DISTANCE, point, true);
}

bool FindFleePoint::SamplePoint(rt::Vec3 pos, float searchDist, rt::Vec3& point, bool allowIncomplete) {
  static rt::PerPeer<rt::NavPath> s_path;
  rt::NavHit hit;
  if (!rt::Navigation::FindGround(pos, searchDist, NavMeshHelpers::enemyWalkQueryFilter(), hit)) return false;
  if (!rt::Navigation::FindPath(pos, hit.position, NavMeshHelpers::enemyFleeQueryFilter(), *s_path)) return false;
  point = hit.position;
  return allowIncomplete || s_path->status() == rt::NavPath::Status::Complete;
}

}  // namespace rpg::bt::tasks
