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
  type.editor("_Levels", &Level_Map::_Levels)
      .editor("_Roads", &Level_Map::_Roads)
      .editor("_RoadLevels", &Level_Map::_RoadLevels)
      .editor("_Hero", &Level_Map::_Hero)
      .editor("_Ship", &Level_Map::_Ship)
      .editor("_HeroImage", &Level_Map::_HeroImage)
      .editor("_MapScrollRect", &Level_Map::_MapScrollRect)
      .editor("_Camera", &Level_Map::_Camera)
      .editor("_MapHUD", &Level_Map::_MapHUD)
      .editor("_MapCollider", &Level_Map::_MapCollider)
      .editor("_Darkness", &Level_Map::_Darkness)
      .editor("_DarknessOut", &Level_Map::_DarknessOut)
      .editor("_MapPlanes", &Level_Map::_MapPlanes)
      .editor("_CameraBounds", &Level_Map::_CameraBounds)
      .editor("_MapCoeff", &Level_Map::_MapCoeff)
      .editor("_WorldCanvas", &Level_Map::_WorldCanvas);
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
