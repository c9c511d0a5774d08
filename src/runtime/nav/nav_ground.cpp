#include "runtime/nav/nav_ground.h"

#include <recastnavigation/DetourCommon.h>
#include <recastnavigation/DetourLocalBoundary.h>
#include <recastnavigation/DetourNavMeshQuery.h>

#include <numeric>

namespace rt {

static_assert(std::is_same_v<dtPolyRef, std::uint32_t>);

constexpr int kMaxSearchNodes = 32768;  // a search that needs more ends with a partial path

static dtQueryFilter FilterFor(std::uint32_t areaMask) {
  dtQueryFilter filter;
  filter.setIncludeFlags(static_cast<unsigned short>(areaMask));
  return filter;
}

// The cheapest areas of a filter: within them, no detour can pay.
static std::uint32_t CheapestAreas(const NavFilter& filter) {
  float least = INFINITY;
  std::uint32_t areas = 0;
  for (int area = 0; area < kNavAreaCount; ++area) {
    if (!(filter.areaMask >> area & 1) || filter.costs[area] > least) continue;
    if (filter.costs[area] < least) areas = 0;
    least = filter.costs[area];
    areas |= 1u << area;
  }
  return areas;
}

NavGround::NavGround(std::vector<Tile> tiles, const NavSettings& settings, const Bounds& bounds,
                     std::vector<NavHole> holes)
    : m_settings(settings),
      m_bounds(bounds),
      m_tiles(std::move(tiles)),
      m_holes(std::move(holes)),
      m_mesh(std::make_unique<dtNavMesh>()),
      m_query(std::make_unique<dtNavMeshQuery>()) {
  Vec3 origin = bounds.min();
  float side = float(settings.tileSize) * settings.voxelSize;
  dtNavMeshParams params{{origin.x, origin.y, origin.z}, side, side, std::max(int(m_tiles.size()), 2), 2};
  for (const Tile& tile : m_tiles) params.maxPolys = std::max(params.maxPolys, tile.polygons);
  // Fails for large levels: a polygon's reference has only 22 bits for its tile and its number there.
  bool made = dtStatusSucceed(m_mesh->init(&params)) && dtStatusSucceed(m_query->init(m_mesh.get(), kMaxSearchNodes));
  for (Tile& tile : m_tiles)
    made = made && dtStatusSucceed(m_mesh->addTile(tile.data.data(), int(tile.data.size()), 0, 0, nullptr));
  if (!made) throw std::runtime_error("the level has too many tiles and polygons");
  std::ranges::sort(m_holes, {}, [](const NavHole& hole) { return hole.center.x; });
  m_corridor.reserve(kMaxPolygons);
  m_firstPolygons = {0};
  for (const Tile& tile : m_tiles) m_firstPolygons.push_back(m_firstPolygons.back() + tile.polygons);
  IslandsOf(kAllNavAreas);
}

NavGround::~NavGround() = default;

bool NavGround::Has(const NavHole& hole) const {
  auto isLeftOf = [](const NavHole& a, const NavHole& b) { return a.center.x < b.center.x - kEdgeMargin; };
  return std::ranges::count(std::ranges::equal_range(m_holes, hole, isLeftOf), hole) > 0;
}

// --- places

// Keeps the nearest of the polygons that a query visits. The library's own search prefers polygons below the point to
// nearer ones.
class NavGround::Search : public dtPolyQuery {
 public:
  const NavGround& ground;
  Vec3 point;
  const Islands* islands;  // unless null, only polygons of this `island` count
  int island;
  NavSpot best;
  float distance = INFINITY;

  Search(const NavGround& ground, Vec3 point, const Islands* islands = nullptr, int island = 0)
      : ground(ground), point(point), islands(islands), island(island) {}

  void process(const dtMeshTile*, dtPoly**, dtPolyRef* polygons, int count) override {
    for (dtPolyRef polygon : std::span(polygons, count)) {
      if (islands && (*islands)[ground.PolygonIndex(polygon)] != island) continue;
      Vec3 closest;
      ground.m_query->closestPointOnPoly(polygon, &point.x, &closest.x, nullptr);
      if (Distance(point, closest) >= distance) continue;
      best = {polygon, closest};
      distance = Distance(point, closest);
    }
  }
};

NavSpot NavGround::FindNearest(Search search, float radius, std::uint32_t areaMask) const {
  Vec3 point = search.point, low = m_bounds.min(), high = m_bounds.max();
  if (!std::isfinite(point.LengthSquared()) || !(radius >= 0)) return {};
  dtQueryFilter filter = FilterFor(areaMask);
  // Searches in growing boxes, since the ground is mostly right there; never beyond the level, whatever the radius.
  auto inside = [&](Vec3 p) { return Vec3{std::clamp(p.x, low.x, high.x), p.y, std::clamp(p.z, low.z, high.z)}; };
  radius = std::min(radius, Distance(point, m_bounds.center) + m_bounds.extents.Length() + 1);
  for (float reach = std::min(radius, 0.25f);; reach = std::min({radius, search.distance, reach * 4})) {
    Bounds box = Bounds::MinMax(inside(point - kOne * reach), inside(point + kOne * reach));
    m_query->queryPolygons(&box.center.x, &box.extents.x, &filter, &search);
    if (search.distance <= reach) return search.best;
    if (reach >= radius) return {};
  }
}

NavSpot NavGround::FindNearest(Vec3 point, float radius, std::uint32_t areaMask) const {
  return FindNearest(Search(*this, point), radius, areaMask);
}

NavSpot NavGround::FindGroundBelow(Vec3 point, std::uint32_t areaMask) const {
  float aside = std::max(m_settings.radius * 2, 1.0f);
  NavSpot spot = FindNearest(point, std::max(m_settings.height, aside), areaMask);
  return WithoutHeight(spot.position - point).Length() <= aside ? spot : NavSpot();
}

std::uint32_t NavGround::AreaMask(NavSpot spot) const {
  unsigned short flags = 0;
  m_mesh->getPolyFlags(spot.polygon, &flags);
  return flags;
}

NavSpot NavGround::Slide(NavSpot from, Vec3 offset, std::uint32_t areaMask) const {
  constexpr float kMaxStep = 0.5f;  // in a longer one the library would find its way round a thin wall
  if (!std::isfinite(offset.LengthSquared())) return from;
  dtQueryFilter filter = FilterFor(areaMask);
  Vec3 direction = WithoutHeight(offset).Normalized();
  for (float left = WithoutHeight(offset).Length(); left > 0; left -= kMaxStep) {
    Vec3 before = from.position;
    from = StepTowards(from, before + direction * std::min(left, kMaxStep), filter);
    if (Dot(from.position - before, direction) < 0.001f) break;
  }
  return from;
}

// Moves as near to the goal as possible. A goal right on an edge may lie in no polygon, and the library would then end
// at any wall, however far: so points a little to either side are tried, too, and the best end counts.
NavSpot NavGround::StepTowards(NavSpot from, Vec3 goal, const dtQueryFilter& filter) const {
  constexpr Vec3 kAimShift{0.0003f, 0, 0.0002f};
  auto miss = [&](Vec3 point) { return WithoutHeight(goal - point).Length(); };
  NavSpot end = from;
  m_query->closestPointOnPolyBoundary(from.polygon, &goal.x, &end.position.x);
  for (Vec3 aim : {goal, goal + kAimShift, goal - kAimShift}) {
    if (miss(end.position) < kAimShift.Length() * 2) break;
    std::array<dtPolyRef, 32> crossed;
    int count = 0;
    Vec3 reached;
    m_query->moveAlongSurface(from.polygon, &from.position.x, &aim.x, &filter, &reached.x, crossed.data(), &count,
                              int(crossed.size()));
    if (count > 0 && miss(reached) < miss(end.position)) end = {crossed[count - 1], reached};
  }
  Vec3 surface;
  m_query->closestPointOnPoly(end.polygon, &end.position.x, &surface.x, nullptr);
  end.position.y = surface.y;
  return end;
}

void NavGround::FindWalls(NavSpot around, float radius, std::uint32_t areaMask, std::vector<NavWall>& walls) const {
  dtQueryFilter filter = FilterFor(areaMask);
  dtLocalBoundary boundary;
  boundary.update(around.polygon, &around.position.x, radius, m_query.get(), &filter);
  walls.clear();
  for (int i = 0; i < boundary.getSegmentCount(); ++i) {
    const float* ends = boundary.getSegment(i);
    walls.push_back({{ends[0], ends[1], ends[2]}, {ends[3], ends[4], ends[5]}});
  }
}

// --- paths

int NavGround::PolygonIndex(std::uint32_t polygon) const {
  return m_firstPolygons[m_mesh->decodePolyIdTile(polygon)] + int(m_mesh->decodePolyIdPoly(polygon));
}

// Finds the connected parts of the mesh, once for each area mask. Without them, a search for a goal that can't be
// reached would visit the whole mesh.
const NavGround::Islands& NavGround::IslandsOf(std::uint32_t areaMask) {
  auto [found, isNew] = m_islands.try_emplace(areaMask);
  Islands& islands = found->second;
  if (!isNew) return islands;
  islands.resize(m_firstPolygons.back());
  std::iota(islands.begin(), islands.end(), 0);
  auto root = [&](int polygon) {
    while (islands[polygon] != polygon) polygon = islands[polygon] = islands[islands[polygon]];
    return polygon;
  };
  for (int t = 0; t < std::ssize(m_tiles); ++t) {
    const dtMeshTile& tile = *std::as_const(*m_mesh).getTile(t);
    for (int p = 0; p < m_tiles[t].polygons; ++p)
      for (unsigned link = tile.polys[p].firstLink; link != DT_NULL_LINK; link = tile.links[link].next)
        if ((tile.polys[p].flags & areaMask) && (AreaMask({tile.links[link].ref}) & areaMask)) {
          int other = root(PolygonIndex(tile.links[link].ref));
          islands[root(m_firstPolygons[t] + p)] = other;
        }
  }
  for (int polygon = 0; polygon < std::ssize(islands); ++polygon) islands[polygon] = root(polygon);
  return islands;
}

bool NavGround::AreConnected(NavSpot a, NavSpot b, std::uint32_t areaMask) {
  if (!a || !b) return false;
  const Islands& islands = IslandsOf(areaMask);
  if (AreaMask(a) & areaMask) return islands[PolygonIndex(a.polygon)] == islands[PolygonIndex(b.polygon)];
  return true;  // a path may start on ground that the mask excludes: only the search can tell
}

NavSpot NavGround::FindNearestReachable(NavSpot from, Vec3 goal, std::uint32_t areaMask) {
  const Islands& islands = IslandsOf(areaMask);
  const NavSpot nearest =
      FindNearest(Search(*this, goal, &islands, islands[PolygonIndex(from.polygon)]), INFINITY, areaMask);
  return nearest ? nearest : from;
}

bool NavGround::FindPath(NavSpot from, NavSpot to, const NavFilter& filter, NavPath& path) {
  return FindPath(from, to, to.position, filter, path);
}

// A goal off the mesh, such as the middle of a crate, can have ground on all sides. If the nearest ground can't be
// reached, the path leads to ground that can.
bool NavGround::FindPath(NavSpot from, Vec3 goal, const NavFilter& filter, NavPath& path) {
  return FindPath(from, FindGroundBelow(goal, filter.areaMask), goal, filter, path);
}

bool NavGround::FindPath(NavSpot from, NavSpot to, Vec3 goal, const NavFilter& filter, NavPath& path) {
  path.Clear();
  if (!from || !to) return false;
  bool complete = AreConnected(from, to, filter.areaMask);
  if (!complete) to = FindNearestReachable(from, goal, filter.areaMask);
  if (!FindCorridor(from, to, filter)) complete = false;
  std::span corners = FindCorners(from.position, to.position, m_corridor);
  if (corners.empty()) return false;
  path.m_status = complete ? NavPath::Status::Complete : NavPath::Status::Partial;
  path.m_corners.assign(corners.begin(), corners.end());
  path.m_polygons.assign(m_corridor.begin(), m_corridor.end());
  path.m_ground = this;
  path.m_filter = filter;
  return true;
}

bool NavGround::Advance(NavPath& path, NavSpot start) {
  if (path.m_ground.get() != this) return false;
  auto at = std::ranges::find(path.m_polygons, start.polygon);
  if (at != path.m_polygons.end()) path.m_polygons.erase(path.m_polygons.begin(), at);
  else if (!ReturnToPath(path, start)) return false;
  std::span corners = FindCorners(start.position, path.m_corners.back(), path.m_polygons);
  path.m_corners.assign(corners.begin(), corners.end());
  return true;
}

// Leads an agent that stands beside its path back to it. A new search might choose the other of two equally good paths,
// and at the next step the first one again.
bool NavGround::ReturnToPath(NavPath& path, NavSpot from) {
  constexpr float kMaxStep = 2;  // metres
  NavSpot left = MoveInward({path.m_polygons.front(), path.m_corners.front()});
  if (Distance(from.position, left.position) > kMaxStep) return false;
  m_corridor = path.m_polygons;
  if (!ReplaceByShortcut(0, 0, CastRay(MoveInward(from), left.position, FilterFor(path.m_filter.areaMask))))
    return false;
  Straighten(from.position, path.m_corners.back(), FilterFor(CheapestAreas(path.m_filter)));
  path.m_polygons = m_corridor;
  return true;
}

// Puts the polygons of the path into m_corridor. True when they reach the goal.
bool NavGround::FindCorridor(NavSpot from, NavSpot to, const NavFilter& filter) {
  dtQueryFilter cheapest = FilterFor(CheapestAreas(filter));
  if (std::span seen = CastRay(from, to.position, cheapest); !seen.empty() && seen.back() == to.polygon) {
    m_corridor.assign(seen.begin(), seen.end());
    return true;
  }
  dtQueryFilter costs = FilterFor(filter.areaMask);
  for (int area = 0; area < kNavAreaCount; ++area) costs.setAreaCost(area, std::max(1.0f, filter.costs[area]));
  int count = 0;
  m_query->findPath(from.polygon, to.polygon, &from.position.x, &to.position.x, &costs, m_found.data(), &count,
                    kMaxPolygons);
  m_corridor.assign(m_found.begin(), m_found.begin() + count);
  if (count == 0 || m_corridor.back() != to.polygon) return false;
  Straighten(from.position, to.position, cheapest);
  return true;
}

// Removes needless bends. The search goes from the middle of one edge to the next, and so bends round corners of
// polygons where no wall is. Where there is line of sight past such a corner, the polygons along that line replace the
// bend.
void NavGround::Straighten(Vec3 from, Vec3 to, const dtQueryFilter& filter) {
  std::size_t at = 0;  // index of the polygon in m_corridor that `from` is in
  Vec3 tried = from;
  for (std::size_t tries = m_corridor.size() * 2; tries > 0 && at < m_corridor.size(); --tries) {
    std::span corners = FindCorners(from, to, std::span(m_corridor).subspan(at), 3);
    if (corners.size() < 3) return;
    NavSpot eye = MoveInward({m_corridor[at], from});
    Vec3 bend = corners[1], onward = corners[2] - bend;
    std::size_t behind = std::find(m_corridor.begin() + at, m_corridor.end(), m_cornerPolygons[1]) - m_corridor.begin();
    auto cutTo = [&](Vec3 aim) { return ReplaceByShortcut(at, behind, CastRay(eye, aim, filter)); };
    bool again = std::exchange(tried, bend) == bend;
    if (!again &&
        (cutTo(bend + onward * 0.95f) || cutTo(MoveInward({m_cornerPolygons[1], bend + onward * 0.1f}).position)))
      continue;
    from = bend;
    at = behind;
  }
}

// Replaces the polygons of m_corridor from index `at` on by the shortcut, up to the last polygon that both have. False
// when that comes before index `earliest`.
bool NavGround::ReplaceByShortcut(std::size_t at, std::size_t earliest, std::span<const std::uint32_t> shortcut) {
  for (std::size_t end = m_corridor.size(); end > earliest && !shortcut.empty(); --end) {
    auto shared = std::ranges::find(shortcut, m_corridor[end - 1]);
    if (shared == shortcut.end()) continue;
    m_corridor.insert(m_corridor.erase(m_corridor.begin() + at, m_corridor.begin() + end - 1), shortcut.begin(),
                      shared);
    return true;
  }
  return false;
}

NavSpot NavGround::MoveInward(NavSpot spot, float distance) const {
  const dtMeshTile* tile = nullptr;
  const dtPoly* polygon = nullptr;
  if (dtStatusFailed(m_mesh->getTileAndPolyByRef(spot.polygon, &tile, &polygon))) return spot;
  Vec3 middle;
  dtCalcPolyCenter(&middle.x, polygon->verts, polygon->vertCount, tile->verts);
  return {spot.polygon,
          spot.position + (middle - spot.position).Normalized() * std::min(distance, Distance(middle, spot.position))};
}

// The polygons that a ray crosses; none when a wall stops it.
std::span<const std::uint32_t> NavGround::CastRay(NavSpot from, Vec3 to, const dtQueryFilter& filter) {
  if (!m_query->isValidPolyRef(from.polygon, &filter)) return {};
  float share = 0;
  Vec3 normal;
  int count = 0;
  m_query->raycast(from.polygon, &from.position.x, &to.x, &filter, &share, &normal.x, m_found.data(), &count,
                   kMaxPolygons);
  return std::span(m_found).first(share >= 1 ? count : 0);
}

std::span<const Vec3> NavGround::FindCorners(Vec3 from, Vec3 to, std::span<const std::uint32_t> polygons,
                                             int maxCount) {
  if (polygons.empty()) return {};
  // When the start is on or next to an edge of its polygon, the library confuses left and right: moves it inward.
  Vec3 start = MoveInward({polygons[0], from}).position;
  for (; polygons.size() > 1; polygons = polygons.subspan(1)) {
    NavSpot next{polygons[1]};
    m_query->closestPointOnPolyBoundary(next.polygon, &start.x, &next.position.x);
    if (WithoutHeight(next.position - start).Length() > kEdgeMargin * 0.6f) break;
    start = MoveInward(next).position;
  }
  int count = 0;
  m_query->findStraightPath(&start.x, &to.x, polygons.data(), int(polygons.size()), &m_corners[0].x, nullptr,
                            m_cornerPolygons.data(), &count, maxCount);
  if (count > 1) m_corners[0] = from;
  return std::span(m_corners).first(count);
}

}  // namespace rt
