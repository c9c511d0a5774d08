/*
 * Places markers on the map picture and keeps them current while the window is updated. Init
 * copies a marker from a template for each object of interest and stores a condition with it;
 * UpdateMarks then evaluates those conditions, and shows, moves and scales the copies. Characters
 * are picked up during UpdateMarks, so one that appears after Init gets markers too, while heroes
 * have fixed markers handled by UpdateHeroes. OnOpenWindow creates and renders the picture,
 * AfterCloseWindow frees it, and the markers outlive both.
 */
#include "ui/hud/map/ui_map.h"

#include <algorithm>

#include "data/localization.h"
#include "engine/showing.h"
#include "foundation/log.h"
#include "game/game.h"
#include "game/location/location.h"
#include "game/location/triggers.h"
#include "levels/dungeon/level_dungeon.h"
#include "net/coop.h"
#include "quests/nodes/task_nodes.h"
#include "quests/quest_system.h"
#include "runtime/render/material.h"
#include "runtime/render/texture.h"
#include "runtime/scene/world.h"
#include "runtime/ui/image.h"
#include "runtime/ui/rect.h"
#include "runtime/ui/text.h"
#include "shell/app.h"
#include "ui/hud/tasks/tracked_tasks.h"
#include "world/interaction/hio_npc.h"

RT_DESCRIBE(rpg::ui::UIMap) {
  RT_EDITOR(_Map, _Mask, _LevelName, _HeroMarker, _HeroCoopMarkers, _You, _TreasureMarker, _NPCMarker,
            _NPCNewQuestMarker, _TaskMarker, _ExitMarker, _DungeonMarker, _DoorMarker, _KeyMarker, _ChestMarker,
            _TorchMarker, _UsedTorchMarker);
}

namespace rpg::ui {

using gameobject::GameItemObject;
using location::BehaviorType;
using location::ILocationObject;

namespace {

bool IsActive(ILocationObject& object) {
  return object.active();
}

bool IsUnused(ILocationObject& object) {
  return object.active() && !object.behavior()->asInteractable2()->interacted();
}

// The opposite of IsUnused for an active torch, so one of its two markers shows at a time.
bool IsLit(ILocationObject& torch) {
  return torch.active() && !IsUnused(torch);
}

bool IsFullChest(ILocationObject& object) {
  auto* chest = GameItemObject::GetByLOID(object.loid());
  // A chest without a scene object, or with an inactive one, counts as empty.
  return IsUnused(object) && chest && chest->object().activeInHierarchy();
}

}  // namespace

UIMap::UIMap() = default;
UIMap::~UIMap() = default;

void UIMap::Init(std::function<void(rt::Texture&)> renderMapTexture, std::function<void()> updateFogOfWar,
                 LevelBase& level, rt::Texture* fogOfWarTexture) {
  m_renderMap = std::move(renderMapTexture);
  m_updateFogOfWar = std::move(updateFogOfWar);
  try {
    // Works on a copy, so that the mask isn't written into the material that the image came with.
    m_material = _Map->_Material->Copy();
    m_material->Set("_MaskTex", fogOfWarTexture);
    _Map->_Material = m_material.get();
    if (_Mask) _Mask->_Texture = fogOfWarTexture;
    // If this throws, m_initialized stays false and UpdateMap does nothing.
    Init(level);
  } catch (...) {
    vald::LOG::Exception("UIMap.Init");
  }
}

void UIMap::Init(LevelBase& level) {
  m_levelBounds = level.mapRenderBounds();
  m_dungeonLevel = dynamic_cast<Level_Dungeon*>(&level);
  for (const Mark& original : {_TreasureMarker, _NPCMarker, _NPCNewQuestMarker, _TaskMarker, _ExitMarker,
                               _DungeonMarker, _DoorMarker, _KeyMarker, _ChestMarker, _TorchMarker, _UsedTorchMarker})
    Show(original, false);
  _LevelName->SetText(Localization::GetSubstitution(App::game()->currentLocationID()));
  for (Thing* object : App::game()->location()->GetAllLocationObjects()) AddMarkers(*object);
  AddTaskMarkers();
  m_initialized = true;
}

void UIMap::AddMarkers(Thing& object) {
  BehaviorType type = object.behaviorType();
  bool opens = type == BehaviorType::iOneTime || type == BehaviorType::iDoor;
  // Chests are tested first because they can share the door type, and would get a door marker
  // otherwise.
  if (opens && object.gameItem()->isChest()) {
    CreateMarker(_ChestMarker, &object, IsFullChest);
  } else if (type == BehaviorType::iDoor || type == BehaviorType::iGate) {
    CreateMarker(_DoorMarker, &object, IsActive);
  } else if (type == BehaviorType::iTorch) {
    CreateMarker(_TorchMarker, &object, IsUnused);
    CreateMarker(_UsedTorchMarker, &object, IsLit).torch = true;
  } else if (type == BehaviorType::iExit) {
    bool cave =
        App::game()->currentLocationDungeon() || game::Game::IsDungeonLevel(object.behavior()->asExit()->location);
    CreateMarker(cave ? _DungeonMarker : _ExitMarker, &object, IsActive);
  } else if (type == BehaviorType::iTreasure) {
    CreateMarker(_TreasureMarker, &object, IsUnused).secret = false;
  }
}

void UIMap::AddTaskMarkers() {
  using questsystem::TaskNode;
  questsystem::QuestSystem* quests = App::game()->questSystem();
  if (!quests) return;
  quests->ForeachNode<TaskNode>([&](TaskNode& task) {
    if (!task.quest() || !task.quest()->pointer) return;
    // The marker starts on no object; UpdateMarks looks up the goal each time. Tasks are collected
    // once, and the condition decides when each of them shows.
    CreateMarker(_TaskMarker, nullptr, [this, task = rt::Ref(&task), quests = rt::Ref(quests)](Thing& goal) {
      return quests->IsUnderway(*task) && !task->complete() && !HasQuestSign(goal);
    }).task = &task;
  });
}

void UIMap::AddNPC(gameobject::HIO_NPC& npc) {
  Thing* object = App::game()->location()->GetObject(npc.loid());
  // UpdateMarks offers the same characters on each call, so known ones are skipped. One whose
  // object isn't in the location yet isn't recorded, and gets another try at the next update.
  if (!object || std::ranges::count(m_npcs, rt::Ref(&npc))) return;
  m_npcs.emplace_back(&npc);
  for (bool news : {false, true})
    CreateMarker(news ? _NPCNewQuestMarker : _NPCMarker, object, [news, npc = m_npcs.back()](Thing&) {
      return npc && npc->object().activeInHierarchy() && npc->needInteraction() == news;
    });
}

// Whether the object is a character with something new to say. His own marker shows that, so he gets no task marker.
bool UIMap::HasQuestSign(Thing& thing) const {
  return std::ranges::any_of(m_npcs, [&](const rt::Ref<gameobject::HIO_NPC>& npc) {
    return npc && npc->loid() == thing.loid() && npc->object().activeInHierarchy() && npc->needInteraction();
  });
}

UIMap::Marker& UIMap::CreateMarker(const Mark& original, Thing* object, Condition isShown) {
  rt::Rect* copy = rt::World::current().Copy(*original, original->transform().parent());
  // The returned reference is good only until the next call, because the vector may move its
  // elements when it grows.
  Marker& marker = m_markers.emplace_back(Marker{.marker = copy, .isShown = std::move(isShown)});
  marker.AttachTo(object);
  return marker;
}

void UIMap::Marker::AttachTo(Thing* object) {
  lo = object;
  if (object) position = object->transform().position.asVector();
}

void UIMap::OnOpenWindow() {
  try {
    if (m_renderMap && !m_texture) {
      constexpr int kPixels = 1024;
      m_texture = std::make_unique<rt::Texture>(kPixels, kPixels);
      m_texture->Fill(GlobalParams::map().backColor);
      m_texture->clamp = true;
      _Map->_Texture = m_texture.get();
    }
    if (m_renderMap) m_renderMap(*m_texture);
    UpdateMap();
  } catch (...) {
    vald::LOG::Exception("UIMap.OnOpenWindow");
  }
}

void UIMap::AfterCloseWindow() {
  m_texture.reset();  // frees four megabytes here, and as many in the graphics driver
}

void UIMap::ManualUpdate(float dt) {
  Window::ManualUpdate(dt);
  UpdateMap();
}

void UIMap::UpdateMap() {
  if (!m_initialized) return;
  UpdateMarks();
  UpdateHeroes();
  if (m_updateFogOfWar) m_updateFogOfWar();
}

void UIMap::UpdateMarks() {
  // New characters add to m_markers, so this has to finish before the loop over it starts.
  for (auto* npc : rt::World::current().All<gameobject::HIO_NPC>()) AddNPC(*npc);

  rt::Area picture = _Map->rect().area();
  for (Marker& m : m_markers) {
    // A task's goal can change, so its object is looked up again; when there is none, lo becomes
    // null and the marker is hidden.
    if (m.task)
      m.AttachTo(App::game()->location()->GetObject(tasks ? tasks->GetGoal(*m.task) : m.task->objectPointerID()));
    bool shown = m.lo && m.isShown(*m.lo) && !(m.lo->behavior() && m.lo->behavior()->hidden) &&
                 (!m.secret || Visited(m.position)) && picture.Contains(GetMapPos(m.position));
    Show(m.marker, shown);
    if (!shown) continue;
    SetPos(*m.marker, m.position);
    float size = m.torch && m.lo->loid() == App::game()->currentLocationTorchID() ? 1.5f : 1;
    m.marker->transform().SetLocalScale({size, size, 1});
  }
}

void UIMap::UpdateHeroes() {
  game::Game& game = *App::game();
  auto update = [&](const Mark& marker, std::string_view heroID) {
    Thing* hero = game.location()->GetObject(heroID);
    Show(marker, hero != nullptr);
    if (marker && hero) SetPos(*marker, hero->transform().position.asVector());
  };
  auto heroAt = [&](int slot) -> std::string_view {
    // A network player is matched by coopID; without one, couch play matches the hero's local
    // index. An empty result means that the slot has no hero.
    for (auto& hero : game.heroes()) {
      auto* player = App::coop() ? App::coop()->GetPlayer(hero->instanceID()) : nullptr;
      if (player ? player->coopID == slot : App::isCouch() && game.GetLocalHeroIndex(hero->instanceID()) == slot)
        return hero->instanceID();
    }
    return {};
  };
  update(_HeroMarker, App::isMultiplayer() ? std::string_view() : game.firstHeroID());
  for (int slot = 0; slot < std::ssize(_HeroCoopMarkers); ++slot) {
    const Mark& marker = _HeroCoopMarkers[slot];
    update(marker, heroAt(slot));
    // The legend borrows the picture of the marker in the slot of m_hero.
    if (_You && m_hero && heroAt(slot) == m_hero->instanceID()) _You->_Texture = marker->Get<rt::Image>()->_Texture;
  }
}

// Also true for a position outside all rooms.
bool UIMap::Visited(rt::Vec3 position) const {
  if (!m_dungeonLevel) return true;
  bool inRoom = false;
  for (auto& tile : m_dungeonLevel->allTiles()) {
    // A box is tested instead of a point, so an object on the border of two rooms touches both,
    // and one visited room is enough to reveal it.
    if (!tile.bounds.Intersects({position, rt::kOne * 0.5f})) continue;
    if (m_dungeonLevel->IsTileVisited(tile)) return true;
    inRoom = true;
  }
  return !inRoom;
}

float UIMap::side() const {
  // The lower limit keeps GetMapPos from dividing by zero when the bounds are empty.
  return std::max({m_levelBounds.size().x, m_levelBounds.size().z, 1e-3f});
}

// For a level of 100 by 60 in a picture of 500 by 500, a point 25 right of the centre and 15 ahead
// gives 0.25 and 0.15, so (125, 75). Both axes divide by the longer side, which keeps the
// proportions in a square picture.
rt::Vec2 UIMap::GetMapPos(rt::Vec3 position) const {
  rt::Vec3 share = (position - m_levelBounds.center) / side();
  rt::Vec2 size = _Map->rect().size();
  return {share.x * size.x, share.z * size.y};
}

// Reverses GetMapPos: in the same example (125, 75) leads back to 25 and 15 from the centre. The
// picture's size must not be zero.
rt::Vec3 UIMap::GetWorldPos(rt::Vec2 position) const {
  rt::Vec2 size = _Map->rect().size();
  return m_levelBounds.center +
         rt::Vec3{position.x / size.x * side(), -m_levelBounds.extents.y, position.y / size.y * side()};
}

// The position counts from the picture's centre, so the marker's parent has to be centred on it.
void UIMap::SetPos(rt::Rect& marker, rt::Vec3 position) const {
  rt::Vec2 at = GetMapPos(position);
  marker.transform().SetLocalPosition({at.x, at.y, 0});
}

}  // namespace rpg::ui
