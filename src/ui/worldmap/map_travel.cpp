// How the figure travels from marker to marker, and into a location.

#include "data/global_params.h"
#include "game/game_levels.h"
#include "net/coop.h"
#include "shell/app.h"
#include "shell/saves/saves.h"
#include "stage/helpers.h"
#include "ui/worldmap/map.h"

namespace rpg::ui {

void Map::OnLevelPressed(const std::string& levelID) {
  if (!m_owner || m_blockInteraction || levelID.empty()) return;
  if (!isTravelling() && m_currentCrossroad && m_currentCrossroad->levelID() == levelID) return LoadLevel(levelID);
  Crossroad* target = m_graph.Get(levelID);
  m_enterOnArrival = isTravelling() && target == m_goal;
  if (!m_enterOnArrival && target && !target->level->notSelectable() && (target != m_currentCrossroad || m_shipPath))
    MoveToCrossroad(*target);
}

void Map::MoveToCrossroad(Crossroad& target) {
  // If the figure is on a road, the new walk starts from the road's next end: the figure doesn't turn round halfway.
  Crossroad* start = m_currentPath ? m_currentPath->onRoad->currentDestination : m_currentCrossroad;
  if (!start) return;
  if (m_hasShip) {
    m_shipPath.emplace(m_hero->transform().position(), target, GlobalParams::wordlMap().shipSpeed);
  } else {
    std::deque<Road*> path = m_graph.Dijkstra(*start, target);
    const bool atNextStop = m_currentPath && start == &target;
    if (path.empty() && !atNextStop) return;
    SetFocusedLevel(&target);
    const bool standing = !m_currentPath;
    m_currentPath = Path{standing ? nullptr : m_currentPath->onRoad, std::move(path)};
    if (standing) SetOut(*start);
  }
  m_goal = &target;
  m_autoscroll.Follow(m_hero.get(), _CameraFollowDamping);
}

// Starts on the next road of the path.
void Map::SetOut(Crossroad& from) {
  Road& road = *(m_currentPath->onRoad = m_currentPath->path.front());
  m_currentPath->path.pop_front();
  road.Reset(from);
  SetHeroRot(Helpers::GetDir3(road.GetPosition(from), road.GetPosition(*road.currentDestination)));
}

void Map::MoveAlongPath() {
  const Road& road = *m_currentPath->onRoad;
  m_hero->transform().SetPosition(road.mapRoad->GetPosition());
  if (!road.mapRoad->arrived()) return;
  if (m_currentPath->path.empty()) StopAt(road.currentDestination);
  else SetOut(*road.currentDestination);
}

void Map::MoveAlongShipPath(float dt) {
  m_hero->transform().SetPosition(m_shipPath->Move(dt));
  SetHeroRot(m_shipPath->dir());
  if (m_shipPath->arrived()) StopAt(&m_shipPath->destination());
}

void Map::StopAt(Crossroad* crossroad) {
  m_currentCrossroad = crossroad;
  m_currentPath.reset();
  m_shipPath.reset();
  m_mapParams.standsAt = crossroad->levelID();
  m_mapParams.onRoadPoint.reset();
  StoreMapParams();
  m_autoscroll.StopFollowing();
  if (m_enterOnArrival && crossroad == m_goal) LoadLevel(crossroad->levelID());
}

// The figure is a flat image on the page: it is mirrored, not turned.
void Map::SetHeroRot(rt::Vec3 dir) {
  m_hero->transform().SetLocalRotation(rt::Quat::Euler({0, dir.x > 0 ? 0.0f : 180.0f, 0}));
}

void Map::SetFocusedLevel(Crossroad* crossroad) {
  if (!crossroad) return;
  m_focusedLevel = crossroad;
  crossroad->level->Select();
  if (m_owner && App::isCoop()) App::coop()->SendMap_SetFocusedLevel(crossroad->level->uid());
}

// Stored with the next save of the game.
void Map::StoreMapParams() const {
  App::CurrentSave_SaveCustomData(GlobalParams::MAP_PARAMS_SAVE_NAME, m_mapParams);
}

void Map::LoadLevel(std::string levelID) {
  using Levels = game::GameLevels;
  m_blockInteraction = true;  // the map stays on screen for another frame or two
  m_mapParams.OnLevelStarted(levelID);
  StoreMapParams();
  if (levelID == Levels::campLocationID) App::LoadCamp(false);
  else if (levelID == Levels::tavernLocationID) App::LoadTavern(false);
  else if (levelID == Levels::swampLocationID) App::LoadSwamp(false);
  else App::LoadLevel(std::move(levelID));
}

}  // namespace rpg::ui
