#pragma once

#include "ui/worldmap/map_road.h"

namespace rpg::ui {

// The world map's saved state: the record "world_map" of a save slot.
struct MapParams {
  RT_STRUCT(MapParams)
  // None: not shown yet; Open: shown as new; Played: started from the map
  enum class LevelState { None, Open, Played };
  RT_NESTED_ENUM(LevelState, None, Open, Played)

  struct MapLevelState {
    RT_STRUCT(MapLevelState)
    LevelState state = LevelState::None;
  };
  struct RoadPoint {
    RT_STRUCT(RoadPoint)
    int pointIndex = 0;
    std::string level1, level2;  // the markers at the ends of its road
    std::string levelID;         // the treasure's location; empty for an encounter
  };
  struct RoadEvents {
    RT_STRUCT(RoadEvents)
    int levelsToNextEvent = 0;  // road events are possible when it is below 1
    MapRoadPoint::PointType nextEventType{};
  };

  std::string currentLevel;              // the level that was last started from the map
  std::string standsAt;                  // the marker to which the figure has walked since; empty if it hasn't
  std::optional<RoadPoint> onRoadPoint;  // the road event that the party has gone into
  // Always set, so that it is saved even when it is all zeros.
  std::optional<RoadEvents> roadEvents = RoadEvents{0, {}};
  rt::OrderedMap<std::string, MapLevelState> levelStates;
  std::vector<RoadPoint> roadLevels;  // treasures that have been found, but not entered
  std::vector<std::string> playedRobbery, playedTreasure, playedOnlyOnce;

  MapLevelState& GetLevelState(std::string_view levelID) { return levelStates[levelID]; }
  void OnLevelStarted(const std::string& levelID);

 private:
  void Complete() { roadEvents = roadEvents.value_or(RoadEvents{0, {}}); }
};

}  // namespace rpg::ui
