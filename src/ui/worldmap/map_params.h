#pragma once

#include "ui/worldmap/map_road.h"

namespace rpg::ui {

// What the world map remembers: the record "world_map" of a slot.
struct MapParams {
  RT_STRUCT(MapParams)
  enum class LevelState { None, Open, Played };  // not yet met; presented as new; started from the map
  RT_NESTED_ENUM(LevelState, None, Open, Played)

  struct MapLevelState {
    RT_STRUCT(MapLevelState)
    LevelState state = LevelState::None;
  };
  struct RoadPoint {
    RT_STRUCT(RoadPoint)
    int pointIndex = 0;
    std::string level1, level2;  // the ends of its road
    std::string levelID;         // of a treasure; none for an encounter
  };
  struct RoadEvents {
    RT_STRUCT(RoadEvents)
    int levelsToNextEvent = 0;  // chance has its say only below 1
    MapRoadPoint::PointType nextEventType{};
  };

  std::string currentLevel;                                  // that was last started from here
  std::string standsAt;                                      // since then the figure has walked to this marker
  std::optional<RoadPoint> onRoadPoint;                      // where the party has left the road
  std::optional<RoadEvents> roadEvents = RoadEvents{0, {}};  // never none: written even when it is all zeros
  rt::OrderedMap<std::string, MapLevelState> levelStates;
  std::vector<RoadPoint> roadLevels;  // treasures that have been found, but not yet entered
  std::vector<std::string> playedRobbery, playedTreasure, playedOnlyOnce;

  MapLevelState& GetLevelState(std::string_view levelID) { return levelStates[levelID]; }
  void OnLevelStarted(const std::string& levelID);

 private:
  void Complete() { roadEvents = roadEvents.value_or(RoadEvents{0, {}}); }
};

}  // namespace rpg::ui
