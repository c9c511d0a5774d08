#pragma once

#include <span>

#include "levels/level_base.h"
#include "runtime/dungeon/dungeon.h"
#include "stage/behavior_tree_params.h"

namespace rpg {

class DungeonGameItemUID;
class DungeonTile;

// A procedurally generated location; its seed is a level variable. The first visit turns the contents of the rooms
// (dungeon_slots.h) into location objects; later visits load the saved ones instead.
//
// Each state lasts for a frame, or until a bake is finished:
//
//   Initial -> Generate -> WaitForGeneration -> BuildNavmesh -> WaitForNavMesh -> Game
class Level_Dungeon : public LevelBase {
  RT_CLASS(Level_Dungeon, LevelBase)
 public:
  static constexpr std::string_view PARAMS_VARIABLE_NAME = "dungeonParams";
  enum class State { Initial, Generate, WaitForGeneration, BuildNavmesh, WaitForNavMesh, Game, Failed };

  class DungeonParams : public rt::Record {
    RT_CLASS(DungeonParams, rt::Record)
   public:
    int seed = 0;
    std::vector<std::string> visitedTiles;  // without duplicates
  };

  struct Tile {
    rt::Ref<DungeonTile> tile;
    rt::Bounds bounds;

    std::string id() const;
    rt::SceneObject* object() const;
  };

  rt::Ref<rt::DungeonFlow> _DungeonFlow;

  bool isObjectsGenerated = false;  // true once the level can be saved
  std::vector<rt::Ref<rt::Transform>> dungeonStartPoints;

  bool ready() const override { return m_state == State::Game; }
  bool hasFailed() const { return m_state == State::Failed; }  // the level will never be ready
  rt::Bounds mapRenderBounds() const override { return m_dungeon.bounds; }
  bool dungeon() const override { return true; }
  void Init() override;
  void OnUpdate() override;

  std::span<const Tile> allTiles() const { return m_tiles; }
  bool IsTileVisited(const Tile& tile) const;

  // --- the seed, which only the master sets. A location without a saved state always gets a new one.
  static void UpdateGameVariableParams();
  static void DeleteGameVariableParams(std::string_view locationID);

  // --- ids
  static std::string GenerateTileID();  // "1", "2", ... from the start of a generation
  static DungeonGameItemUID* GetDGIUID(const rt::Transform& inSlot);
  // Gets the loid that an object has by its slot, and applies the slot's override. False if it has no slot.
  static bool GetLoid(const gameobject::GameItemObject* gio, std::string& loid);

 private:
  // --- loading (level_dungeon.cpp)
  void Generate();
  bool GenerateDungeon();
  void CollectBTParams();
  void SetEnemyBTParams();
  void DestroyNonActiveGlobalPropObjects() const;
  void DestroyLocationObjects();  // for a saved dungeon: removes the generated objects, which the saved ones replace
  void CreateLocationObjects();
  void CreateLocationObject(gameobject::GameItemObject& gio);
  void SetParents() const;

  // --- where the heroes are (level_dungeon_visits.cpp)
  void UpdateGame();
  void UpdateCurrentTile(rt::Vec3 position);
  void MarkVisited(const Tile& tile) const;
  void SetDungeonWallsShaderParams() const;

  State m_state = State::Initial;
  std::shared_ptr<DungeonParams> m_params;  // the level variable itself, not a copy
  rt::Dungeon m_dungeon;
  std::vector<Tile> m_tiles;

  // By loid; only used while the level loads
  rt::OrderedMap<std::string, rt::Ref<rt::Transform>> m_parents;
  rt::OrderedMap<std::string, BehaviorTreeParams::Params> m_btParams;

  rt::Ref<gameobject::GameItemObject> m_hero;  // the first living hero on this screen
  const Tile *m_currentTile = nullptr, *m_prevTile = nullptr;
  float m_wallParamsTime = 0;  // seconds that the walls have moved since m_hero entered m_currentTile
};

}  // namespace rpg
