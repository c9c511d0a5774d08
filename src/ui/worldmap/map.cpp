#include "ui/worldmap/map.h"

#include "data/global_params.h"
#include "data/localization.h"
#include "engine/showing.h"
#include "engine/sound/music_manager.h"
#include "foundation/log.h"
#include "foundation/random.h"
#include "game/events/story.h"
#include "game/game.h"
#include "input/input_actions.h"
#include "input/touch/touch_providers.h"
#include "net/coop.h"
#include "runtime/render/camera.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/image.h"
#include "runtime/ui/scroll_view.h"
#include "shell/app.h"
#include "shell/saves/saves.h"
#include "ui/framework/ui.h"
#include "ui/menus/hero_customisation_textures.h"
#include "ui/worldmap/hud_map.h"
#include "ui/worldmap/level_map.h"

RT_DESCRIBE(rpg::ui::Map) {
  RT_EDITOR(_TouchEvents, _YScrollShift, _CameraFollowDamping, _EncounterUI);
  RT_CALL(LoadRoadEventLocation);
}

namespace rpg::ui {

using game::Game;
using Phase = vald::ui::Touch::Phase;

static game::GameVariables& variables() {
  return *App::game()->gameVariables();
}

void Map::Error(std::string_view func, std::string_view error) {
  vald::LOG::ErrorF("ui.Map.{0}:{1}", func, error);
}

// --- Start-up

void Map::Init(Level_Map& level) {
  Localization::LocalizeUI(&object());
  MusicManager::PlayMusic(GlobalParams::sound().worldMapMusic.get(), 1, 1, true);
  m_level = &level;
  m_owner = App::isMaster();
  InitFigure();
  level.ready = m_owner;
  m_roadPointsAllowed = vald::math::Random::Default.NextProbability(GlobalParams::wordlMap().roadEventProb);
  m_mapParams = App::CurrentSave_LoadCustomData<MapParams>(GlobalParams::MAP_PARAMS_SAVE_NAME).value_or(MapParams());
  m_autoscroll.Init(*level._MapScrollRect);
  m_autoscroll.yScrollShift = _YScrollShift;
  _TouchEvents->OnTouchEvent.Add(this, [this](int, Phase phase, rt::Vec2 at, float) { OnTouch(phase, at); });
  if (variables().GetGlobalQuestVariable_Bool("goblin_boss_kill")) OpenGloamfen();

  const std::vector<MapLevel*> newMarkers = AddMarkers();
  AddRoads();
  RestoreTreasures();
  PlaceFigure();
  ScrollToNewMarkers(newMarkers);
  if (App::isCoop()) InitCoop();

  if (App::game()->storyComplete()) Show(level._Darkness, false), Show(level._DarknessOut, false);
  else m_darkness.BuildMap(level, [](const MapLevel& marker) { return variables().IsLevelOpen(marker.levelID()); });
}

// Opens Gloamfen here at once, since the markers are set up next. Also sends the event on every visit: players who
// reached Gloamfen before that event existed get its achievement, too.
void Map::OpenGloamfen() {
  variables().OpenLevel(Game::gloamfenFirstLocationID);
  if (m_owner) game::TQEvents::SendM2A_OpenLocation({}, std::string(Game::gloamfenFirstLocationID));
}

void Map::InitFigure() {
  m_hasShip = variables().GetGlobalQuestVariable_Bool("has_ship");
  m_hero = m_hasShip ? m_level->_Ship : m_level->_Hero;
  Show(m_level->_Hero, !m_hasShip);
  Show(m_level->_Ship, m_hasShip);
  if (m_hasShip) return;
  const Coop::IPlayer* master = App::isCoop() ? App::coop()->GetMasterPlayer() : nullptr;
  const std::string& heroID = master && master->hero ? master->hero->instanceID() : App::game()->firstHeroID();
  m_level->_HeroImage->_Sprite = HeroCustomisationTextures::GetFullSprite(heroID);
}

void Map::InitMarker(MapLevel& marker) {
  marker.Init([self = rt::Ref(this)](const std::string& levelID) { self->OnLevelPressed(levelID); }, m_owner);
}

std::vector<MapLevel*> Map::AddMarkers() {
  std::vector<MapLevel*> newMarkers;
  for (const auto& marker : m_level->levels()) {
    InitMarker(*marker);
    const std::string& id = marker->levelID();
    if (!variables().IsLevelOpen(id) && id != Game::tutorialLocationID) continue;
    if (m_graph.Get(id)) {
      Error("Init", fmt::format("a second marker of {}: {}", id, marker->object().path()));
      continue;
    }
    m_graph.Add(*marker);
    marker->SetOpen();

    MapParams::LevelState& state = m_mapParams.GetLevelState(id).state;
    if (state != MapParams::LevelState::None) continue;
    state = MapParams::LevelState::Open;
    marker->ShowOpenEffect();
    marker->Select();
    newMarkers.push_back(marker.get());
  }
  if (MapLevel* next = FindNextGloamfenMarker()) next->ShowOpenEffect();
  return newMarkers;
}

// After the first ending, the next level of the second story has a star.
MapLevel* Map::FindNextGloamfenMarker() const {
  constexpr std::string_view kLastGloamfenLevel = "level_gloamfen_07";
  MapLevel* next = nullptr;
  if (!App::game()->storyComplete() || IsFinished(kLastGloamfenLevel)) return next;
  for (const auto& marker : m_level->levels()) {
    const std::string& id = marker->levelID();
    if (Game::IsGloamfenLevel(id) && variables().IsLevelOpen(id) && !variables().IsLevelCompleted(id))
      next = marker.get();
  }
  return next;
}

// Only its exit completes a level. But a party that has reached its end may also leave by the menu, or by falling.
bool Map::IsFinished(std::string_view levelID) {
  constexpr std::pair<std::string_view, std::string_view> kSetAtEnd[] = {
      {"level_c2_road_encounter_first_warrior", "bailiff_beaten"}, {"level_gloamfen_07", "gf_story_told"}};
  return variables().IsLevelCompleted(levelID) || std::ranges::any_of(kSetAtEnd, [&](const auto& end) {
           return end.first == levelID && variables().GetGlobalQuestVariable_Bool(end.second);
         });
}

void Map::AddRoads() {
  for (MapRoad* road : m_level->GetRoads()) {
    Crossroad *start = m_graph.CrossroadOf(road->_Level1.get()), *end = m_graph.CrossroadOf(road->_Level2.get());
    road->SetVisible(start && end);
    road->onUnexpectedPoint.Add(this, [this](MapRoad& on, int index) { Road_onUnexpectedPoint(on, index); });
    if (start && end) m_graph.AddRoad(*road, *start, *end);
  }
}

void Map::PlaceFigure() {
  Crossroad* start = ReturnToRoad();
  const std::string& previous = App::game()->previousLocationID();
  const std::string levelJustLeft = !previous.empty() && m_graph.Get(previous) ? previous : m_mapParams.currentLevel;
  const std::string& lastMarkerID = m_mapParams.standsAt;  // the marker where the figure stood when the game was closed
  for (std::string_view id : {std::string_view(lastMarkerID), std::string_view(levelJustLeft), Game::campLocationID,
                              Game::tutorialLocationID})
    if (!start && !id.empty()) start = m_graph.Get(id);
  if (!start) return Error("Init", fmt::format("no marker of {}", Game::tutorialLocationID));
  if (lastMarkerID.empty() && start->levelID() == levelJustLeft && variables().IsLevelCompleted(levelJustLeft))
    start = CrossroadBehindExit(*start);

  m_currentCrossroad = start;
  SetFocusedLevel(start);
  m_hero->transform().SetPosition(start->roads.empty() ? start->level->transform().position()
                                                       : start->roads[0]->GetPosition(*start));

  auto canBeChosen = [](const Crossroad* c) { return !c->level->notSelectable() && !c->levelID().empty(); };
  if (canBeChosen(start)) return;
  auto road = std::ranges::find_if(start->roads, [&](Road* r) { return canBeChosen(r->OtherEnd(start)); });
  if (road != start->roads.end()) SetFocusedLevel((*road)->OtherEnd(start));
}

Crossroad* Map::CrossroadBehindExit(Crossroad& crossroad) {
  const MapRoadPoint* exit = crossroad.level->_CompletedLevelExitRoadPoint.get();
  if (!exit) return &crossroad;
  for (Road* road : crossroad.roads)
    for (int i = 0; i < road->mapRoad->pointCount(); ++i)
      if (road->mapRoad->GetRoadPoint(i) == exit)
        return &m_graph.AddRoadPointCrossroad(CreateEncounterDummyMapLevel(), *road, i);
  return &crossroad;
}

void Map::ScrollToNewMarkers(const std::vector<MapLevel*>& newMarkers) {
  bool any = false;
  for (MapLevel* marker : newMarkers) {
    if (!marker->mapObject()) continue;
    m_autoscroll.AddScrollPoint(marker->mapObject(), SCROLL_TO_NEW_LEVEL_DURATION, SHOW_NEW_LEVEL_TIME);
    if (std::exchange(any, true)) continue;
    m_autoscroll.ScrollImmediately();
    m_autoscroll.AddScrollPoint(marker->mapObject(), 0, SHOW_NEW_LEVEL_TIME);
  }
  ScrollToHero(!any, SCROLL_TO_LEVEL_DURATION);
}

void Map::ScrollToHero(bool immediately, float scrollTime) {
  m_autoscroll.AddScrollPoint(m_hero.get(), scrollTime, 0);
  if (immediately) m_autoscroll.ScrollImmediately();
}

// --- Updates

void Map::ManualUpdate(float dt) {
  m_autoscroll.Update(dt);
  if (!m_level->_MapHUD->paused()) {
    ScrollByStick(dt);
    if (m_owner && !m_blockInteraction) FollowSelection();
  }
  if (!m_owner) UpdateJoiner();
  else if (m_currentPath) MoveAlongPath();
  else if (m_shipPath) MoveAlongShipPath(dt);
}

void Map::ScrollByStick(float dt) {
  if (!UI::input()) return;
  rt::ScrollView& view = *m_level->_MapScrollRect;
  const rt::Vec2 stick{UI::input()->horizontalScroll().value(), UI::input()->verticalScroll().value()};
  const rt::Vec2 delta = stick * (view._Sensitivity * dt);
  if (delta == rt::Vec2{}) return;
  view.SetPosition(view.position() + delta);
  if (m_owner && !m_autoscroll.onFollowing() && std::max(std::abs(delta.x), std::abs(delta.y)) > 0.01f)
    m_autoscroll.ClearScrollPoints();
}

void Map::FollowSelection() {
  const rt::Control* selected = UI::selected();
  if (!selected) {
    if (m_focusedLevel) m_focusedLevel->level->Select();
    return;
  }
  Crossroad* chosen = m_graph.Find([&](const MapLevel& marker) { return marker.IsLevel(&selected->object()); });
  if (!chosen || chosen == m_focusedLevel) return;
  SetFocusedLevel(chosen);
  m_autoscroll.ClearScrollPoints();
  m_autoscroll.AddScrollPoint(chosen->level->mapObject(), SCROLL_TO_LEVEL_DURATION, 0);
}

void Map::OnTouch(Phase phase, rt::Vec2 position) {
  if (phase == Phase::Begin) m_cameraMoveData = {m_level->_Camera->transform().position(), position};
  else if (phase == Phase::Move || phase == Phase::End) MoveCamera(position);
}

void Map::MoveCamera(rt::Vec2 position) {
  const rt::Vec2 offset = (m_cameraMoveData.startPos - position) * 0.1f;
  SetCameraPos(m_cameraMoveData.cameraStartPos + rt::Vec3{offset.x, 0, offset.y});
}

void Map::SetCameraPos(rt::Vec3 position) {
  m_level->_Camera->transform().SetPosition(position);
}

}  // namespace rpg::ui
