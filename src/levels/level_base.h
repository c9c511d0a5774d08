#pragma once

#include "levels/nav_mesh_source.h"
#include "runtime/core/curve.h"

namespace rt {
class AudioClip;
}

namespace rpg {

class TerrainAreas;

// The root component of a scene that the scene flow waits for: a level, or the world map.
class SceneEditorLoader : public rt::Component {
  RT_CLASS(SceneEditorLoader, rt::Component)
};

// Every location's scene has one. It turns the location of the game model into scene objects, and keeps the ground that
// they walk on:
//
//   Init -> InstantiateLocationGameItems, CollectNavMeshSources -> a bake -> InitializeLocationGameItemObjects -> ready
class LevelBase : public SceneEditorLoader {
  RT_CLASS(LevelBase, SceneEditorLoader)
 public:
  rt::Curve _Spawns;  // the heroes' level -> the share of spawn points that are filled
  bool _OverrideSpawns = false;
  bool _DeathOnFall = false;
  rt::Ref<rt::AudioClip> _OverridenGameMusic;
  bool _OverrideAmbientLight = false;
  rt::Color _AmbientLightColor;

  // --- what a kind of level decides. An override of Init or OnUpdate calls the one here first.
  virtual bool ready() const = 0;  // it has built its scene
  virtual rt::Bounds mapRenderBounds() const = 0;
  virtual bool dungeon() const = 0;                        // it is lit as one
  virtual bool hasCustomNavmesh() const { return false; }  // a second one, for large creatures
  virtual int navMeshTileSizeOverride() const { return 0; }
  virtual void Init();
  void OnUpdate() override;

  bool deathOnFall() const { return _DeathOnFall; }
  rt::AudioClip* overridenGameMusic() const;
  TerrainAreas* terrainAreas() const;
  rt::Transform* runtimeObjectsRoot() const { return m_runtimeObjectsRoot.get(); }
  rt::Bounds levelBounds() const;  // the map's, of any height

  void Spawn();  // fills a share of the spawn points; the master only

  // --- navigation (level_base_navigation.cpp)
  static constexpr int kHeroAgent = 2;  // of navigation.json: creatures squeeze through where no hero fits
  bool navmeshReady() const { return m_navMesh.ready(); }
  bool onRebakeNavmesh() const { return m_navMesh.onBuild(); }
  void UpdateNavMeshAsync() { m_rebakeNavmesh = true; }             // with the next frame in which no bake runs
  bool AddNavmeshSources(std::span<NavMeshSource* const> sources);  // false: none of them has a shape

 protected:
  static bool beingLeft();  // the party goes on, maybe while this was still loading: the model has no location any more
  void InitShaders(bool dungeon, bool interior, bool storyComplete, bool gloamfen) const;
  void InstantiateLocationGameItems();       // those that the scene lacks, still unbound
  void InitializeLocationGameItemObjects();  // binds all, and ends those whose location object is gone
  void CollectNavMeshSources();

 private:
  // The ground of one kind of walker. It is live from its first bake until the level ends.
  class Navmesh {
   public:
    bool ready() const { return m_mesh.ground() != nullptr; }
    bool onBuild() const { return m_mesh.baking(); }
    void BakeNavMeshAsynk(int agentType, const std::vector<rt::NavSource>& sources, const rt::NavSettings& settings,
                          const rt::Bounds& bounds);

   private:
    rt::NavMesh m_mesh;
  };
  struct NMSource {
    rt::Ref<NavMeshSource> navMeshSource;
    NavMeshSource::Data data;
  };

  void UpdateNavigation();
  void DoUpdateNavMeshAsync() { BakeNavMeshAsynk(m_navMesh, 0); }
  void DoUpdateCustomNavMeshAsync() { BakeNavMeshAsynk(m_customNavMesh, 1); }
  void DoUpdateHeroNavMeshAsync() { BakeNavMeshAsynk(m_heroNavMesh, kHeroAgent); }
  void BakeNavMeshAsynk(Navmesh& navmesh, int agentType);
  rt::NavSettings GetBuildSettings(int agentType) const;
  std::vector<rt::NavSource> PrepareForNavMeshBaking();
  void GetNavMeshBuildSources(std::vector<rt::NavSource>& sources) const;
  void UpdateNavMeshSorceTransforms();

  rt::Ref<TerrainAreas> m_terrainAreas;
  rt::Ref<rt::Transform> m_runtimeObjectsRoot;
  Navmesh m_navMesh, m_customNavMesh, m_heroNavMesh;
  std::vector<NMSource> m_navMeshSources;
  bool m_updateNavmeshSourceTransforms = false, m_rebakeNavmesh = false;
};

}  // namespace rpg
