#pragma once

#include <span>

#include "levels/level_base.h"

namespace rpg {

// A generated location. To be written: only what the scene flow and the map call is here.
class Level_Dungeon : public LevelBase {
  RT_CLASS(Level_Dungeon, LevelBase)
 public:
  struct Tile {
    rt::Ref<rt::SceneObject> object;
    rt::Bounds bounds;
  };

  bool isObjectsGenerated = false;
  std::vector<rt::Ref<rt::Transform>> dungeonStartPoints;

  bool ready() const override { return isObjectsGenerated; }
  rt::Bounds mapRenderBounds() const override { return {{}, rt::kOne}; }
  bool dungeon() const override { return true; }

  std::span<const Tile> allTiles() const { return {}; }
  bool IsTileVisited(const Tile& /*tile*/) const { return false; }

  // Its seed, among the variables of the level
  static void UpdateGameVariableParams() {}
  static void DeleteGameVariableParams(std::string_view /*locationID*/) {}
};

}  // namespace rpg
