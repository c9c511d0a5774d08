#include "levels/terrain_areas.h"

RT_DESCRIBE(rpg::TerrainAreas) {
  type.editor("areasMap", &TerrainAreas::areasMap)
      .editor("areasMapWidth", &TerrainAreas::areasMapWidth)
      .editor("areasMapHeight", &TerrainAreas::areasMapHeight)
      .editor("terrainBounds", &TerrainAreas::terrainBounds);
}

namespace rpg {

TerrainAreas::TerrainType TerrainAreas::GetTerrainType(rt::Vec3 position) const {
  if (!terrainBounds.Contains(position) || areasMapWidth <= 0 || areasMapHeight <= 0) return TerrainType::Default;
  if (std::ssize(areasMap) < std::int64_t(areasMapWidth) * areasMapHeight / 4) return TerrainType::Default;
  auto cell = [](float along, float size, int cells) {
    return size > 0 ? std::clamp(int(along / size * float(cells)), 0, cells - 1) : 0;
  };
  rt::Vec3 inside = position - terrainBounds.min(), size = terrainBounds.size();
  return TerrainType(GetArea(cell(inside.x, size.x, areasMapWidth), cell(inside.z, size.z, areasMapHeight)));
}

int TerrainAreas::GetArea(int x, int y) const {
  int byteIndex = 0, cellInByte = 0;
  int byte = ReadAreaByte(x, y, byteIndex, cellInByte);
  return byte >> 2 * cellInByte & 3;
}

std::uint8_t TerrainAreas::ReadAreaByte(int x, int y, int& byteIndex, int& cellInByte) const {
  int index = x + y * areasMapWidth;
  byteIndex = index >> 2;
  cellInByte = index & 3;
  return std::size_t(byteIndex) < areasMap.size() ? areasMap[byteIndex] : 0;
}

}  // namespace rpg
