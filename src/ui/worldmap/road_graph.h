#pragma once

#include <deque>

#include "ui/worldmap/map_level.h"
#include "ui/worldmap/map_road.h"

namespace rpg::ui {

class Road;

// A node of the graph: an open marker, or a stop on a road.
struct Crossroad {
  rt::Ref<MapLevel> level;
  std::vector<Road*> roads;

  const std::string& levelID() const { return level->levelID(); }
};

// An edge between two crossroads. Also keeps the direction of the current walk along it.
class Road {
 public:
  Road(MapRoad& mapRoad, Crossroad& crossroad1, Crossroad& crossroad2);
  virtual ~Road() = default;

  rt::Ref<MapRoad> mapRoad;
  Crossroad *crossroad1, *crossroad2;
  float distance;
  Crossroad* currentDestination = nullptr;

  Crossroad* OtherEnd(const Crossroad* end) const { return end == crossroad1 ? crossroad2 : crossroad1; }
  virtual void Reset(Crossroad& from, int pointIndex = -1);  // starts a walk along the road, from `from`
  virtual rt::Vec3 GetPosition(const Crossroad& end) const;
};

// The part of a road between a stop on it (crossroad1) and one of its ends. It counts with the whole road's length, so
// no shortest path leads through a stop.
class ProxyRoad : public Road {
 public:
  ProxyRoad(Road& road, Crossroad& stop, int pointIndex, Crossroad& end);

  Road& road;
  int pointIndex1;
  int currentDestinationPoint = -1;  // -1: the end of the curve

  void Reset(Crossroad& from, int pointIndex = -1) override;
  rt::Vec3 GetPosition(const Crossroad& end) const override;
};

// Only grows: pointers to its crossroads and roads stay valid as long as it lives.
class RoadGraph {
 public:
  Crossroad& Add(MapLevel& marker);  // replaces one with the same level id
  Road& AddRoad(MapRoad& curve, Crossroad& crossroad1, Crossroad& crossroad2);
  Crossroad& AddRoadPointCrossroad(MapLevel& marker, Road& road, int pointIndex);

  Crossroad* Get(std::string_view levelID) const;
  Crossroad* Find(const std::function<bool(const MapLevel&)>& wanted) const;  // the first match
  Crossroad* CrossroadOf(const MapLevel* marker) const;
  Road* GetRoad(std::string_view level1, std::string_view level2) const;

  // The shortest path. Empty when there is none, or when source and target are the same.
  std::deque<Road*> Dijkstra(Crossroad& source, Crossroad& target) const;

 private:
  Road& Keep(std::unique_ptr<Road> road);

  rt::OrderedMap<std::string, Crossroad*> m_crossroads;
  std::deque<Crossroad> m_nodes;
  std::vector<std::unique_ptr<Road>> m_roads;
};

// A ship's straight course. It is computed in the local space of the goal's marker, which scrolls with the map.
class ShipPath {
 public:
  ShipPath(rt::Vec3 from, Crossroad& to, float speed);

  Crossroad& destination() const { return *m_destination; }
  rt::Vec3 dir() const { return m_dir; }
  bool arrived() const { return m_duration <= m_time; }
  rt::Vec3 Move(float dt);  // returns the world position

 private:
  Crossroad* m_destination;
  rt::Vec3 m_startPos, m_endPos, m_dir;
  float m_speed, m_duration, m_time = 0;
};

}  // namespace rpg::ui
