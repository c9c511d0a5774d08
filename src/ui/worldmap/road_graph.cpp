#include "ui/worldmap/road_graph.h"

#include <algorithm>
#include <unordered_map>

#include "foundation/log.h"

namespace rpg::ui {

// --- Road

Road::Road(MapRoad& curve, Crossroad& end1, Crossroad& end2)
    : mapRoad(&curve), crossroad1(&end1), crossroad2(&end2), distance(curve.distance()) {}

void Road::Reset(Crossroad& from, int pointIndex) {
  mapRoad->Reset(from.level.get(), pointIndex);
  currentDestination = &from == crossroad1 || &from == crossroad2 ? OtherEnd(&from) : &from;
}

rt::Vec3 Road::GetPosition(const Crossroad& end) const {
  if (end.level == mapRoad->_Level1) return mapRoad->GetPosition(0);
  if (end.level == mapRoad->_Level2) return mapRoad->GetPosition(mapRoad->pointCount() - 1);
  return {};
}

ProxyRoad::ProxyRoad(Road& whole, Crossroad& stop, int pointIndex, Crossroad& end)
    : Road(*whole.mapRoad, stop, end), road(whole), pointIndex1(pointIndex) {}

void ProxyRoad::Reset(Crossroad& from, int pointIndex) {
  if (pointIndex != -1) vald::LOG::Error("ProxyRoad.Reset: point index != -1");
  if (&from != crossroad1 && &from != crossroad2) return;
  const bool fromStop = &from == crossroad1;
  if (fromStop) mapRoad->Reset(road.OtherEnd(crossroad2)->level.get(), pointIndex1);
  else mapRoad->Reset(from.level.get(), -1);
  currentDestination = OtherEnd(&from);
  currentDestinationPoint = fromStop ? -1 : pointIndex1;
}

rt::Vec3 ProxyRoad::GetPosition(const Crossroad& end) const {
  return end.level == crossroad1->level ? mapRoad->GetPosition(pointIndex1) : Road::GetPosition(end);
}

// --- RoadGraph

Crossroad& RoadGraph::Add(MapLevel& marker) {
  return *(m_crossroads[marker.levelID()] = &m_nodes.emplace_back(Crossroad{&marker, {}}));
}

Road& RoadGraph::Keep(std::unique_ptr<Road> road) {
  road->crossroad1->roads.push_back(road.get());
  road->crossroad2->roads.push_back(road.get());
  return *m_roads.emplace_back(std::move(road));
}

Road& RoadGraph::AddRoad(MapRoad& curve, Crossroad& crossroad1, Crossroad& crossroad2) {
  return Keep(std::make_unique<Road>(curve, crossroad1, crossroad2));
}

Crossroad& RoadGraph::AddRoadPointCrossroad(MapLevel& marker, Road& road, int pointIndex) {
  Crossroad& stop = Add(marker);
  for (Crossroad* end : {road.crossroad1, road.crossroad2})
    Keep(std::make_unique<ProxyRoad>(road, stop, pointIndex, *end));
  return stop;
}

Crossroad* RoadGraph::Get(std::string_view levelID) const {
  Crossroad* const* found = m_crossroads.Get(levelID);
  return found ? *found : nullptr;
}

Crossroad* RoadGraph::Find(const std::function<bool(const MapLevel&)>& wanted) const {
  for (const auto& [id, crossroad] : m_crossroads)
    if (wanted(*crossroad->level)) return crossroad;
  return nullptr;
}

Crossroad* RoadGraph::CrossroadOf(const MapLevel* marker) const {
  return Find([&](const MapLevel& level) { return &level == marker; });
}

Road* RoadGraph::GetRoad(std::string_view level1, std::string_view level2) const {
  for (auto [from, to] : {std::pair(level1, level2), {level2, level1}})
    if (Crossroad* start = Get(from))
      for (Road* road : start->roads)
        if (road->crossroad1->levelID() == to || road->crossroad2->levelID() == to) return road;
  return nullptr;
}

std::deque<Road*> RoadGraph::Dijkstra(Crossroad& source, Crossroad& target) const {
  struct Reached {
    float distance = INFINITY;
    Road* lastRoad = nullptr;
  };
  std::unordered_map<Crossroad*, Reached> reached{{&source, {0}}};
  for (std::vector<Crossroad*> open{&source}; !open.empty();) {
    Crossroad* nearest = *std::ranges::min_element(open, {}, [&](Crossroad* c) { return reached[c].distance; });
    if (nearest == &target) break;
    std::erase(open, nearest);
    for (Road* road : nearest->roads) {
      const Reached here{reached[nearest].distance + road->distance, road};
      Reached& known = reached[road->OtherEnd(nearest)];
      if (here.distance >= known.distance) continue;
      known = here;
      open.push_back(road->OtherEnd(nearest));
    }
  }
  std::deque<Road*> path;
  for (Crossroad* at = &target; reached[at].lastRoad; at = path.front()->OtherEnd(at))
    path.push_front(reached[at].lastRoad);
  return path;
}

// --- ShipPath

ShipPath::ShipPath(rt::Vec3 from, Crossroad& to, float speed) : m_destination(&to) {
  const rt::Transform& space = to.level->transform();
  m_startPos = space.ToLocal(from);
  m_endPos = space.ToLocal(to.roads.empty() ? space.position() : to.roads[0]->GetPosition(to));
  m_speed = space.DirectionToLocal({speed, 0, 0}).Length();
  m_duration = Distance(m_startPos, m_endPos) / m_speed;
  m_dir = (m_endPos - m_startPos).Normalized();
}

rt::Vec3 ShipPath::Move(float dt) {
  m_time += dt;
  return m_destination->level->transform().ToWorld(arrived() ? m_endPos : m_startPos + m_dir * (m_time * m_speed));
}

}  // namespace rpg::ui
