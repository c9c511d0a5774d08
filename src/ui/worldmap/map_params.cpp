#include "ui/worldmap/map_params.h"

#include <algorithm>
#include <limits>

RT_DESCRIBE(rpg::ui::MapParams) {
  type.stored("currentLevel", &MapParams::currentLevel)
      .stored("standsAt", &MapParams::standsAt)
      .stored("onRoadPoint", &MapParams::onRoadPoint)
      .stored("roadEvents", &MapParams::roadEvents)
      .stored("levelStates", &MapParams::levelStates)
      .stored("roadLevels", &MapParams::roadLevels)
      .stored("playedRobbery", &MapParams::playedRobbery)
      .stored("playedTreasure", &MapParams::playedTreasure)
      .stored("playedOnlyOnce", &MapParams::playedOnlyOnce)
      .afterRead(&MapParams::Complete);
}

RT_DESCRIBE_NESTED(rpg::ui::MapParams, MapLevelState) {
  type.stored("state", &MapLevelState::state);
}

RT_DESCRIBE_NESTED(rpg::ui::MapParams, RoadPoint) {
  type.stored("pointIndex", &RoadPoint::pointIndex)
      .stored("level1", &RoadPoint::level1)
      .stored("level2", &RoadPoint::level2)
      .stored("levelID", &RoadPoint::levelID);
}

RT_DESCRIBE_NESTED(rpg::ui::MapParams, RoadEvents) {
  type.stored("levelsToNextEvent", &RoadEvents::levelsToNextEvent).stored("nextEventType", &RoadEvents::nextEventType);
}

namespace rpg::ui {

void MapParams::OnLevelStarted(const std::string& levelID) {
  currentLevel = levelID;
  standsAt.clear();
  if (auto treasure = std::ranges::find(roadLevels, levelID, &RoadPoint::levelID); treasure != roadLevels.end()) {
    onRoadPoint = *treasure;
    roadLevels.erase(treasure);
    return;
  }
  GetLevelState(levelID).state = LevelState::Played;
  if (roadEvents->levelsToNextEvent > std::numeric_limits<int>::min()) --roadEvents->levelsToNextEvent;
}

}  // namespace rpg::ui
