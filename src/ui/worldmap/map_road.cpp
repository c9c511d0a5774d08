#include "ui/worldmap/map_road.h"

#include <algorithm>

#include "data/global_params.h"
#include "engine/scene_helper.h"
#include "foundation/log.h"
#include "game/game_levels.h"
#include "runtime/core/log.h"
#include "runtime/scene/spline.h"
#include "ui/worldmap/map_level.h"

RT_DESCRIBE(rpg::MapRoadPoint) {
  RT_EDITOR(_PointType, _Chapter, _Scenes, _PlayScenesOnce, _Force, _MapLevel);
}

RT_DESCRIBE_NESTED(rpg::MapRoadLevels, Levels) {
  RT_EDITOR(_Levels, _HeroLevel);
}

RT_DESCRIBE(rpg::MapRoadLevels) {
  RT_EDITOR(_Levels);
}

RT_DESCRIBE(rpg::MapRoad) {
  RT_EDITOR(_Level1, _Level2);
}

namespace rpg {

std::vector<std::string> MapRoadLevels::GetLevelsForHero(int heroLevel, Chapter chapter) const {
  const std::vector<std::string> scenes = vald::engine::SceneHelper::GetAllScenes();
  std::vector<std::string> result;
  for (const Levels& entry : _Levels) {
    if (entry._HeroLevel > heroLevel) continue;
    for (const std::string& id : entry._Levels) {
      if (!std::ranges::count(scenes, id)) vald::LOG::ErrorF("MapRoadLevels: invalid scene '{0}'", id);
      else if (!std::ranges::count(result, id) && game::GameLevels::GetChapterIndex(id) + 1 == int(chapter))
        result.push_back(id);
    }
  }
  return result;
}

// --- MapRoad

void MapRoad::OnCreate() {
  m_curve = Get<rt::Spline>();
  m_cursor = Get<rt::SplineCursor>();
  m_cursor->onPoint = [self = rt::Ref(this)](std::size_t point) {
    rt::CatchAndLog(fmt::format("MapRoad {}, point {}", self->name(), point),
                    [&] { self->onUnexpectedPoint(*self, int(point)); });
  };
}

const rt::Spline& MapRoad::curve() const {
  return *m_curve;
}

float MapRoad::distance() const {
  return m_curve->length();
}

int MapRoad::pointCount() const {
  return int(m_curve->pointCount());
}

bool MapRoad::arrived() const {
  return m_cursor->_Stopped;
}

void MapRoad::Reset(const MapLevel* from, int pointIndex) {
  const float direction = _Level1 == from ? 1 : _Level2 == from ? -1 : 0;
  m_cursor->_Speed = direction * GlobalParams::wordlMap().heroSpeed;
  m_cursor->_Stopped = direction == 0;
  if (direction != 0) m_cursor->SetDistance(direction > 0 ? 0 : distance());
  if (pointIndex >= 0 && std::size_t(pointIndex) < m_curve->sectionCount())
    m_cursor->SetDistance(m_curve->PointDistance(std::size_t(pointIndex)));
}

void MapRoad::Stop() {
  m_cursor->_Stopped = true;
}

std::size_t MapRoad::GetPoint(int pointIndex) const {
  return pointIndex >= 0 && pointIndex < pointCount() ? std::size_t(pointIndex) : 0;
}

rt::Vec3 MapRoad::GetPosition() const {
  return m_cursor->position();
}

rt::Vec3 MapRoad::GetPosition(int pointIndex) const {
  return pointCount() > 0 ? m_curve->PointPosition(GetPoint(pointIndex)) : transform().position();
}

MapRoadPoint* MapRoad::GetRoadPoint(int pointIndex) const {
  rt::SceneObject* named = pointCount() > 0 ? m_curve->Field(GetPoint(pointIndex), ROAD_POINT_FIELD_NAME) : nullptr;
  return named ? named->Get<MapRoadPoint>() : nullptr;
}

void MapRoad::SetVisible(bool visible) {
  object().SetActive(visible);
}

}  // namespace rpg
