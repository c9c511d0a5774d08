#pragma once

#include "input/touch/touch.h"
#include "ui/worldmap/map_auto_scroll.h"
#include "ui/worldmap/map_darkness.h"
#include "ui/worldmap/map_params.h"
#include "ui/worldmap/road_graph.h"

namespace vald::ui {
class LocalTouchProvider;
}

namespace rpg {
class Level_Map;
struct NetEvent;
}  // namespace rpg

namespace rpg::ui {

// UI/Map: the screen between locations. A press on a marker sends the figure there; one more, also on the way, starts
// the location.
//
//   standing -> walking or sailing -> standing -> LoadLevel
//               walking -> a treasure opens: standing; or an encounter is presented -> LoadLevel
//
// Online, the master does all this, and the others watch.
class Map : public rt::Component {
  RT_CLASS(Map, rt::Component)
 public:
  static constexpr float SHOW_NEW_LEVEL_TIME = 1.6f;
  static constexpr float SCROLL_TO_NEW_LEVEL_DURATION = 0.8f, SCROLL_TO_LEVEL_DURATION = 0.8f;
  // No rule reads these: a road point has _Force.
  static constexpr bool forceRoadEvents = false, forceRoadTreasureEvents = false, forceRoadEncounterEvents = false;

  rt::Ref<vald::ui::LocalTouchProvider> _TouchEvents;
  float _YScrollShift = 0;
  float _CameraFollowDamping = 0;
  rt::Ref<rt::SceneObject> _EncounterUI;  // calls LoadRoadEventLocation when it has played

  void Init(Level_Map& level);
  void ManualUpdate(float dt);
  void LoadRoadEventLocation();
  void GenerateNextRoadEvent() { m_mapParams.roadEvents->levelsToNextEvent = 1; }
  void SetCameraPos(rt::Vec3 position);

  const Crossroad* currentCrossroad() const { return m_currentCrossroad; }  // the last that the figure has stood at
  bool travelling() const { return m_currentPath || m_shipPath; }
  rt::SceneObject& figure() const { return *m_hero; }
  const MapParams& mapParams() const { return m_mapParams; }

  static void Error(std::string_view func, std::string_view error);

 private:
  struct Path {
    Road* onRoad;
    std::deque<Road*> path;  // those after it
  };
  struct CameraMoveData {
    rt::Vec3 cameraStartPos;
    rt::Vec2 startPos;
  };

  // --- start and frame (map.cpp)
  void OpenGloamfen();
  void InitFigure();
  void Bind(MapLevel& marker);
  std::vector<MapLevel*> AddMarkers();  // gives those that are new
  MapLevel* NextInGloamfen() const;     // none before the first ending, and after the second
  void AddRoads();
  void PlaceFigure();
  Crossroad* BehindExit(Crossroad& crossroad);
  void Present(const std::vector<MapLevel*>& newMarkers);
  void ScrollToHero(bool immediately, float scrollTime);
  void ScrollByStick(float dt);
  void FollowSelection();
  void OnTouch(vald::ui::Touch::Phase phase, rt::Vec2 position);
  void MoveCamera(rt::Vec2 position);

  // --- map_travel.cpp
  void OnLevelPressed(const std::string& levelID);
  void MoveToCrossroad(Crossroad& target);
  void SetOut(Crossroad& from);
  void MoveAlongPath();
  void MoveAlongShipPath(float dt);
  void StopAt(Crossroad* crossroad);
  void SetHeroRot(rt::Vec3 dir);
  void SetFocusedLevel(Crossroad* crossroad);
  void Remember() const;
  void LoadLevel(std::string levelID);

  // --- map_road_events.cpp
  void Road_onUnexpectedPoint(MapRoad& road, int pointIndex);
  std::optional<MapRoadPoint::PointType> DrawKind(const MapRoadPoint& point) const;
  std::string DrawScene(const MapRoadPoint& point, bool encounter);
  void LaunchEncounterEvent(std::string levelID);
  void OpenTreasure(MapLevel& marker, const std::string& levelID);
  void RestoreTreasures();
  Crossroad* ReturnToRoad();
  MapLevel& CreateEncounterDummyMapLevel();

  // --- map_coop.cpp
  void InitCoop();
  void UpdateJoiner();
  void OnMultiplayerEvent(const NetEvent& e);

  rt::Ref<Level_Map> m_level;
  bool m_owner = false;  // this peer drives the map
  MapParams m_mapParams;
  MapAutoScroll m_autoscroll;
  MapDarkness m_darkness;
  CameraMoveData m_cameraMoveData;

  RoadGraph m_graph;
  Crossroad *m_currentCrossroad = nullptr, *m_focusedLevel = nullptr;
  rt::Ref<rt::SceneObject> m_hero;  // the hero's figure, or the ship
  bool m_hasShip = false;
  std::optional<Path> m_currentPath;
  std::optional<ShipPath> m_shipPath;
  Crossroad* m_goal = nullptr;  // of the walk or sailing
  bool m_goesIn = false;        // when it is there: it has been chosen twice

  bool m_roadPointsAllowed = false;  // by chance, for this visit
  std::string m_roadEventScene;
  bool m_blockInteraction = false;
  bool m_heroNetViewAdded = false;
};

}  // namespace rpg::ui
