#include <benchmark/benchmark.h>
#include <recastnavigation/DetourCrowd.h>
#include <recastnavigation/DetourNavMeshBuilder.h>
#include <recastnavigation/Recast.h>

#include <random>

#include "runtime/core/peer.h"
#include "runtime/nav/nav_agent.h"
#include "runtime/scene/world.h"

using rt::NavSource;
using rt::Vec3;

namespace {

constexpr rt::Bounds kBounds{{}, {50, 100, 50}};
constexpr rt::NavSettings kSettings{.radius = 0.4f};
constexpr int kLight = 3, kRing = 4;
constexpr int kAgents = 60, kFramesAPath = 6;
constexpr float kFrame = 1.0f / 60;

struct Chance {
  std::mt19937 engine{1};
  float operator()(float low, float high) { return std::uniform_real_distribution(low, high)(engine); }
};

// 100 by 100: a floor, 150 walls and crates at all angles, and 12 lights of 32 boxes each.
std::vector<NavSource> Level() {
  Chance between;
  std::vector<NavSource> sources;
  auto add = [&](NavSource::Shape shape, Vec3 at, Vec3 size, float turn, int area) {
    sources.push_back({shape, size, rt::Matrix4::Compose(at, rt::Quat::Euler(0, turn, 0), rt::kOne), area});
  };
  add(NavSource::Shape::Box, {0, -0.5f, 0}, {100, 1, 100}, 0, 0);
  for (int i = 0; i < 150; ++i) {
    Vec3 at{between(-48, 48), 0.9f, between(-48, 48)}, size{between(1, 7), 1.8f, 1};
    add(NavSource::Shape::Box, at, size, between(0, 180), 0);
  }
  for (int i = 0; i < 12; ++i) {
    Vec3 at{between(-45, 45), 0, between(-45, 45)};
    for (auto [area, side] : {std::pair(kRing, 6.0f), std::pair(kLight, 5.0f)})
      for (int k = 0; k < 16; ++k) add(NavSource::Shape::ModifierBox, at, {side, 5, side}, 5.0f * float(k), area);
  }
  return sources;
}

// The same level and settings through the steps that the library's manual gives for tiles, and nothing else.
class BareLevel {
 public:
  BareLevel() {
    for (const NavSource& source : Level()) {
      Box& box = m_boxes.emplace_back(Box{.area = source.area, .bounds = {source.transform.TransformPoint({}), {}}});
      for (int i = 0; i < 8; ++i) {
        Vec3 corner{i % 4 < 2 ? -0.5f : 0.5f, i < 4 ? -0.5f : 0.5f, i % 4 == 1 || i % 4 == 2 ? 0.5f : -0.5f};
        box.corners[i] = source.transform.TransformPoint(rt::Scale(corner, source.size));
        box.bounds.Add(box.corners[i]);
      }
    }
  }

  std::unique_ptr<dtNavMesh> Bake() const {
    auto mesh = std::make_unique<dtNavMesh>();
    dtNavMeshParams params{{-50, -100, -50}, kSide, kSide, 128, 1024};
    mesh->init(&params);
    for (int z = 0; float(z) * kSide < 100; ++z)
      for (int x = 0; float(x) * kSide < 100; ++x) AddTile(*mesh, x, z);
    return mesh;
  }

 private:
  struct Box {
    int area;
    rt::Bounds bounds;
    Vec3 corners[8];  // round the bottom, then round the top
  };
  static constexpr float kCellSize = kSettings.voxelSize, kCellHeight = 0.05f, kSide = kSettings.tileSize * kCellSize;
  static constexpr int kHeight = 40, kClimb = 8, kRadius = 2, kBorder = kRadius + 3;
  static constexpr int kTriangles[] = {4, 5, 6, 4, 6, 7, 0, 2, 1, 0, 3, 2, 0, 1, 5, 0, 5, 4,
                                       1, 2, 6, 1, 6, 5, 2, 3, 7, 2, 7, 6, 3, 0, 4, 3, 4, 7};

  void AddTile(dtNavMesh& mesh, int x, int z) const {
    constexpr int kCells = kSettings.tileSize + kBorder * 2;
    Vec3 min = kBounds.min() + Vec3{float(x) * kSide - kBorder * kCellSize, 0, float(z) * kSide - kBorder * kCellSize};
    Vec3 max = min + Vec3{kCells * kCellSize, 200, kCells * kCellSize};
    rt::Bounds room = rt::Bounds::MinMax(min, max);
    rcContext context(false);
    rcHeightfield field;
    rcCreateHeightfield(&context, field, kCells, kCells, &min.x, &max.x, kCellSize, kCellHeight);
    for (const Box& box : m_boxes) {
      if (box.area != 0 || !box.bounds.Intersects(room)) continue;
      unsigned char areas[12] = {};
      rcMarkWalkableTriangles(&context, kSettings.slope, &box.corners[0].x, 8, kTriangles, 12, areas);
      rcRasterizeTriangles(&context, &box.corners[0].x, 8, kTriangles, areas, 12, field, kClimb);
    }
    rcFilterLowHangingWalkableObstacles(&context, kClimb, field);
    rcFilterLedgeSpans(&context, kHeight, kClimb, field);
    rcFilterWalkableLowHeightSpans(&context, kHeight, field);
    rcCompactHeightfield ground;
    rcBuildCompactHeightfield(&context, kHeight, kClimb, field, ground);
    rcErodeWalkableArea(&context, kRadius, ground);
    for (const Box& box : m_boxes)
      if (box.area != 0 && box.bounds.Intersects(room))
        rcMarkConvexPolyArea(&context, &box.corners[0].x, 4, box.corners[0].y, box.corners[4].y, box.area, ground);
    rcBuildDistanceField(&context, ground);
    rcBuildRegions(&context, ground, kBorder, 8, 400);
    rcContourSet contours;
    rcBuildContours(&context, ground, 1.3f, int(12 / kCellSize), contours);
    rcPolyMesh made;
    rcBuildPolyMesh(&context, contours, 6, made);
    rcPolyMeshDetail* detail = rcAllocPolyMeshDetail();
    rcBuildPolyMeshDetail(&context, made, ground, kCellSize * 6, kCellHeight, *detail);
    std::fill_n(made.flags, made.npolys, 1);
    dtNavMeshCreateParams params{made.verts,    made.nverts,    made.polys,   made.flags,
                                 made.areas,    made.npolys,    made.nvp,     detail->meshes,
                                 detail->verts, detail->nverts, detail->tris, detail->ntris};
    params.tileX = x;
    params.tileY = z;
    rcVcopy(params.bmin, made.bmin);
    rcVcopy(params.bmax, made.bmax);
    params.walkableClimb = kSettings.climb;
    params.cs = kCellSize;
    params.ch = kCellHeight;
    params.buildBvTree = true;
    unsigned char* data = nullptr;
    int size = 0;
    if (dtCreateNavMeshData(&params, &data, &size)) mesh.addTile(data, size, DT_TILE_FREE_DATA, 0, nullptr);
    rcFreePolyMeshDetail(detail);
  }

  std::vector<Box> m_boxes;
};

struct Game {
  rt::Peer peer;
  rt::Peer::Scope scope{peer};
  std::vector<NavSource> sources = Level();
  rt::NavMesh mesh;

  Game() {
    rt::NavMesh::SetWaitForBakes(true);
    rt::Navigation::SetMesh(0, &mesh);
    Bake();
  }
  void Bake() {
    mesh.Bake(sources, kSettings, kBounds);
    rt::World::current().Frame(kFrame);
  }
};

// Where the agents start, and then where they run, on the ground that hangs together. Every 15 hunt the same prey,
// which is somewhere else after 5 seconds; all within a square of the given side.
struct Hunt {
  std::vector<Vec3> places;

  explicit Hunt(float side) {
    Chance between;
    rt::NavPath path;
    while (places.size() < 500) {
      Vec3 place{between(-side / 2, side / 2), 0, between(-side / 2, side / 2)};
      if (rt::Navigation::FindPath({-48, 0, -48}, place, rt::kAllNavAreas, path) &&
          path.status() == rt::NavPath::Status::Complete)
        places.push_back(path.corners().back());
    }
  }
  Vec3 Goal(int agent, int frame) const { return places[(kAgents + agent / 15 + frame / 300 * 4) % places.size()]; }
};

}  // namespace

// Promise: at most 1.2 times the bare library. The CPU time is that of all threads.
static void Bake(benchmark::State& state) {
  Game game;
  for (auto _ : state) game.Bake();
}
BENCHMARK(Bake)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();

static void BakeBare(benchmark::State& state) {
  BareLevel level;
  for (auto _ : state) benchmark::DoNotOptimize(level.Bake());
}
BENCHMARK(BakeBare)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();

// Promise: a frame of 60 agents, each with a new path every 0.1 s, in under 1 ms. In one fight, and all over the level.
static void Walk(benchmark::State& state) {
  Game game;
  Hunt hunt(float(state.range(0)));
  std::vector<rt::NavAgent*> agents;
  for (int i = 0; i < kAgents; ++i) {
    agents.push_back(&rt::World::current().Create("hunter").Add<rt::NavAgent>());
    agents[i]->_Priority = 20 + i;
    agents[i]->Warp(hunt.places[i]);
  }
  rt::NavPath path;
  int frame = 0;
  double pace = 0;
  for (auto _ : state) {
    for (int i = frame % kFramesAPath; i < kAgents; i += kFramesAPath)
      if (agents[i]->FindPath(hunt.Goal(i, frame), path)) agents[i]->SetPath(path);
    rt::World::current().Frame(kFrame);
    for (rt::NavAgent* agent : agents) pace += agent->velocity().Length();
    ++frame;
  }
  state.counters["pace"] = pace / kAgents / frame;
}
BENCHMARK(Walk)->Arg(30)->Arg(96)->Iterations(6000)->Unit(benchmark::kMicrosecond);

// Promise: ways to a goal that is walled in (1) take at most 3 times as long as those to an open one (0).
static void PlanForAll(benchmark::State& state) {
  Game game;
  Hunt hunt(96);
  Vec3 goal = hunt.places.back();
  for (int side = 0; side < (state.range(0) ? 4 : 0); ++side) {
    rt::Quat turn = rt::Quat::AxisAngle(rt::kUp, 90 * float(side));
    game.sources.push_back(
        {NavSource::Shape::Box, {5, 6, 0.5f}, rt::Matrix4::Compose(goal + turn * Vec3{0, 0, 2}, turn, rt::kOne)});
  }
  game.Bake();
  rt::NavPath path;
  for (auto _ : state)
    for (int i = 0; i < kAgents; ++i) rt::Navigation::FindPath(hunt.places[i], goal, rt::kAllNavAreas, path);
  state.counters["complete"] = path.status() == rt::NavPath::Status::Complete;
}
BENCHMARK(PlanForAll)->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

// The library's own crowd, its paths found at once like ours.
static void WalkBare(benchmark::State& state) {
  Game game;
  Hunt hunt(float(state.range(0)));
  std::unique_ptr<dtNavMesh> mesh = BareLevel().Bake();
  dtNavMeshQuery query;
  query.init(mesh.get(), 32768);
  dtCrowd crowd;
  crowd.init(kAgents, 0.5f, mesh.get());
  dtCrowdAgentParams params{0.5f, 2, 30, 3.5f, 4, 15, 0, DT_CROWD_OBSTACLE_AVOIDANCE};
  for (int i = 0; i < kAgents; ++i) crowd.addAgent(&hunt.places[i].x, &params);
  int frame = 0;
  double pace = 0;
  for (auto _ : state) {
    for (int i = frame % kFramesAPath; i < kAgents; i += kFramesAPath) {
      dtCrowdAgent& agent = *crowd.getEditableAgent(i);
      Vec3 goal = hunt.Goal(i, frame);
      dtPolyRef way[255];
      int count = 0;
      query.findNearestPoly(&goal.x, &rt::kOne.x, crowd.getFilter(0), &agent.targetRef, agent.targetPos);
      query.findPath(agent.corridor.getFirstPoly(), agent.targetRef, agent.npos, agent.targetPos, crowd.getFilter(0),
                     way, &count, int(std::size(way)));
      if (count == 0) continue;
      agent.corridor.setCorridor(agent.targetPos, way, count);
      agent.targetState = DT_CROWDAGENT_TARGET_VALID;
    }
    crowd.update(kFrame, nullptr);
    for (int i = 0; i < kAgents; ++i) pace += std::hypot(crowd.getAgent(i)->vel[0], crowd.getAgent(i)->vel[2]);
    ++frame;
  }
  state.counters["pace"] = pace / kAgents / frame;
}
BENCHMARK(WalkBare)->Arg(30)->Arg(96)->Iterations(6000)->Unit(benchmark::kMicrosecond);
