#include "levels/plans/masonry.h"

#include "runtime/render/colors.h"
#include "runtime/render/material.h"
#include "runtime/render/mesh.h"
#include "runtime/render/renderer.h"
#include "runtime/scene/world.h"

RT_DESCRIBE(rpg::plans::Masonry) {
  RT_EDITOR(_Land, _Walls, _Plain, _Around, _Dark);
}

namespace rpg::plans {

using rt::Color;
using rt::Vec3;

namespace {

constexpr float kHalfCell = kCellSize / 2;
constexpr float kCopingWidth = 0.55f;       // the width of a coping, and of the shade at a wall's foot
constexpr float kMinTallWallHeight = 1.5f;  // the height from which a wall is tall
// Metres. Walls that hide a hero sink to this height. Lower ones never sink, so they need no finer pieces.
constexpr float kMaxLowWallHeight = 0.4f;
constexpr float kPitFloorY = -4;  // the depth of the deepest pit
constexpr float kEdges[] = {-kHalfCell, kCopingWidth - kHalfCell, kHalfCell - kCopingWidth, kHalfCell};
constexpr Vec3 kSideDirections[] = {{0, 0, 1}, {1, 0, 0}, {0, 0, -1}, {-1, 0, 0}};

struct Corner {
  Vec3 at;
  Color color;
  float glow = 0;
};

// The corners are clockwise, seen from the front.
void AddQuad(rt::Mesh& mesh, Vec3 normal, const std::array<Corner, 4>& corners) {
  const auto first = std::uint32_t(mesh.vertices.size());
  for (const Corner& corner : corners) {
    mesh.vertices.push_back(corner.at);
    mesh.normals.push_back(normal);
    mesh.colors.push_back(corner.color);
    mesh.glow.push_back(corner.glow);
  }
  if (mesh.submeshes.empty()) mesh.submeshes.emplace_back();
  for (std::uint32_t index : {0, 1, 2, 0, 2, 3}) mesh.submeshes[0].indices.push_back(first + index);
}

// The top of a wall in one colour. Only its rim is split, like those of its neighbours: otherwise pixels between them
// would flicker.
void AddWholeTop(rt::Mesh& mesh, Vec3 middle, Color color) {
  std::vector<Corner> rim;
  for (Vec3 out : kSideDirections)
    for (int i = 1; i <= 3; ++i) rim.push_back({middle + out * kHalfCell + Cross(rt::kUp, out) * kEdges[i], color});
  for (std::size_t i = 0; i < 5; ++i) AddQuad(mesh, rt::kUp, {rim[i], rim[i + 1], rim[10 - i], rim[11 - i]});
}

void AddFlat(rt::Mesh& mesh, Vec3 low, Vec3 high, const std::function<Corner(Vec3)>& corner) {
  AddQuad(mesh, rt::kUp, {corner(low), corner({low.x, low.y, high.z}), corner(high), corner({high.x, low.y, low.z})});
}

}  // namespace

void Masonry::OnCreate() {
  if (!_Land.isComplete() || !_Land.material || !_Walls || !_Plain || !_Around)
    throw std::runtime_error("masonry needs cells and four materials");
  auto floors = std::make_shared<rt::Mesh>(), walls = std::make_shared<rt::Mesh>(),
       plain = std::make_shared<rt::Mesh>(), around = std::make_shared<rt::Mesh>();
  SinkPlacedThings();
  for (int z = 0; z < _Land.depth(); ++z)
    for (int x = 0; x < _Land.width; ++x) {
      AddTop({x, z}, *floors, *walls, *plain, *around);
      for (Vec3 out : kSideDirections) AddFace({x, z}, out, *walls, *around);
      const Vec3 place = SinkingPlaceOf({x, z}, TopHeightOf({x, z}));
      for (rt::Mesh* mesh : {walls.get(), around.get()}) mesh->uv.resize(mesh->vertices.size(), {place.x, place.z});
      if (_Land.GroundOf({x, z}).isWalkable()) PlaceScatter({x, z});
    }
  Show(floors, "Floors", _Land.material.get(), object().layer());
  Show(walls, "Walls", _Walls.get(), object().layer());
  Show(plain, "Plain", _Plain.get(), object().layer());
  constexpr int kNotOnTheMap = 0;
  Show(around, "Around", _Around.get(), kNotOnTheMap);
}

float Masonry::TopHeightOf(Cell cell) const {
  const Ground& ground = _Land.GroundOf(cell);
  return ground.isWalkable() ? 0 : ground.height;
}

bool Masonry::Touches(Vec3 point, const std::function<bool(Cell)>& wanted) const {
  for (float x : {-0.01f, 0.01f})
    for (float z : {-0.01f, 0.01f})
      if (Cell cell = Cell::At(point + Vec3{x, 0, z}); IsInside(cell) && wanted(cell)) return true;
  return false;
}

bool Masonry::IsInnerCell(Cell cell) const {
  return cell.x > 0 && cell.z > 0 && cell.x < _Land.width - 1 && cell.z < _Land.depth() - 1;
}

bool Masonry::HidesNobody(Cell cell, float height) const {
  const Vec3 behind = transform().ToWorld(cell.center()) + rt::kForward * kCellSize;
  return TopHeightOf(Cell::At(transform().ToLocal(behind))) >= height;
}

Vec3 Masonry::SinkingPlaceOf(Cell cell, float height) const {
  constexpr float kFarFromHeroes = 10'000;
  const Vec3 middle = transform().ToWorld(cell.center());
  return {middle.x + (HidesNobody(cell, height) ? kFarFromHeroes : 0), height, middle.z};
}

void Masonry::SinkWithWall(rt::Renderer& thing, Cell cell, float height) const {
  const Vec3 place = SinkingPlaceOf(cell, height);
  thing.values.Set("_Wall", rt::Vec4{place.x, place.y, place.z, 1});
}

// Lets objects that the plan has placed on walls or in doorways sink with them, such as lamps and posts.
void Masonry::SinkPlacedThings() const {
  const auto parent = object().parent();
  for (rt::SceneObject* root : parent ? std::vector{parent} : object().scene()->roots())
    for (auto* thing : root->GetAllInChildren<rt::MeshRenderer>()) {
      const rt::Material* material = thing->sharedMaterial();
      if (!material || !material->HasKeyword("DUNGEON_WALL")) continue;
      const rt::Bounds bounds = thing->bounds();
      const Cell cell = Cell::At(transform().ToLocal(bounds.center));
      const float wall = TopHeightOf(cell);
      SinkWithWall(*thing, cell, wall > 0 ? wall : bounds.max().y);
    }
}

bool Masonry::IsCoping(Cell cell, Vec3 outermost) const {
  auto isOpen = [&](Cell other) {
    const bool looksLikeAround = TopHeightOf(other) > 0 && _Land.GroundOf(other).color.a == 0;
    return (TopHeightOf(other) < kMinTallWallHeight && !looksLikeAround) || IsInnerCell(other);
  };
  return isOpen(cell) || Touches(outermost, isOpen);
}

// Splits a cell's top into three by three pieces, of which the outer ones may be a rim.
void Masonry::AddTop(Cell cell, rt::Mesh& floors, rt::Mesh& walls, rt::Mesh& plain, rt::Mesh& around) const {
  const Ground& ground = _Land.GroundOf(cell);
  const float top = TopHeightOf(cell);
  const Vec3 middle = cell.center() + rt::kUp * top, half{kHalfCell, 0, kHalfCell};
  auto dark = [&](Vec3 at) { return Corner{at, _Dark, 1}; };
  auto bare = [](Vec3 at) { return Corner{at, rt::kWhite}; };
  auto coping = [&](Vec3 at) { return Corner{at, ground.patches}; };
  auto shadedAt = [&](Vec3 at) { return Touches(at, [&](Cell other) { return TopHeightOf(other) > 0; }) ? 0.45f : 0; };
  auto colorAt = [&](const Ground& of, Vec3 at) { return rt::Mix(of.color, of.patches, _Land.Noise(at, 3, 1)); };
  // Blends neighbouring grounds, such as moss and litter. Carpets are left out: they end sharply.
  auto paving = [&](Vec3 at) {
    Color color;
    float blended = 0;
    Touches(at, [&](Cell other) {
      const Ground& beside = _Land.GroundOf(other);
      if (beside.isWalkable() && !beside.laid) color = rt::Mix(color, colorAt(beside, at), 1 / ++blended);
      return false;
    });
    return Corner{at, rt::Mix(color, _Dark, shadedAt(at))};
  };
  if ((top > 0 ? ground.patches : ground.color).a == 0) return AddFlat(around, middle - half, middle + half, bare);
  if (top < 0) return AddFlat(plain, middle - half, middle + half, dark);
  if (top > 0 && top <= kMaxLowWallHeight) return AddFlat(walls, middle - half, middle + half, coping);
  if (top > 0 && IsCoping(cell, middle)) return AddWholeTop(walls, middle, ground.patches);

  for (int z = 0; z < 3; ++z)
    for (int x = 0; x < 3; ++x) {
      const Vec3 low = middle + Vec3{kEdges[x], 0, kEdges[z]}, high = middle + Vec3{kEdges[x + 1], 0, kEdges[z + 1]};
      const Vec3 outermost = middle + Vec3{float(x - 1), 0, float(z - 1)} * kHalfCell;
      const bool hem = ground.laid && Touches(outermost, [&](Cell other) { return &_Land.GroundOf(other) != &ground; });
      auto carpet = [&](Vec3 at) {
        return Corner{at,
                      rt::Mix(hem ? rt::Mix(ground.color, _Dark, 0.35f) : colorAt(ground, at), _Dark, shadedAt(at))};
      };
      if (top == 0 && ground.laid) AddFlat(plain, low, high, carpet);
      else if (top == 0) AddFlat(floors, low, high, paving);
      else if (IsCoping(cell, outermost)) AddFlat(walls, low, high, coping);
      else AddFlat(around, low, high, bare);
    }
}

void Masonry::AddFace(Cell cell, Vec3 out, rt::Mesh& walls, rt::Mesh& around) {
  const Cell before = Cell::At(cell.center() + out * kCellSize);
  const Ground& ground = _Land.GroundOf(cell);
  const Vec3 foot = cell.center() + out * kHalfCell, right = Cross(out, rt::kUp) * kHalfCell;
  auto band = [&](rt::Mesh& mesh, Corner low, Corner high) {
    auto beside = [&](Corner corner, float side) {
      return Corner{corner.at + foot + right * side, corner.color, corner.glow};
    };
    // Splits the face as finely as the wall's top: otherwise pixels between them would flicker.
    const bool whole = TopHeightOf(cell) <= kMaxLowWallHeight;
    for (int i = whole ? 2 : 0; i < 3; ++i) {
      const float from = whole ? -1 : kEdges[i] / kHalfCell, to = kEdges[i + 1] / kHalfCell;
      AddQuad(mesh, out, {beside(low, from), beside(high, from), beside(high, to), beside(low, to)});
    }
  };
  // The outer faces reach down to the deepest pit, so that nobody can look under the room.
  if (!IsInside(before) || _Land.GroundOf(before).color.a == 0)
    return band(around, {rt::kUp * kPitFloorY, rt::kWhite}, {rt::kUp * TopHeightOf(cell), rt::kWhite});
  if (std::min(TopHeightOf(before), TopHeightOf(cell)) > kMaxLowWallHeight) return AddStep(cell, out, walls, around);
  if (TopHeightOf(before) >= TopHeightOf(cell) || ground.color.a == 0) return;
  if (TopHeightOf(cell) > 0) band(walls, {{}, ground.color}, {rt::kUp * TopHeightOf(cell), ground.color});
  if (TopHeightOf(before) < 0)
    band(walls, {rt::kUp * TopHeightOf(before), _Dark, 1}, {{}, _Land.GroundOf(before).color});

  const bool doorway = before.x == 0 || before.z == 0 || before.x == _Land.width - 1 || before.z == _Land.depth() - 1;
  if (doorway || !_Land.GroundOf(before).isWalkable()) return;
  for (int use = int(out.x * 100 + out.z * 200); const Scatter& scatter : ground.scatter)
    if (_Land.RandomAt(cell, use += 1000) < scatter.count) Put(scatter, cell, use + 1, foot, rt::Quat::Look(out));
}

// The side that a wall shows where the next one is lower or has sunk deeper. It has no height while both are level.
void Masonry::AddStep(Cell cell, Vec3 out, rt::Mesh& walls, rt::Mesh& around) const {
  const Cell next = Cell::At(cell.center() + out * kCellSize);
  const Vec3 middle = cell.center(), side = Cross(out, rt::kUp);
  const Vec3 here = SinkingPlaceOf(cell, TopHeightOf(cell)), there = SinkingPlaceOf(next, TopHeightOf(next));
  const float north = (transform().rotation() * out).z;
  if (north > 0.5f) return;  // nobody sees a northern side
  const bool sinkTogether =
      north > -0.5f && here.y == there.y && HidesNobody(cell, here.y) && HidesNobody(next, there.y);
  if (sinkTogether) return;
  for (int i = 0; i < 3; ++i) {
    const bool coping =
        _Land.GroundOf(cell).color.a > 0 && IsCoping(cell, middle + (out + side * float(i - 1)) * kHalfCell);
    const Color color = coping ? _Land.GroundOf(cell).color : rt::kWhite;
    auto corner = [&](float along, const Vec3& place) {
      return Corner{middle + out * kHalfCell + side * along + rt::kUp * place.y, color};
    };
    rt::Mesh& mesh = coping ? walls : around;
    mesh.uv.resize(mesh.vertices.size(), {here.x, here.z});
    AddQuad(
        mesh, out,
        {corner(kEdges[i], there), corner(kEdges[i], here), corner(kEdges[i + 1], here), corner(kEdges[i + 1], there)});
    for (const Vec3& place : {there, here, here, there}) mesh.uv.push_back({place.x, place.z});
  }
}

void Masonry::PlaceScatter(Cell cell) {
  for (int use = 0; const Scatter& scatter : _Land.GroundOf(cell).scatter) {
    auto between = [&](float min, float max) { return rt::Lerp(min, max, _Land.RandomAt(cell, ++use)); };
    for (int left = int(scatter.count + between(0, 1)); left > 0; --left) {
      const Vec3 at = cell.center() + Vec3{between(-0.65f, 0.65f), 0, between(-0.65f, 0.65f)};
      const rt::Quat turn = rt::Quat::Euler(0, between(0, 360), 0);
      if (std::ranges::none_of(_Land.taken, [&](Vec3 place) { return Distance(place, at) < kHalfCell; }))
        Put(scatter, cell, ++use, at, turn);
    }
  }
}

void Masonry::Put(const Scatter& scatter, Cell cell, int use, Vec3 at, rt::Quat turn) {
  if (scatter.of.empty()) return;
  if (const auto& original = scatter.of[std::size_t(_Land.RandomAt(cell, use) * (float(scatter.of.size()) - 0.001f))])
    if (auto* copy =
            rt::World::current().Copy(*original, transform().ToWorld(at), transform().rotation() * turn, &transform()))
      if (auto* shown = copy->Get<rt::MeshRenderer>()) SinkWithWall(*shown, cell, TopHeightOf(cell));
}

void Masonry::Show(std::shared_ptr<rt::Mesh> mesh, const char* name, rt::Material* material, int layer) {
  if (mesh->vertices.empty()) return;
  mesh->Changed();
  rt::SceneObject& part = rt::World::current().Create(name, &transform());
  part.SetLayer(layer);
  auto& shown = part.Add<rt::MeshRenderer>();
  shown._Mesh = mesh.get();
  shown._Materials = {material};
  shown._CastShadow = false;
  m_ownedAssets.push_back(std::move(mesh));
}

}  // namespace rpg::plans
