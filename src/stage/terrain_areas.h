#pragma once

#include "runtime/scene/component.h"

namespace rpg {

// Knows where the ground of a level is swamp. The component belongs on the level's object.
class TerrainAreas : public rt::Component {
  RT_CLASS(TerrainAreas, rt::Component)
 public:
  enum class TerrainType { Default, Swamp };

  std::vector<std::uint8_t> areasMap;  // two bits a cell, the lowest first; row by row from the south
  int areasMapWidth = 0, areasMapHeight = 0;
  rt::Bounds terrainBounds;

  static rt::Ref<TerrainAreas>& current();  // of the running level; may be null
  static bool IsSwamp(rt::Vec3 position);   // in the running level

  // Default outside the map, and everywhere if areasMap is too short
  TerrainType GetTerrainType(rt::Vec3 position) const;
  std::vector<rt::Bounds> Swamps() const;  // boxes that cover all swamps
  int GetArea(int x, int y) const;
  // returns 0 beyond the end of areasMap
  std::uint8_t ReadAreaByte(int x, int y, int& byteIndex, int& cellIndexInByte) const;
};

}  // namespace rpg
