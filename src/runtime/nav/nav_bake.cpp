#include "runtime/nav/nav_bake.h"

#include <recastnavigation/DetourAlloc.h>
#include <recastnavigation/DetourNavMeshBuilder.h>
#include <recastnavigation/Recast.h>

#include <span>
#include <unordered_map>

#include "runtime/core/log.h"
#include "runtime/nav/nav_ground.h"
#include "runtime/render/mesh.h"

namespace rt {

// --- on the peer's thread

static std::shared_ptr<const NavLevel::Triangles> TrianglesOf(const Mesh& mesh) {
  auto triangles = std::make_shared<NavLevel::Triangles>();
  for (const auto& [topology, indices, dropped] : mesh.submeshes)
    for (std::size_t i = 0; topology == Mesh::Topology::Triangles && i + 2 < indices.size(); i += 3) {
      std::span corners(&indices[i], 3);
      if (std::ranges::max(corners) >= mesh.vertices.size()) continue;
      for (std::uint32_t corner : corners) triangles->push_back(mesh.vertices[corner]);
    }
  return triangles;
}

static std::shared_ptr<const NavLevel::Triangles> TrianglesOf(Part::Shape shape, Vec3 size = kOne) {
  Mesh mesh;
  mesh.Add({.shape = shape, .size = size, .round = 0});
  return TrianglesOf(mesh);
}

NavLevel::NavLevel(const std::vector<NavSource>& sources, const NavSettings& settings, const Bounds& bounds)
    : settings(settings), bounds(bounds) {
  auto box = TrianglesOf(Part::Shape::Box), sphere = TrianglesOf(Part::Shape::Sphere);
  std::unordered_map<const Mesh*, std::shared_ptr<const Triangles>> copies;
  for (const auto& [shape, size, transform, area, mesh] : sources) {
    if (area < 0 || area >= kNavAreaCount) {
      LogError("navigation bake: there is no area {}", area);
      continue;
    }
    switch (shape) {
      case NavSource::Shape::Mesh: {
        if (!mesh || !mesh->readable) break;
        auto& copy = copies[mesh.get()];
        if (!copy) copy = TrianglesOf(*mesh->WithVertices());
        bodies.push_back({copy, transform, area, false});
        break;
      }
      case NavSource::Shape::Box:
        bodies.push_back({box, transform * Matrix4::Compose({}, {}, size), area, true});
        break;
      case NavSource::Shape::Sphere:
        bodies.push_back({sphere, transform * Matrix4::Compose({}, {}, kOne * (size.x * 2)), area, true});
        break;
      case NavSource::Shape::Capsule: {
        Vec3 sides{size.x, std::max(size.x, size.y), size.x};
        bodies.push_back({TrianglesOf(Part::Shape::Capsule, sides), transform, area, true});
        break;
      }
      case NavSource::Shape::ModifierBox: modifiers.push_back({size, transform, area}); break;
    }
  }
}

// --- on the worker

namespace {

constexpr float kVoxelHeight = 0.05f;  // so low that a sample of radius 0.1 finds the ground under somebody's feet
constexpr float kHoleHalfHeight = 1;   // units that a hole reaches above and below the obstacle's centre
constexpr float kMaxTiles = 1 << 20;

void Check(bool holds, const char* otherwise) {
  if (!holds) throw std::runtime_error(otherwise);
}

// Owns an object that the library has allocated, with the function that frees it.
template <class T>
auto MakeOwned(T* made, void (*free)(T*)) {
  Check(made, "out of memory");
  return std::unique_ptr<T, void (*)(T*)>(made, free);
}

// The library keeps 0 for holes, so a voxel holds its area plus one.
unsigned char VoxelArea(int area) {
  return area == kNavNotWalkable ? RC_NULL_AREA : static_cast<unsigned char>(area + 1);
}

// Areas are marked in this order: a later mark overwrites an earlier one, so the strongest area comes last.
int AreaPriority(int area) {
  return area == 0 ? 0 : kNavAreaCount - area;
}

// Now and then the library lays a polygon flat along the border of its tile, which may turn its winding round. A
// raycast that enters such a polygon never gets out, so it's made impassable.
bool HasArea(const rcPolyMesh& mesh, int polygon) {
  const std::span corners(&mesh.polys[polygon * mesh.nvp * 2], std::size_t(mesh.nvp));
  const std::size_t count = std::ranges::find(corners, RC_MESH_NULL_IDX) - corners.begin();
  int twice = 0;
  for (std::size_t i = 0; i < count; ++i) {
    const unsigned short *a = &mesh.verts[corners[i] * 3], *b = &mesh.verts[corners[(i + 1) % count] * 3];
    twice += a[2] * b[0] - a[0] * b[2];
  }
  return twice > 0;
}

// The triangles of one body that touch one tile, in world space.
struct BodyPiece {
  const NavLevel::Body* body = nullptr;
  float top = 0;
  std::vector<Vec3> corners;
  std::vector<unsigned char> areas;  // by triangle: plain ground, or too steep
};

// A modifier box, prepared for testing points.
struct Marker {
  Matrix4 toLocal;
  Bounds local, world;
  int area = 0;

  explicit Marker(const NavLevel::Modifier& box) : toLocal(box.transform.Inverse()), area(box.area) {
    local.extents = Vec3{std::abs(box.size.x), std::abs(box.size.y), std::abs(box.size.z)} * 0.5f;
    world.center = box.transform.TransformPoint({});
    for (float x : {-1.0f, 1.0f})
      for (float y : {-1.0f, 1.0f})
        for (float z : {-1.0f, 1.0f}) world.Add(box.transform.TransformPoint(Scale(local.extents, {x, y, z})));
  }
};

struct Tile {
  std::vector<BodyPiece> pieces;
  std::vector<Marker> markers;
  std::vector<NavHole> holes;
};

// The range of cells, in a row of `count`, that the stretch between `from` and `to` touches; these are measured in
// cells.
std::pair<int, int> CellsOf(float from, float to, int count) {
  if (!(to >= 0 && from < float(count))) return {0, 0};
  return {int(std::max(from, 0.0f)), int(std::min(to, float(count - 1))) + 1};
}

// The level cut into tiles, each with the shapes that touch it or its border.
class Grid {
 public:
  rcConfig config{};  // without the bounds, which differ from tile to tile
  Vec3 origin;
  float side = 0, border = 0;  // a tile's side and border, in units
  int columns = 0, rows = 0;
  std::vector<Tile> tiles;

  Grid(const NavLevel& level, const std::vector<NavHole>& holes) {
    Configure(level.settings, level.bounds);
    for (const NavLevel::Body& body : level.bodies) Add(body, std::cos(level.settings.slope * kToRadians));
    for (const NavLevel::Modifier& modifier : level.modifiers) {
      Marker marker(modifier);
      ForEachTile(marker.world.min(), marker.world.max(), [&](Tile& tile) { tile.markers.push_back(marker); });
    }
    for (const NavHole& hole : holes) {
      Vec3 half = kOne * hole.radius;
      ForEachTile(hole.center - half, hole.center + half, [&](Tile& tile) { tile.holes.push_back(hole); });
    }
  }

 private:
  void Configure(const NavSettings& settings, const Bounds& bounds) {
    Vec3 size = bounds.size();
    Check(settings.voxelSize > 0 && settings.radius >= 0 && settings.radius <= settings.voxelSize * 100 &&
              settings.tileSize > 0 && settings.tileSize <= 1024,
          "voxel size or tile size out of range");
    Check(size.x >= 0 && size.y >= 0 && size.z >= 0 && std::isfinite(bounds.max().Length()), "bounds out of range");

    config.cs = settings.voxelSize;
    config.ch = std::max(kVoxelHeight, size.y / (RC_SPAN_MAX_HEIGHT - 4));
    constexpr float kRounding = 0.01f;
    config.walkableHeight = int(std::ceil(settings.height / config.ch - kRounding));
    config.walkableClimb = int(settings.climb / config.ch + kRounding);
    config.walkableRadius = int(std::ceil(settings.radius / config.cs - kRounding));
    config.maxEdgeLen = int(12 / config.cs);
    config.maxSimplificationError = 1.3f;
    config.minRegionArea = 8;
    config.mergeRegionArea = 400;
    config.maxVertsPerPoly = 6;
    config.tileSize = settings.tileSize;
    config.borderSize = config.walkableRadius + 3;
    config.width = config.height = config.tileSize + config.borderSize * 2;
    config.detailSampleDist = config.cs * 6;
    config.detailSampleMaxError = config.ch;

    // Puts round heights, where floors mostly are, in the middle of a voxel.
    origin = bounds.min();
    origin.y = (std::floor(origin.y / config.ch) - 0.5f) * config.ch;
    side = float(config.tileSize) * config.cs;
    border = float(config.borderSize) * config.cs;
    float across = std::max(1.0f, std::ceil(size.x / side)), along = std::max(1.0f, std::ceil(size.z / side));
    Check(across * along <= kMaxTiles, "the level is too large for tiles of this size");
    columns = int(across);
    rows = int(along);
    tiles.resize(columns * rows);
  }

  void ForEachTile(Vec3 min, Vec3 max, auto&& visit) {
    Vec3 margin = kOne * border, from = (min - margin - origin) / side, to = (max + margin - origin) / side;
    auto [left, right] = CellsOf(from.x, to.x, columns);
    auto [near, far] = CellsOf(from.z, to.z, rows);
    for (int z = near; z < far; ++z)
      for (int x = left; x < right; ++x) visit(tiles[x + z * columns]);
  }

  void Add(const NavLevel::Body& body, float minNormalY) {
    const Matrix4& place = body.transform;
    bool mirrored = Dot(Cross(place.TransformDirection(kRight), place.TransformDirection(kUp)),
                        place.TransformDirection(kForward)) < 0;
    const NavLevel::Triangles& local = *body.triangles;
    for (std::size_t i = 0; i < local.size(); i += 3) {
      Vec3 a = place.TransformPoint(local[i]), b = place.TransformPoint(local[i + 1]),
           c = place.TransformPoint(local[i + 2]);
      if (mirrored) std::swap(b, c);
      Vec3 front = Cross(b - a, c - a);  // clockwise in a left-handed space
      unsigned char area = front.y > minNormalY * front.Length() ? VoxelArea(0) : RC_NULL_AREA;
      Vec3 min{std::min({a.x, b.x, c.x}), std::min({a.y, b.y, c.y}), std::min({a.z, b.z, c.z})};
      Vec3 max{std::max({a.x, b.x, c.x}), std::max({a.y, b.y, c.y}), std::max({a.z, b.z, c.z})};
      ForEachTile(min, max, [&](Tile& tile) {
        if (tile.pieces.empty() || tile.pieces.back().body != &body) tile.pieces.push_back({&body, max.y});
        BodyPiece& piece = tile.pieces.back();
        piece.top = std::max(piece.top, max.y);
        piece.corners.insert(piece.corners.end(), {a, b, c});
        piece.areas.push_back(area);
      });
    }
  }
};

// Bakes one tile: from triangles over voxels to polygons.
class TileBake {
 public:
  TileBake(const NavLevel& level, const Grid& grid, int column, int row)
      : m_level(level), m_config(grid.config), m_column(column), m_row(row) {
    m_min = grid.origin + Vec3{float(column) * grid.side - grid.border, 0, float(row) * grid.side - grid.border};
    float width = grid.side + grid.border * 2;
    m_max = {m_min.x + width, level.bounds.max().y + m_config.ch, m_min.z + width};
  }

  // Empty where there is no ground.
  NavGround::Tile Run(Tile tile) {
    FindGround(tile.pieces);
    MarkAreas(tile);
    CheckStep(rcErodeWalkableArea(&m_context, m_config.walkableRadius, m_ground));
    CutOffBeyondBounds();
    return MakePolygons();
  }

 private:
  void CheckStep(bool done) const {
    if (!done) throw std::runtime_error(fmt::format("tile {}, {} can't be made", m_column, m_row));
  }

  void CreateHeightfield(rcHeightfield& field) {
    CheckStep(rcCreateHeightfield(&m_context, field, m_config.width, m_config.height, &m_min.x, &m_max.x, m_config.cs,
                                  m_config.ch));
  }

  void Rasterize(const BodyPiece& piece, rcHeightfield& field) {
    CheckStep(rcRasterizeTriangles(&m_context, &piece.corners[0].x, piece.areas.data(), int(piece.areas.size()), field,
                                   m_config.walkableClimb));
  }

  // Rasterizes a piece by itself, and visits the lowest span of every column that it touches.
  void ForEachColumn(const BodyPiece& piece, auto&& visit) {
    rcHeightfield alone;
    CreateHeightfield(alone);
    Rasterize(piece, alone);
    for (int z = 0; z < alone.height; ++z)
      for (int x = 0; x < alone.width; ++x)
        if (const rcSpan* lowest = alone.spans[x + z * alone.width]) visit(x, z, *lowest);
  }

  // Visits the floors in a column: with their height in voxels, and their area, which the visitor may change.
  void ForEachFloor(int x, int z, auto&& visit) {
    const rcCompactCell& cell = m_ground.cells[x + z * m_ground.width];
    for (unsigned i = cell.index; i < unsigned(cell.index + cell.count); ++i)
      if (m_ground.areas[i] != RC_NULL_AREA) visit(int(m_ground.spans[i].y), m_ground.areas[i]);
  }

  void FindGround(std::vector<BodyPiece>& pieces) {
    // Adds the surfaces first, and then the bodies from the lowest to the highest: when a span is added below another,
    // the library may make the upper one's top walkable.
    std::ranges::stable_sort(pieces, {},
                             [](const BodyPiece& piece) { return std::pair(piece.body->solid, piece.top); });
    rcHeightfield field;
    CreateHeightfield(field);
    for (const BodyPiece& piece : pieces) {
      if (!piece.body->solid) {
        Rasterize(piece, field);
        continue;
      }
      ForEachColumn(piece, [&](int x, int z, const rcSpan& lowest) {
        const rcSpan* highest = &lowest;
        while (highest->next) highest = highest->next;
        // If a body sticks out of the top of the bounds, only its bottom is here.
        bool cutOff = highest == &lowest && lowest.area == RC_NULL_AREA && piece.top > m_max.y;
        int top = cutOff ? RC_SPAN_MAX_HEIGHT : highest->smax;
        CheckStep(rcAddSpan(&m_context, field, x, z, lowest.smin, top, highest->area, m_config.walkableClimb));
      });
    }
    rcFilterLowHangingWalkableObstacles(&m_context, m_config.walkableClimb, field);
    // Allows two steps: the library compares a voxel's lower neighbour with its upper one: on stairs and ramps these
    // are two steps apart.
    rcFilterLedgeSpans(&m_context, m_config.walkableHeight, m_config.walkableClimb * 2, field);
    rcFilterWalkableLowHeightSpans(&m_context, m_config.walkableHeight, field);
    CheckStep(rcBuildCompactHeightfield(&m_context, m_config.walkableHeight, m_config.walkableClimb, field, m_ground));
  }

  void MarkAreas(Tile& tile) {
    std::erase_if(tile.pieces, [](const BodyPiece& piece) { return piece.body->area == 0; });
    std::ranges::sort(tile.pieces, {}, [](const BodyPiece& piece) { return AreaPriority(piece.body->area); });
    std::ranges::sort(tile.markers, {}, [](const Marker& marker) { return AreaPriority(marker.area); });
    for (const BodyPiece& piece : tile.pieces) Mark(piece);
    for (const Marker& marker : tile.markers) Mark(marker);
    for (const NavHole& hole : tile.holes) {
      Vec3 bottom = hole.center - kUp * kHoleHalfHeight;
      rcMarkCylinderArea(&m_context, &bottom.x, hole.radius, kHoleHalfHeight * 2, RC_NULL_AREA, m_ground);
    }
  }

  // Gives the area of this piece to the walkable voxels on its surface.
  void Mark(const BodyPiece& piece) {
    ForEachColumn(piece, [&](int x, int z, const rcSpan& lowest) {
      ForEachFloor(x, z, [&](int y, unsigned char& area) {
        for (const rcSpan* span = &lowest; span; span = span->next)
          if (std::abs(int(span->smax) - y) <= 1) area = VoxelArea(piece.body->area);
      });
    });
  }

  // Marks the ground inside this box, or touched by its top or bottom.
  void Mark(const Marker& marker) {
    Vec3 from = (marker.world.min() - m_min) / m_config.cs, to = (marker.world.max() - m_min) / m_config.cs;
    auto [left, right] = CellsOf(from.x, to.x, m_ground.width);
    auto [near, far] = CellsOf(from.z, to.z, m_ground.height);
    Vec3 voxel{m_config.cs, m_config.ch, m_config.cs}, up = marker.toLocal.TransformDirection(kUp * m_config.ch);
    unsigned char mark = VoxelArea(marker.area);
    for (int z = near; z < far; ++z)
      for (int x = left; x < right; ++x)
        ForEachFloor(x, z, [&](int y, unsigned char& area) {
          if (area == mark) return;
          Vec3 point =
              marker.toLocal.TransformPoint(m_min + Scale({float(x) + 0.5f, float(y) - 0.5f, float(z) + 0.5f}, voxel));
          if (marker.local.Contains(point + up) || marker.local.Contains(point - up)) area = mark;
        });
  }

  // Removes the ground outside the level: the last tiles of a row reach further.
  void CutOffBeyondBounds() {
    Vec3 end = (m_level.bounds.max() - m_min) / m_config.cs;
    for (int z = 0; z < m_ground.height; ++z)
      for (int x = 0; x < m_ground.width; ++x)
        if (float(x) + 0.5f > end.x || float(z) + 0.5f > end.z)
          ForEachFloor(x, z, [](int, unsigned char& area) { area = RC_NULL_AREA; });
  }

  NavGround::Tile MakePolygons() {
    auto contours = MakeOwned(rcAllocContourSet(), rcFreeContourSet);
    auto polygons = MakeOwned(rcAllocPolyMesh(), rcFreePolyMesh);
    auto detail = MakeOwned(rcAllocPolyMeshDetail(), rcFreePolyMeshDetail);
    CheckStep(rcBuildDistanceField(&m_context, m_ground));
    CheckStep(
        rcBuildRegions(&m_context, m_ground, m_config.borderSize, m_config.minRegionArea, m_config.mergeRegionArea));
    CheckStep(rcBuildContours(&m_context, m_ground, m_config.maxSimplificationError, m_config.maxEdgeLen, *contours));
    if (contours->nconts == 0) return {};
    CheckStep(rcBuildPolyMesh(&m_context, *contours, m_config.maxVertsPerPoly, *polygons));
    if (polygons->npolys == 0) return {};
    CheckStep(rcBuildPolyMeshDetail(&m_context, *polygons, m_ground, m_config.detailSampleDist,
                                    m_config.detailSampleMaxError, *detail));

    for (int i = 0; i < polygons->npolys; ++i) {
      polygons->areas[i] -= VoxelArea(0);
      polygons->flags[i] = HasArea(*polygons, i) ? 1 << polygons->areas[i] : 0;
    }
    // The library puts polygons on top of their voxels, and their detail one voxel higher: moves both back into the
    // voxels' middle.
    polygons->bmin[1] -= m_config.ch * 0.5f;
    for (int i = 0; i < detail->nverts; ++i) detail->verts[i * 3 + 1] -= m_config.ch * 1.5f;
    return Pack(*polygons, *detail);
  }

  NavGround::Tile Pack(const rcPolyMesh& polygons, const rcPolyMeshDetail& detail) const {
    dtNavMeshCreateParams params{.verts = polygons.verts,
                                 .vertCount = polygons.nverts,
                                 .polys = polygons.polys,
                                 .polyFlags = polygons.flags,
                                 .polyAreas = polygons.areas,
                                 .polyCount = polygons.npolys,
                                 .nvp = polygons.nvp,
                                 .detailMeshes = detail.meshes,
                                 .detailVerts = detail.verts,
                                 .detailVertsCount = detail.nverts,
                                 .detailTris = detail.tris,
                                 .detailTriCount = detail.ntris,
                                 .tileX = m_column,
                                 .tileY = m_row,
                                 .walkableHeight = m_level.settings.height,
                                 .walkableRadius = m_level.settings.radius,
                                 .walkableClimb = m_level.settings.climb,
                                 .cs = m_config.cs,
                                 .ch = m_config.ch,
                                 .buildBvTree = true};
    rcVcopy(params.bmin, polygons.bmin);
    rcVcopy(params.bmax, polygons.bmax);
    unsigned char* data = nullptr;
    int size = 0;
    CheckStep(dtCreateNavMeshData(&params, &data, &size));
    auto owned = MakeOwned<void>(data, dtFree);
    return {{data, data + size}, polygons.npolys};
  }

  const NavLevel& m_level;
  const rcConfig& m_config;
  int m_column, m_row;
  Vec3 m_min, m_max;  // with the border
  rcContext m_context{false};
  rcCompactHeightfield m_ground;
};

}  // namespace

std::unique_ptr<NavGround> BakeGround(NavLevel& level, const std::vector<NavHole>& holes, std::stop_token stop) {
  Grid grid(level, holes);
  level.baked.resize(grid.tiles.size());
  std::vector<NavGround::Tile> tiles;
  for (int row = 0; row < grid.rows; ++row)
    for (int column = 0; column < grid.columns; ++column) {
      if (stop.stop_requested()) return nullptr;
      Tile& shapes = grid.tiles[column + row * grid.columns];
      if (shapes.pieces.empty()) continue;
      auto& baked = level.baked[column + row * grid.columns];
      if (!baked || baked->holes != shapes.holes)
        baked = NavLevel::Baked{shapes.holes, TileBake(level, grid, column, row).Run(std::move(shapes))};
      if (baked->tile.polygons > 0) tiles.push_back(baked->tile);
    }
  return std::make_unique<NavGround>(std::move(tiles), level.settings, level.bounds, holes);
}

}  // namespace rt
