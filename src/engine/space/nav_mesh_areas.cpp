#include "engine/space/nav_mesh_areas.h"

#include "runtime/core/peer.h"
#include "runtime/nav/navigation.h"

namespace rpg::NavMeshAreas {

using enum Area;

static rt::PerPeer<std::array<int, 32>> s_areaIndices;

void Init() {
  auto& indices = *s_areaIndices;
  indices.fill(rt::Navigation::AreaNumber("Not Walkable"));
  for (Area area : {Walkable, LightArea, LightAreaExtension, Wall, Swamp, Hazard})
    indices[std::size_t(area)] = rt::Navigation::AreaNumber(rt::EnumName(area));
}

int ToAreaIndex(Area area) {
  return s_areaIndices->at(std::size_t(area));
}

// clang-format off
int walkable() { return ToAreaIndex(Walkable); }
int notWalkable() { return ToAreaIndex(NotWalkable); }
int lightArea() { return ToAreaIndex(LightArea); }
int lightAreaExtension() { return ToAreaIndex(LightAreaExtension); }
int wall() { return ToAreaIndex(Wall); }
int swamp() { return ToAreaIndex(Swamp); }
int hazard() { return ToAreaIndex(Hazard); }

Mask heroWalkableMask() { return enemyWalkableMask() | allLightAreasMask(); }
Mask enemyWalkableMask() { return ToMask({Walkable, Wall, Swamp, Hazard}); }
Mask enemyFleeMask() { return heroWalkableMask(); }
Mask enemyWalkableMaskNoLight() { return heroWalkableMask(); }
Mask enemyTargetMask() { return enemyWalkableMask() | ToMask(LightAreaExtension); }
Mask petWalkableMask() { return heroWalkableMask(); }
Mask lightAreasMask() { return ToMask(LightArea); }
Mask allLightAreasMask() { return ToMask({LightArea, LightAreaExtension}); }
// clang-format on

static Mask MaskOfAll(const auto& areas) {
  Mask mask = 0;
  for (auto area : areas) mask |= ToMask(area);
  return mask;
}

Mask ToMask(std::initializer_list<int> areas) {
  return MaskOfAll(areas);
}

Mask ToMask(Area area) {
  return ToMask(ToAreaIndex(area));
}

Mask ToMask(std::initializer_list<Area> areas) {
  return MaskOfAll(areas);
}

}  // namespace rpg::NavMeshAreas
