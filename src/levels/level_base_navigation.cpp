// Bakes the navigation meshes while the game runs, from every NavMeshSource of the scene, and again when one is added
// or moves.
#include "data/global_params.h"
#include "engine/scene_helper.h"
#include "levels/level_base.h"
#include "runtime/core/clock.h"
#include "runtime/nav/navigation.h"
#include "stage/terrain_areas.h"

namespace rpg {

constexpr float kSwampMargin = 0.45f;  // metres that paths keep away from a swamp

void LevelBase::CollectNavMeshSources() {
  m_navMeshSources.clear();
  AddNavmeshSources(vald::engine::EngineTools::GetAllObjects<NavMeshSource>());
}

bool LevelBase::AddNavmeshSources(std::span<NavMeshSource* const> sources) {
  const std::size_t before = m_navMeshSources.size();
  NavMeshSource::List shapes;
  for (NavMeshSource* source : sources) {
    shapes.clear();
    source->CreateNavMeshBuildSource(shapes);
    for (NavMeshSource::Data& data : shapes) m_navMeshSources.push_back({source, std::move(data)});
  }
  return m_navMeshSources.size() > before;
}

void LevelBase::UpdateNavigation() {
  // Seconds between two bakes. Otherwise a host who adds something in every frame would keep his guests baking all the
  // time.
  constexpr double kMinBakeInterval = 0.25;
  const double now = rt::Clock::current().unscaledTime;
  if (!m_rebakeNavmesh || onRebakeNavmesh() || m_heroNavMesh.onBuild() || now < m_bakedAt + kMinBakeInterval) return;
  m_bakedAt = now;
  DoUpdateNavMeshAsync();
  DoUpdateHeroNavMeshAsync();
  if (hasCustomNavmesh()) DoUpdateCustomNavMeshAsync();
  m_rebakeNavmesh = false;
}

void LevelBase::BakeNavMeshAsynk(Navmesh& navmesh, int agentType) {
  if (navmesh.onBuild()) return;
  navmesh.BakeNavMeshAsynk(agentType, PrepareForNavMeshBaking(), GetBuildSettings(agentType), levelBounds());
}

void LevelBase::Navmesh::BakeNavMeshAsynk(int agentType, const std::vector<rt::NavSource>& sources,
                                          const rt::NavSettings& settings, const rt::Bounds& bounds) {
  rt::Navigation::SetMesh(agentType, &m_mesh);
  m_mesh.Bake(sources, settings, bounds);
}

rt::NavSettings LevelBase::GetBuildSettings(int agentType) const {
  rt::NavSettings settings = rt::Navigation::Settings(agentType);
  settings.tileSize = navMeshTileSizeOverride() > 0 ? navMeshTileSizeOverride() : GlobalParams::game().navMeshTileSize;
  // The heroes' mesh keeps its finer voxels: coarse ones would close gaps that a hero fits through, as beside a bush.
  if (agentType != NavMeshAreas::kHeroAgent)
    settings.voxelSize = GlobalParams::game().navMeshVoxelSize * settings.radius;
  return settings;
}

std::vector<rt::NavSource> LevelBase::PrepareForNavMeshBaking() {
  std::erase_if(m_navMeshSources, [](const NMSource& source) { return !source.navMeshSource; });
  if (std::exchange(m_updateNavmeshSourceTransforms, false)) UpdateNavMeshSorceTransforms();
  std::vector<rt::NavSource> sources;
  sources.reserve(m_navMeshSources.size());
  GetNavMeshBuildSources(sources);
  if (const TerrainAreas* areas = terrainAreas())
    for (const rt::Bounds& swamp : areas->Swamps())
      sources.push_back({.shape = rt::NavSource::Shape::ModifierBox,
                         .size = swamp.size() + rt::Vec3{2 * kSwampMargin, 0, 2 * kSwampMargin},
                         .transform = rt::Matrix4::Compose(swamp.center, {}, rt::kOne),
                         .area = NavMeshAreas::swamp()});
  return sources;
}

void LevelBase::GetNavMeshBuildSources(std::vector<rt::NavSource>& sources) const {
  for (const NMSource& source : m_navMeshSources)
    if (source.navMeshSource->object().activeInHierarchy()) sources.push_back(source.data.buildSource);
}

void LevelBase::UpdateNavMeshSorceTransforms() {
  for (NMSource& source : m_navMeshSources) source.navMeshSource->UpdateTransform(source.data);
}

}  // namespace rpg
