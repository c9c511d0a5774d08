#include "levels/plans/landscape.h"

#include "levels/plans/undergrowth.h"
#include "runtime/render/camera.h"
#include "runtime/render/material.h"
#include "runtime/render/mesh.h"
#include "runtime/render/renderer.h"
#include "runtime/scene/world.h"

RT_DESCRIBE(rpg::plans::Landscape) {
  RT_EDITOR(_Land, _Margin);
}
RT_DESCRIBE(rpg::plans::Weather) {}

namespace rpg::plans {

using rt::Vec3;

namespace {

constexpr int kStepsPerCell = 3;          // squares of the mesh along a cell
constexpr int kPixelsPerCell = 6;         // pixels of the painted ground along a cell
constexpr int kCellsPerTile = 4;          // cells along a mesh: meshes that are out of sight aren't drawn
constexpr float kScatterRange = 7;        // metres around the plan in which small things are scattered
constexpr float kMinDistanceToTaken = 1;  // metres kept free around each place in `taken`
constexpr float kCrownCover = 2.6f;       // metres north of a tree that its crown covers
constexpr float kStepSize = kCellSize / kStepsPerCell;
constexpr float kPixelSize = kCellSize / kPixelsPerCell;

}  // namespace

// The vertices of the ground's mesh, each computed once.
struct Landscape::Relief {
  struct Corner {
    Vec3 at;
    bool wet;
  };
  int columns, rows;
  std::vector<Corner> corners;

  Relief(const Land& land, Vec3 origin, Cell extent)
      : columns(extent.x * kStepsPerCell + 1), rows(extent.z * kStepsPerCell + 1) {
    corners.reserve(std::size_t(columns) * std::size_t(rows));
    for (int z = 0; z < rows; ++z)
      for (int x = 0; x < columns; ++x) {
        Vec3 at = origin + Vec3{float(x), 0, float(z)} * kStepSize;
        at.y = land.HeightAt(at);
        bool wet = at.y < Land::kWaterLevel && land.MixAt(at).ShareOf([](auto& ground) { return ground.wet; }) > 0;
        corners.push_back({at, wet});
      }
  }
  const Corner& At(int x, int z) const {
    return corners[std::clamp(z, 0, rows - 1) * columns + std::clamp(x, 0, columns - 1)];
  }
  Vec3 Normal(int x, int z) const {
    return Cross(At(x, z + 1).at - At(x, z - 1).at, At(x + 1, z).at - At(x - 1, z).at).Normalized();
  }
  // The ground's uv is its place in the painted texture. The water's uv.x is its depth.
  void FillTile(rt::Mesh& mesh, Cell corner, bool water) const;
};

// The shade that is painted below decoration, which casts no real shadow. 1 is full light.
struct Landscape::Shade {
  Vec3 origin;
  int width, height;
  std::vector<float> light = std::vector<float>(std::size_t(width) * std::size_t(height), 1);

  void Add(const rt::Bounds& bounds) {
    const Vec3 half = bounds.extents;
    const float radius = std::min(half.x, half.z) * 1.2f + 0.15f, dark = std::min(half.y * half.y * 2, 0.4f);
    const Vec3 middle =
        (bounds.center + Vec3{0.4f, 0, 0.2f} * half.y - origin) / kPixelSize;  // shifted away from the sun
    const float reach = radius / kPixelSize;
    for (int z = std::max(0, int(middle.z - reach)); z < std::min(height, int(middle.z + reach) + 1); ++z)
      for (int x = std::max(0, int(middle.x - reach)); x < std::min(width, int(middle.x + reach) + 1); ++x) {
        const float away = std::hypot(float(x) + 0.5f - middle.x, float(z) + 0.5f - middle.z) / reach;
        float& here = light[std::size_t(z) * std::size_t(width) + std::size_t(x)];
        here = std::max(here * (1 - dark * std::clamp(1.6f - away * 1.6f, 0.0f, 1.0f)), 0.6f);
      }
  }
};

void Landscape::OnCreate() {
  if (!_Land.isComplete() || !_Land.material)
    throw std::runtime_error("a land needs cells, their grounds and a material");
  Shade shade{origin(), extent().x * kPixelsPerCell, extent().z * kPixelsPerCell};
  int use = 0;
  for (const Ground& ground : _Land.grounds)
    for (const Scatter& scatter : ground.scatter) {
      use += 1000;
      for (int z = -_Margin; z < _Land.depth() + _Margin; ++z)
        for (int x = -_Margin; x < _Land.width + _Margin; ++x) PlaceScatter({x, z}, ground, scatter, use, shade);
    }

  auto relief = std::make_shared<const Relief>(_Land, origin(), extent());
  rt::Material& painted = Paint(shade);
  for (int z = 0; z < extent().z; z += kCellsPerTile)
    for (int x = 0; x < extent().x; x += kCellsPerTile) {
      AddTile(relief, {x, z}, &painted, false);
      AddTile(relief, {x, z}, _Land.water.get(), true);
    }
}

// Paints two textures, with and without shade: the location's map shows no shade.
rt::Material& Landscape::Paint(const Shade& shade) {
  auto plain = std::make_shared<rt::Texture>(shade.width, shade.height);
  auto shaded = std::make_shared<rt::Texture>(shade.width, shade.height);
  plain->clamp = shaded->clamp = true;
  auto light = shade.light.begin();
  for (int z = 0; z < shade.height; ++z)
    for (int x = 0; x < shade.width; ++x, ++light) {
      const rt::Color color = _Land.ColorAt(origin() + Vec3{float(x) + 0.5f, 0, float(z) + 0.5f} * kPixelSize);
      plain->SetPixel(x, z, color);
      shaded->SetPixel(x, z, {color.r * *light, color.g * *light, color.b * *light, color.a});
    }
  std::shared_ptr<rt::Material> material = _Land.material->Copy();
  material->SetMainTexture(plain.get());
  material->Set("_Shaded", shaded.get());
  m_ownedAssets.insert(m_ownedAssets.end(), {plain, shaded, material});
  return *material;
}

void Landscape::Relief::FillTile(rt::Mesh& mesh, Cell corner, bool water) const {
  int left = corner.x * kStepsPerCell, low = corner.z * kStepsPerCell;
  int across = std::min(kCellsPerTile * kStepsPerCell + 1, columns - left),
      up = std::min(kCellsPerTile * kStepsPerCell + 1, rows - low);
  auto& indices = mesh.submeshes.emplace_back().indices;
  for (int z = 0; z + 1 < up; ++z)
    for (int x = 0; x + 1 < across; ++x) {
      auto at = [&](int east, int north) { return At(left + x + east, low + z + north); };
      if (water && !at(0, 0).wet && !at(1, 0).wet && !at(0, 1).wet && !at(1, 1).wet) continue;
      std::uint32_t a = z * across + x, b = a + across, c = b + 1, d = a + 1;
      // Splits each square along the slope: otherwise banks would look jagged.
      bool rising = std::abs(at(0, 0).at.y - at(1, 1).at.y) <= std::abs(at(1, 0).at.y - at(0, 1).at.y);
      indices.insert(indices.end(), {a, b, rising ? c : d, rising ? a : b, c, d});
    }
  if (indices.empty()) return;

  for (int z = low; z < low + up; ++z)
    for (int x = left; x < left + across; ++x) {
      Vec3 at = At(x, z).at;
      mesh.vertices.push_back({at.x, water ? Land::kWaterLevel : at.y, at.z});
      mesh.normals.push_back(water ? rt::kUp : Normal(x, z));
      mesh.uv.push_back(water ? rt::Vec2{Land::kWaterLevel - at.y, 0}
                              : rt::Vec2{float(x) / float(columns - 1), float(z) / float(rows - 1)});
    }
}

void Landscape::AddTile(const std::shared_ptr<const Relief>& relief, Cell corner, rt::Material* material, bool water) {
  auto mesh = std::make_shared<rt::Mesh>();
  mesh->GenerateVertices([=](rt::Mesh& made) { relief->FillTile(made, corner, water); });
  if (mesh->triangleCount() == 0) return;
  m_ownedAssets.push_back(mesh);

  rt::SceneObject& tile = rt::World::current().Create(water ? "Water" : "Ground", &transform());
  tile.SetLayer(object().layer());
  auto& shown = tile.Add<rt::MeshRenderer>();
  shown._Mesh = mesh.get();
  shown._Materials = {material};
  shown._CastShadow = mesh->bounds().size().y > 1;
}

void Landscape::PlaceScatter(Cell cell, const Ground& ground, const Scatter& scatter, int use, Shade& shade) {
  if (scatter.of.empty() || (!scatter.far && _Land.DistanceToPlan(cell.center()) > kScatterRange)) return;
  float thicket = std::clamp((_Land.Noise(cell.center(), 5, use) - 0.45f) * 12, 0.0f, 2.6f);
  int count = int(scatter.count * rt::Lerp(1, thicket, scatter.clumps) + _Land.RandomAt(cell, use + 1));
  for (int i = 0; i < count; ++i) {
    int next = use + 2 + i * 10;
    auto between = [&](float min, float max) { return rt::Lerp(min, max, _Land.RandomAt(cell, next++)); };
    Vec3 at = cell.center() + Vec3{between(-0.5f, 0.5f), 0, between(-0.5f, 0.5f)} * kCellSize;
    float share = std::min(_Land.MixAt(at).WeightOf(ground), 1.0f);
    if (share < scatter.inside.x || share > scatter.inside.y) continue;
    if (float clear = _Land.DistanceToWalkable(at); clear < scatter.clear.x || clear > scatter.clear.y) continue;
    if (scatter.tall && _Land.DistanceToWalkable(at + rt::kForward * kCrownCover) < kCellSize / 2) continue;
    if (std::ranges::any_of(_Land.taken, [&](Vec3 place) { return Distance(place, at) < kMinDistanceToTaken; }))
      continue;
    at.y = _Land.HeightAt(at);
    bool drowned = at.y < Land::kWaterLevel;
    if (scatter.floats ? !drowned : drowned && !ground.wet) continue;
    // A little deeper: the mesh is coarser than HeightAt, and may lie lower.
    at.y = scatter.floats ? Land::kWaterLevel : at.y - std::max(at.y, 0.0f) * 0.08f;

    const auto& original = scatter.of[std::size_t(between(0, float(scatter.of.size()) - 0.001f))];
    Vec3 turn{between(-scatter.lean, scatter.lean), between(0, 360), between(-scatter.lean, scatter.lean)};
    float size = between(scatter.size.x, scatter.size.y), light = between(0.86f, 1.06f), warm = between(0.92f, 1.08f);
    const rt::Color color{light * warm, light, light / warm, 1};
    if (!original) continue;
    const Vec3 scale = original->transform().localScale() * size;
    const auto place = rt::Matrix4::Compose(at, rt::Quat::Euler(turn), scale);
    if (auto* shown = original->Get<rt::MeshRenderer>();
        shown && shown->_Mesh && !shown->_CastShadow && !scatter.floats)
      shade.Add(rt::InWorld(shown->_Mesh->bounds(), place));
    if (Undergrowth::CanInclude(*original)) {
      UndergrowthOf(cell).Add(*original, transform().matrix() * place, color);
      continue;
    }
    rt::Quat rotation = transform().rotation() * rt::Quat::Euler(turn);
    auto* copy = rt::World::current().Copy(*original, transform().ToWorld(at), rotation, &transform());
    if (!copy) continue;
    copy->transform().SetLocalScale(scale);
    if (auto* shown = copy->Get<rt::MeshRenderer>()) shown->_Color = color;
  }
}

Undergrowth& Landscape::UndergrowthOf(Cell cell) {
  auto& tile = m_undergrowth[{(cell.x + _Margin) / kCellsPerTile, (cell.z + _Margin) / kCellsPerTile}];
  if (!tile) tile = &rt::World::current().Create("Undergrowth", &transform()).Add<Undergrowth>();
  return *tile;
}

void Weather::OnLateUpdate() {
  if (!m_camera || !m_camera->enabled()) {
    m_camera = nullptr;
    for (rt::Camera* camera : rt::World::current().All<rt::Camera>())
      if (camera->enabled() && !camera->_Target && camera->_Clear == rt::Camera::Clear::Color) m_camera = camera;
    if (!m_camera) return;
  }
  Vec3 eye = m_camera->transform().position(), sight = m_camera->transform().forward();
  if (sight.y < -0.1f) transform().SetPosition(eye - sight * (eye.y / sight.y));
}

}  // namespace rpg::plans
