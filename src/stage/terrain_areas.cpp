#include "stage/terrain_areas.h"

RT_DESCRIBE(rpg::TerrainAreas) {
  RT_EDITOR(areasMap, areasMapWidth, areasMapHeight, terrainBounds);
}

namespace rpg {

rt::Ref<TerrainAreas>& TerrainAreas::current() {
  static rt::PerPeer<rt::Ref<TerrainAreas>> areas;
  return *areas;
}

bool TerrainAreas::IsSwamp(rt::Vec3 position) {
  return current() && current()->GetTerrainType(position) == TerrainType::Swamp;
}

TerrainAreas::TerrainType TerrainAreas::GetTerrainType(rt::Vec3 position) const {
  if (!terrainBounds.Contains(position) || areasMapWidth <= 0 || areasMapHeight <= 0) return TerrainType::Default;
  if (std::ssize(areasMap) < std::int64_t(areasMapWidth) * areasMapHeight / 4) return TerrainType::Default;
  auto cell = [](float along, float size, int cells) {
    return size > 0 ? std::clamp(int(along / size * float(cells)), 0, cells - 1) : 0;
  };
  rt::Vec3 inside = position - terrainBounds.min(), size = terrainBounds.size();
  return TerrainType(GetArea(cell(inside.x, size.x, areasMapWidth), cell(inside.z, size.z, areasMapHeight)));
}

std::vector<rt::Bounds> TerrainAreas::Swamps() const {
  struct Patch {
    int west, east, south, north;
  };
  auto isSwamp = [&](int x, int y) { return x < areasMapWidth && TerrainType(GetArea(x, y)) == TerrainType::Swamp; };
  std::vector<Patch> patches;
  for (int y = 0; y < areasMapHeight; ++y)
    for (int x = 0; x < areasMapWidth; ++x) {
      const int west = x;
      while (isSwamp(x, y)) ++x;
      if (x == west) continue;
      auto grows = [&](const Patch& patch) { return patch.north == y && patch.west == west && patch.east == x; };
      if (auto below = std::ranges::find_if(patches, grows); below != patches.end()) ++below->north;
      else patches.push_back({west, x, y, y + 1});
    }

  const rt::Vec3 origin = terrainBounds.min(), size = terrainBounds.size();
  const float width = size.x / float(areasMapWidth), depth = size.z / float(areasMapHeight);
  std::vector<rt::Bounds> boxes;
  for (auto [west, east, south, north] : patches)
    boxes.push_back(rt::Bounds::MinMax(origin + rt::Vec3{float(west) * width, 0, float(south) * depth},
                                       origin + rt::Vec3{float(east) * width, size.y, float(north) * depth}));
  return boxes;
}

int TerrainAreas::GetArea(int x, int y) const {
  int byteIndex = 0, cellIndexInByte = 0;
  int byte = ReadAreaByte(x, y, byteIndex, cellIndexInByte);
  return byte >> 2 * cellIndexInByte & 3;
}

std::uint8_t TerrainAreas::ReadAreaByte(int x, int y, int& byteIndex, int& cellIndexInByte) const {
  int index = x + y * areasMapWidth;
  byteIndex = index >> 2;
  cellIndexInByte = index & 3;
  return std::size_t(byteIndex) < areasMap.size() ? areasMap[byteIndex] : 0;
}

}  // namespace rpg
