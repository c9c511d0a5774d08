/*
 * Answers queries about ground and paths for points in the world. A query looks up the mesh of an
 * agent type, turns the points into spots on one of its grounds and leaves the search to that same
 * ground, since spots are valid only there. Without a mesh it returns false. The tables are read
 * at first use, and like the live meshes they are kept per peer.
 */
#include "runtime/nav/navigation.h"

#include <map>

#include "runtime/core/json.h"
#include "runtime/core/log.h"
#include "runtime/core/peer.h"
#include "runtime/nav/nav_ground.h"
#include "runtime/nav/recent_path.h"
#include "runtime/scene/resources.h"

namespace rt {

struct NavTables {
  RT_STRUCT(NavTables)
  std::vector<std::string> areas;
  std::vector<NavSettings> agents;
};

RT_DESCRIBE(rt::NavTables) {
  type.stored("areas", &NavTables::areas).stored("agents", &NavTables::agents);
}

static const NavTables& navTables() {
  static PerPeer<std::optional<NavTables>> s_tables;
  if (*s_tables) return **s_tables;
  // Stored before the file is read, so a missing or broken file is logged once per peer and not
  // read again.
  NavTables& tables = s_tables->emplace();
  std::string bytes;
  if (!Resources::Read("navigation.json", bytes)) LogError("there is no navigation.json");
  else CatchAndLog("navigation.json", [&] { ReadRecord(TypeOf<NavTables>(), &tables, bytes); });
  return tables;
}

static PerPeer<std::map<int, Ref<NavMesh>>> s_meshes;  // by agent type

NavPath::NavPath() {
  m_corners.reserve(64);
  m_polygons.reserve(256);
}

float NavPath::Length() const {
  float length = 0;
  // Starting at the second corner gives 0 for a path with fewer than two. Corners (0,0,0),
  // (3,0,0), (3,0,4) give 3 + 4 = 7.
  for (std::size_t i = 1; i < m_corners.size(); ++i) length += Distance(m_corners[i - 1], m_corners[i]);
  return length;
}

void NavPath::Clear() {
  m_status = Status::Invalid;
  m_corners.clear();
  m_polygons.clear();
  m_ground = nullptr;
}

int Navigation::AreaNumber(std::string_view name) {
  const auto& areas = navTables().areas;
  auto found = std::ranges::find(areas, name);
  // An empty name counts as unknown even if the table contains one.
  return name.empty() || found == areas.end() ? -1 : int(found - areas.begin());
}

NavSettings Navigation::Settings(int agentType) {
  const auto& agents = navTables().agents;
  if (agentType >= 0 && agentType < std::ssize(agents)) return agents[agentType];
  LogError("navigation.json: there is no agent type {}", agentType);
  return {};
}

void Navigation::SetMesh(int agentType, NavMesh* mesh) {
  (*s_meshes)[agentType] = mesh;
}

NavGround* Navigation::ground(int agentType) {
  auto found = s_meshes->find(agentType);
  return found != s_meshes->end() && found->second ? found->second->ground() : nullptr;
}

bool Navigation::FindGround(Vec3 point, float radius, const NavFilter& filter, NavHit& hit) {
  hit = {};
  NavGround* live = ground(filter.agentType);
  NavSpot spot = live ? live->FindNearest(point, radius, filter.areaMask) : NavSpot();
  if (!spot) return false;
  constexpr float kInwardShift = 0.015f;  // metres
  // A spot straight above or below the point lies inside the mesh and stays. A sideways offset,
  // such as from x = 2 to x = 1.7, means that the point was beside the mesh, so the spot is on its
  // edge.
  if (bool onBorder = WithoutHeight(spot.position - point).Length() > 1e-4f; onBorder)
    spot = live->MoveInward(spot, kInwardShift);
  hit = {spot.position, live->AreaMask(spot), Distance(point, spot.position)};
  return true;
}

bool Navigation::FindGround(Vec3 point, float radius, std::uint32_t areaMask, NavHit& hit) {
  return FindGround(point, radius, NavFilter{.areaMask = areaMask}, hit);
}

bool Navigation::FindPath(Vec3 from, Vec3 to, const NavFilter& filter, NavPath& path) {
  path.Clear();
  NavGround* live = ground(filter.agentType);
  return live && live->FindPath(live->FindGroundBelow(from, filter.areaMask),
                                live->FindGroundBelow(to, filter.areaMask), filter, path);
}

bool Navigation::FindPath(Vec3 from, Vec3 to, std::uint32_t areaMask, NavPath& path) {
  return FindPath(from, to, NavFilter{.areaMask = areaMask}, path);
}

bool FindRecentPath(Vec3 from, Vec3 to, float radius, std::uint32_t areaMask, NavPath& path) {
  path.Clear();
  const Ref<NavMesh> mesh = (*s_meshes)[0];
  if (!mesh) return false;
  for (NavGround* ground : mesh->RecentGrounds()) {
    const NavSpot start = ground->FindNearest(from, radius, areaMask), end = ground->FindNearest(to, radius, areaMask);
    // A partial path doesn't count, because it ends short of the goal: the next ground is tried
    // instead.
    if (ground->AreConnected(start, end, areaMask) && ground->FindPath(start, end, {.areaMask = areaMask}, path) &&
        path.status() == NavPath::Status::Complete)
      return true;
  }
  return false;
}

}  // namespace rt
