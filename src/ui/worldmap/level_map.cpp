#include "ui/worldmap/level_map.h"

#include "runtime/physics/collider.h"
#include "runtime/render/camera.h"
#include "runtime/ui/canvas.h"
#include "runtime/ui/image.h"
#include "runtime/ui/scroll_view.h"
#include "ui/worldmap/hud_map.h"
#include "ui/worldmap/map_level.h"
#include "ui/worldmap/map_road.h"

RT_DESCRIBE(rpg::Level_Map) {
  RT_EDITOR(_Levels, _Roads, _RoadLevels, _Hero, _Ship, _HeroImage);
  RT_EDITOR(_MapScrollRect, _Camera, _MapHUD);
  RT_EDITOR(_MapCollider, _Darkness, _DarknessOut, _MapPlanes);
  RT_EDITOR(_CameraBounds, _MapCoeff, _WorldCanvas);
}

namespace rpg {

void Level_Map::Init() {
  m_levels.clear();
  for (const auto& root : _Levels)
    for (MapLevel* level : root->GetAllInChildren<MapLevel>(false)) m_levels.push_back(level);
}

std::vector<MapRoad*> Level_Map::GetRoads() const {
  std::vector<MapRoad*> roads = _Roads->GetAllInChildren<MapRoad>(false);
  std::erase_if(roads, [](MapRoad* road) { return !road->_Level1 || !road->_Level2; });
  return roads;
}

std::vector<MapLevel*> Level_Map::GetRoadLevels() const {
  std::vector<MapLevel*> markers;
  for (MapRoad* road : GetRoads())
    for (MapRoadPoint* point : road->object().GetAllInChildren<MapRoadPoint>(false)) {
      if (!point->_MapLevel) continue;
      point->_MapLevel->road = road;
      markers.push_back(point->_MapLevel.get());
    }
  return markers;
}

}  // namespace rpg
