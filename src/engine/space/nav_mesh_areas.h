#pragma once

#include <initializer_list>

#include "runtime/core/type.h"

// The numbers of the areas of "navigation.json", and who may walk on which. An area that is missing is -1.
namespace rpg::NavMeshAreas {

enum class Area {
  Walkable = 0,
  NotWalkable = 1,
  LightArea = 3,
  LightAreaExtension = 4,
  Wall = 5,
  Swamp = 6,
  Hazard = 7
};
RT_ENUM(Area, Walkable, NotWalkable, LightArea, LightAreaExtension, Wall, Swamp, Hazard)
using Mask = std::uint32_t;  // bit n stands for area n

// The heroes' agent type in "navigation.json". Creatures fit through narrower gaps than heroes.
constexpr int kHeroAgent = 2;

void Init();

int ToAreaIndex(Area area);  // 0 to 31; a value without a name is not walkable
int walkable();
int notWalkable();
int lightArea();
int lightAreaExtension();
int wall();
int swamp();   // only heroes sink
int hazard();  // spikes, thorns, fire: paths that are planned for a player lead around them

// The masks for heroes, enemies and pets include swamps and hazards
Mask heroWalkableMask();          // in light and dark
Mask enemyWalkableMask();         // in the dark only
Mask enemyFleeMask();             // in light and dark
Mask enemyWalkableMaskNoLight();  // in light and dark
Mask enemyTargetMask();           // in the dark and at the rim of a light
Mask petWalkableMask();           // in light and dark
Mask lightAreasMask();
Mask allLightAreasMask();  // with their rims

constexpr Mask ToMask(int area) {
  return 1u << (area & 31);
}
Mask ToMask(std::initializer_list<int> areas);
Mask ToMask(Area area);
Mask ToMask(std::initializer_list<Area> areas);

}  // namespace rpg::NavMeshAreas
