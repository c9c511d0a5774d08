#pragma once

#include "runtime/scene/component.h"

namespace rpg {

// Where the ground of a level is swamp. It stands on the level's object.
class TerrainAreas : public rt::Component {
  RT_CLASS(TerrainAreas, rt::Component)
 public:
  enum class TerrainType { Default, Swamp };

  std::vector<std::uint8_t> areasMap;  // two bits a cell, the lowest first; row by row from the south
  int areasMapWidth = 0, areasMapHeight = 0;
  rt::Bounds terrainBounds;

  TerrainType GetTerrainType(rt::Vec3 position) const;  // Default outside the map, and everywhere when it is too short
  std::vector<rt::Bounds> Swamps() const;               // boxes that cover them
  int GetArea(int x, int y) const;
  std::uint8_t ReadAreaByte(int x, int y, int& byteIndex, int& cellInByte) const;  // 0 beyond the map's end
};

}  // namespace rpg
