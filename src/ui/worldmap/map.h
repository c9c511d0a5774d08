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

// UI/Map: the screen between locations. A press on a marker sends the figure there; another press on it, also on the
// way, starts the location.
//
//   standing -> walking or sailing -> standing -> LoadLevel
//               walking -> a treasure opens: standing; or an encounter is presented -> LoadLevel
//
// Online, the master does all this, and the others watch.
class Map : public rt::Component {
  RT_CLASS(Map, rt::Component)
 public:
  static constexpr float SHOW_NEW_LEVEL_TIME = 1.6f;                                            // seconds
  static constexpr float SCROLL_TO_NEW_LEVEL_DURATION = 0.8f, SCROLL_TO_LEVEL_DURATION = 0.8f;  // seconds
  // Not used by the game: a road point has _Force.
  static constexpr bool forceRoadEvents = false, forceRoadTreasureEvents = false, forceRoadEncounterEvents = false;

  rt::Ref<vald::ui::LocalTouchProvider> _TouchEvents;
  float _YScrollShift = 0;
  float _CameraFollowDamping = 0;
  rt::Ref<rt::SceneObject> _EncounterUI;  // its animation calls LoadRoadEventLocation at the end

  void Init(Level_Map& level);
  void ManualUpdate(float dt);
  void LoadRoadEventLocation();
  void GenerateNextRoadEvent() { m_mapParams.roadEvents->levelsToNextEvent = 1; }
  void SetCameraPos(rt::Vec3 position);

  const Crossroad* currentCrossroad() const { return m_currentCrossroad; }  // where the figure stands, or last stood
  bool isTravelling() const { return m_currentPath || m_shipPath; }
  rt::SceneObject& figure() const { return *m_hero; }
  const MapParams& mapParams() const { return m_mapParams; }

  static void Error(std::string_view func, std::string_view error);

 private:
  struct Path {
    Road* onRoad;
    std::deque<Road*> path;  // the roads after onRoad
  };
  struct CameraMoveData {
    rt::Vec3 cameraStartPos;
    rt::Vec2 startPos;
  };

  // --- start-up and updates (map.cpp)
  void OpenGloamfen();
  void InitFigure();
  void InitMarker(MapLevel& marker);
  std::vector<MapLevel*> AddMarkers();       // returns the markers that the player hasn't seen yet
  MapLevel* FindNextGloamfenMarker() const;  // null before the first ending and after the second
  static bool IsFinished(std::string_view levelID);
  void AddRoads();
  void PlaceFigure();
  Crossroad* CrossroadBehindExit(Crossroad& crossroad);
  void ScrollToNewMarkers(const std::vector<MapLevel*>& newMarkers);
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
  void StoreMapParams() const;
  void LoadLevel(std::string levelID);

  // --- map_road_events.cpp
  void Road_onUnexpectedPoint(MapRoad& road, int pointIndex);
  std::optional<MapRoadPoint::PointType> PickEventKind(const MapRoadPoint& point) const;
  std::string PickEventScene(const MapRoadPoint& point, bool encounter);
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
  bool m_owner = false;  // this peer controls the map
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
  Crossroad* m_goal = nullptr;    // where the figure is walking or sailing to
  bool m_enterOnArrival = false;  // starts the goal's location on arrival: its marker was pressed twice

  bool m_roadPointsAllowed = false;  // whether road events can happen on this visit; random
  std::string m_roadEventScene;
  bool m_blockInteraction = false;
  bool m_heroNetViewAdded = false;
};

}  // namespace rpg::ui
