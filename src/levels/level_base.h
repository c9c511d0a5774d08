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

// Every location's scene has one LevelBase. It turns the location of the game model into scene objects, and bakes the
// navigation mesh that they walk on:
//
//   Init -> InstantiateLocationGameItems, CollectNavMeshSources -> a bake -> InitializeLocationGameItemObjects -> ready
class LevelBase : public SceneEditorLoader {
  RT_CLASS(LevelBase, SceneEditorLoader)
 public:
  rt::Curve _Spawns;  // maps the heroes' average level to the share of spawn points that are filled
  bool _OverrideSpawns = false;
  bool _DeathOnFall = false;
  rt::Ref<rt::AudioClip> _OverridenGameMusic;
  bool _OverrideAmbientLight = false;
  rt::Color _AmbientLightColor;

  // --- overridden by the kinds of levels. An override of Init or OnUpdate calls the one here first.
  virtual bool ready() const = 0;  // the level's scene is complete
  virtual rt::Bounds mapRenderBounds() const = 0;
  virtual bool dungeon() const = 0;                        // the level is lit like a dungeon
  virtual bool hasCustomNavmesh() const { return false; }  // a second mesh, for large creatures
  virtual int navMeshTileSizeOverride() const { return 0; }
  virtual void Init();
  void OnUpdate() override;

  bool deathOnFall() const { return _DeathOnFall; }
  rt::AudioClip* overridenGameMusic() const;
  TerrainAreas* terrainAreas() const;
  rt::Transform* runtimeObjectsRoot() const { return m_runtimeObjectsRoot.get(); }
  rt::Bounds levelBounds() const;  // the map's bounds, 100 m up and down

  void Spawn();  // Spawns creatures at a share of the spawn points. Only for the master.

  // --- navigation (level_base_navigation.cpp)
  bool navmeshReady() const { return m_navMesh.ready(); }
  bool onRebakeNavmesh() const { return m_navMesh.onBuild(); }
  void UpdateNavMeshAsync() { m_rebakeNavmesh = true; }             // in the next frame in which no bake runs
  bool AddNavmeshSources(std::span<NavMeshSource* const> sources);  // false if none of the sources has a shape

 protected:
  // Whether the party is leaving, maybe even before this level was loaded: then the game model has no location any
  // more.
  static bool isPartyLeaving();
  void InitShaders(bool dungeon, bool interior, bool storyComplete, bool gloamfen) const;
  // Creates the objects that the scene lacks, without binding them to their location objects.
  void InstantiateLocationGameItems();
  // Binds all scene objects, and destroys those whose location object is gone.
  void InitializeLocationGameItemObjects();
  void CollectNavMeshSources();

 private:
  // The navigation mesh for one type of agent. It is in use from its first bake until the level ends.
  class Navmesh {
   public:
    bool ready() const { return m_mesh.ground() != nullptr; }
    bool onBuild() const { return m_mesh.isBaking(); }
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
  void DoUpdateHeroNavMeshAsync() { BakeNavMeshAsynk(m_heroNavMesh, NavMeshAreas::kHeroAgent); }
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
  double m_bakedAt = -INFINITY;
};

}  // namespace rpg
