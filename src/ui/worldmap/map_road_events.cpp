// Road events: encounters, treasures, and the return to the road afterwards.

#include "data/global_params.h"
#include "foundation/random.h"
#include "game/game.h"
#include "net/coop.h"
#include "runtime/scene/world.h"
#include "shell/app.h"
#include "shell/game_starts.h"
#include "ui/worldmap/level_map.h"
#include "ui/worldmap/map.h"

namespace rpg::ui {

using game::Game;
using vald::math::Random;
using PointType = MapRoadPoint::PointType;

void Map::Road_onUnexpectedPoint(MapRoad& curve, int pointIndex) {
  if (!m_currentPath || m_currentPath->onRoad->mapRoad != &curve) return;
  Road& road = *m_currentPath->onRoad;
  if (auto* proxy = dynamic_cast<ProxyRoad*>(&road)) {
    if (pointIndex == proxy->currentDestinationPoint) curve.Stop();
    return;
  }
  const MapRoadPoint* point = curve.GetRoadPoint(pointIndex);
  const std::optional<PointType> kind = point ? PickEventKind(*point) : std::nullopt;
  const std::string scene = kind ? PickEventScene(*point, kind == PointType::Encounter) : "";
  if (scene.empty()) return;

  GenerateNextRoadEvent();
  MapParams::RoadPoint place{pointIndex, road.crossroad1->levelID(), road.crossroad2->levelID(), {}};
  curve.Stop();
  m_hero->transform().SetPosition(curve.GetPosition());
  if (kind == PointType::Encounter) {
    m_currentPath.reset();
    m_mapParams.onRoadPoint = place;
    if (App::isCoop()) App::coop()->SendMap_LoadEncounter(scene);
    return LaunchEncounterEvent(scene);
  }
  MapLevel& marker = *point->_MapLevel;
  OpenTreasure(marker, scene);
  marker.ShowOpenEffect();
  if (App::isCoop()) App::coop()->SendMap_OpenTreasure(scene, marker.uid());
  place.levelID = scene;
  m_mapParams.roadLevels.push_back(place);
  StopAt(&m_graph.AddRoadPointCrossroad(marker, road, pointIndex));
  SetFocusedLevel(m_currentCrossroad);
}

std::optional<PointType> Map::PickEventKind(const MapRoadPoint& point) const {
  if (!point._Force && (!m_roadPointsAllowed || m_mapParams.roadEvents->levelsToNextEvent >= 1)) return {};
  if (point._MapLevel && m_graph.CrossroadOf(point._MapLevel.get())) return {};
  std::vector<PointType> kinds;
  for (unsigned bit = 1; bit != 0; bit <<= 1)
    if (unsigned(point._PointType) & bit) kinds.push_back(PointType(bit));
  if (kinds.empty()) return {};

  const PointType kind = kinds[std::size_t(Random::Default.Next(int(kinds.size())))];
  auto happens = [&](float chance) { return point._Force || Random::Default.NextProbability(chance); };
  if (kind == PointType::Encounter && happens(GlobalParams::wordlMap().encounterProb)) return kind;
  if (kind == PointType::Treasure && point._MapLevel && happens(GlobalParams::wordlMap().treasureProb)) return kind;
  return {};
}

// Picks a scene and records it as played. Returns an empty string when none is left.
std::string Map::PickEventScene(const MapRoadPoint& point, bool encounter) {
  std::vector<std::string> scenes;
  std::ranges::copy_if(point._Scenes, std::back_inserter(scenes), App::IsSceneNameValid);
  const bool once = point._PlayScenesOnce && !scenes.empty();
  if (scenes.empty())
    scenes = m_level->_RoadLevels->GetLevelsForHero(App::game()->firstHero()->level(), point._Chapter);

  std::vector<std::string>& played = encounter ? m_mapParams.playedRobbery : m_mapParams.playedTreasure;
  auto isPlayed = [&](const std::string& id) { return std::ranges::count(played, id) > 0; };
  std::erase_if(scenes, std::not_fn(encounter ? Game::IsRoadEncounter : Game::IsRoadTreasure));
  if (!encounter || !std::ranges::all_of(scenes, isPlayed)) std::erase_if(scenes, isPlayed);
  // Removes the scenes that play only once, unless the heroes died before their end.
  for (const std::string& id : m_mapParams.playedOnlyOnce)
    if (IsFinished(id)) std::erase(scenes, id);
  if (scenes.empty()) return {};

  const std::string& scene = scenes[std::size_t(Random::Default.Next(int(scenes.size())))];
  played.push_back(scene);
  if (once && std::ranges::count(m_mapParams.playedOnlyOnce, scene) == 0) m_mapParams.playedOnlyOnce.push_back(scene);
  return scene;
}

void Map::LaunchEncounterEvent(std::string levelID) {
  m_roadEventScene = std::move(levelID);
  m_blockInteraction = true;
  _EncounterUI->SetActive(true);
}

void Map::LoadRoadEventLocation() {
  if (m_roadEventScene.empty()) return;
  if (m_owner) LoadLevel(m_roadEventScene);
  else if (App::coop()) App::coop()->SetReadyToLoadLevel(true);
}

void Map::OpenTreasure(MapLevel& marker, const std::string& levelID) {
  InitMarker(marker);
  marker.SetLevelID(levelID);
  marker.SetOpen();
}

void Map::RestoreTreasures() {
  for (const MapParams::RoadPoint& place : m_mapParams.roadLevels) {
    Road* road = m_graph.GetRoad(place.level1, place.level2);
    const MapRoadPoint* point = road ? road->mapRoad->GetRoadPoint(place.pointIndex) : nullptr;
    if (!point || !point->_MapLevel) continue;
    OpenTreasure(*point->_MapLevel, place.levelID);
    m_graph.AddRoadPointCrossroad(*point->_MapLevel, *road, place.pointIndex);
  }
}

// The place on the road where the event happened, or null when the party comes from elsewhere.
Crossroad* Map::ReturnToRoad() {
  auto& place = m_mapParams.onRoadPoint;
  if (!Game::IsRoadLevel(App::game()->previousLocationID())) place.reset();
  if (!place) return nullptr;
  Road* road = m_graph.GetRoad(place->level1, place->level2);
  if (!road) return nullptr;
  const bool treasure = !place->levelID.empty();
  if (Crossroad* known = treasure ? m_graph.Get(place->levelID) : nullptr) return known;
  const MapRoadPoint* point = road->mapRoad->GetRoadPoint(place->pointIndex);
  if (!point || (treasure && !point->_MapLevel)) return nullptr;
  MapLevel& marker = point->_MapLevel ? *point->_MapLevel : CreateEncounterDummyMapLevel();
  return &m_graph.AddRoadPointCrossroad(marker, *road, place->pointIndex);
}

// The marker is placed on the page, like all others: a ship sails in the local space of its goal.
MapLevel& Map::CreateEncounterDummyMapLevel() {
  rt::SceneObject& object = rt::World::current().Create("encounterDummyMapLevel", &m_level->_Roads->transform());
  MapLevel& marker = object.Add<MapLevel>();
  marker.InitDummy();
  return marker;
}

}  // namespace rpg::ui
