/*
 * Builds a random level from a stored seed, one step per frame. The same seed has to give the same
 * rooms, room numbers and loids, since saved objects find their slots again by loid. OnUpdate
 * drives the steps: Generate builds the rooms, CreateLocationObjects registers what lies in their
 * slots, and SetParents puts the scene objects below those slots. Two maps carry data between
 * steps: m_parents holds the slot for each loid, and m_btParams the behaviour parameters until the
 * creatures are in place.
 */
#include "levels/dungeon/level_dungeon.h"

#include "characters/creatures/enemy_bt.h"
#include "data/game_item_manager.h"
#include "engine/scene_helper.h"
#include "foundation/log.h"
#include "foundation/random.h"
#include "game/game.h"
#include "game/location/location.h"
#include "game/location/location_object_params.h"
#include "levels/dungeon/dungeon_slots.h"
#include "runtime/dungeon/dungeon_flow.h"
#include "shell/app.h"
#include "stage/game_item_components.h"

RT_DESCRIBE_NESTED(rpg::Level_Dungeon, DungeonParams) {
  type.stored("seed", &DungeonParams::seed).stored("visitedTiles", &DungeonParams::visitedTiles);
}

RT_DESCRIBE(rpg::Level_Dungeon) {
  RT_EDITOR(_DungeonFlow);
}

namespace rpg {

using gameobject::GameItemObject;
using vald::LOG;

namespace {

struct TileCounter {
  int m_lastTileID = 0;
};
rt::PerPeer<TileCounter> s_tileCounter;

const std::string& LocationID() {
  return App::game()->currentLocationID();
}

std::shared_ptr<game::Variables> VariablesOf(std::string_view locationID) {
  return App::game()->gameVariables()->GetLevelVariables(locationID);
}

// Null as long as the level has no seed; GenerateDungeon treats that as a failure.
std::shared_ptr<Level_Dungeon::DungeonParams> StoredParams() {
  return VariablesOf(LocationID())
      ->GetVariable<std::shared_ptr<Level_Dungeon::DungeonParams>>(Level_Dungeon::PARAMS_VARIABLE_NAME);
}

}  // namespace

// --- The seed

void Level_Dungeon::UpdateGameVariableParams() {
  // A stored seed is kept unless regeneration is asked for, because another seed would give other
  // loids than those in a save.
  if (!App::game()->currentLocationRandom() || (StoredParams() && !App::game()->regenerateCurrentLocation())) return;
  auto params = std::make_shared<DungeonParams>();
  params->seed = vald::math::Random::Default.nextInt();
  VariablesOf(LocationID())->SetVariable(PARAMS_VARIABLE_NAME, params);
}

void Level_Dungeon::DeleteGameVariableParams(std::string_view locationID) {
  if (game::Game::IsRandomLevel(locationID)) VariablesOf(locationID)->DeleteVariable(PARAMS_VARIABLE_NAME);
}

// --- Ids

std::string Level_Dungeon::GenerateTileID() {
  // The counter is raised before use and GenerateDungeon resets it to 0, so the first room is "1".
  return std::to_string(++s_tileCounter->m_lastTileID);
}

// Looks only at the direct parent: an object that lies deeper below its slot isn't matched to it.
DungeonGameItemUID* Level_Dungeon::GetDGIUID(const rt::Transform& inSlot) {
  return inSlot.parent() ? inSlot.parent()->Get<DungeonGameItemUID>() : nullptr;
}

bool Level_Dungeon::GetLoid(const GameItemObject* gio, std::string& loid) {
  if (!gio || !gio->transform().parent()) return false;
  DungeonGameItemUID* slot = GetDGIUID(gio->transform());
  if (!slot) {
    LOG::ErrorF("Level_Dungeon: object {0} has no DungeonGameItemUID. location {1}", gio->itemID(), LocationID());
    return false;
  }
  // The override may not have been applied yet. It must come before id() is read, or the object
  // would get the room's id instead of its fixed one.
  if (auto* other = slot->Get<DungeonGameItemUIDOverride>()) other->Override();
  loid = slot->id();
  return true;
}

// --- Loading

void Level_Dungeon::Init() {
  LevelBase::Init();
  InitShaders(true, false, App::game()->storyComplete(), false);
}

// Advances the state before the step's work, so that a step that throws can't hang the loading screen.
void Level_Dungeon::OnUpdate() {
  LevelBase::OnUpdate();
  if (isPartyLeaving()) return;
  switch (m_state) {
    case State::Initial:
      if (runtimeObjectsRoot()) m_state = State::Generate;  // this object exists once Init has run
      return;
    // Generate moves on to WaitForGeneration only at its very end, so an early return leaves the
    // level in Failed, just as an exception does.
    case State::Generate: m_state = State::Failed; return Generate();
    case State::WaitForGeneration:
      m_state = State::BuildNavmesh;
      CreateLocationObjects();
      isObjectsGenerated = true;
      return;
    case State::BuildNavmesh:
      m_state = State::WaitForNavMesh;
      UpdateNavMeshAsync();
      InstantiateLocationGameItems();
      // Must come before the clear, as it reads m_parents, and before SetEnemyBTParams, which
      // looks for creatures only below the dungeon's root.
      SetParents();
      m_parents.clear();
      return CollectNavMeshSources();
    case State::WaitForNavMesh:
      if (onRebakeNavmesh()) return;
      m_state = State::Game;
      SetEnemyBTParams();
      return InitializeLocationGameItemObjects();
    case State::Game: return UpdateGame();
    case State::Failed: return;
  }
}

void Level_Dungeon::Generate() {
  const bool saved = App::game()->hasCurrentLocationSave();
  if (!GenerateDungeon()) {
    // Tries another seed. Not with a save, whose ids depend on this seed; and not on guests, who follow the master.
    if (saved || !App::isMaster()) return;
    UpdateGameVariableParams();
    if (!GenerateDungeon()) return;
  }
  CollectBTParams();
  // Props that are switched off go before CreateLocationObjects runs, so that their contents
  // aren't registered in the location.
  DestroyNonActiveGlobalPropObjects();
  // With a save, the location already has its objects. Those that came with the rooms would be
  // duplicates, so only their slots are remembered.
  if (saved) DestroyLocationObjects();
  for (const rt::Dungeon::Tile& room : m_dungeon.tiles)
    if (auto* tile = room.object->Get<DungeonTile>()) m_tiles.push_back({tile, room.bounds});
  m_state = State::WaitForGeneration;
}

bool Level_Dungeon::GenerateDungeon() {
  location::Location& location = *App::game()->location();
  // The catch block needs this count to tell the objects of this attempt from those that were
  // there before.
  const auto before = location.GetAllLocationObjects().size();
  try {
    m_params = StoredParams();
    if (!m_params) throw std::runtime_error("the level has no seed");
    if (!_DungeonFlow) throw std::runtime_error("the level has no flow");
    LOG::LogF("Generate dungeon with seed={0}", m_params->seed);
    // Each attempt has to count from 0. Otherwise the room numbers would depend on how many rooms
    // were made before, and not on the seed alone.
    s_tileCounter->m_lastTileID = 0;
    m_dungeon = rt::Dungeon::Generate(*_DungeonFlow, m_params->seed);
    auto* first = m_dungeon.mainPath().front().object->Get<DungeonTile>();
    if (!first) throw std::runtime_error("its first room has no DungeonTile");
    dungeonStartPoints = first->startPoints();
    // Unset start points are dropped, so the list can have fewer than four entries, or none.
    std::erase(dungeonStartPoints, nullptr);
    return true;
  } catch (...) {
    LOG::Exception("Dungeon generation");
    if (m_dungeon.root) rt::World::current().DestroyImmediate(m_dungeon.root.get());
    // With 12 objects before and 15 now, the last three are deleted. The list is a copy, so
    // deleting objects doesn't disturb the loop.
    const auto objects = location.GetAllLocationObjects();  // doors and keys of the failed attempt come last
    for (location::ILocationObject* added : std::span(objects).subspan(before)) location.DeleteObject(added->loid());
    return false;
  }
}

void Level_Dungeon::DestroyNonActiveGlobalPropObjects() const {
  // Tests the prop's own switch. A prop that is off only because of its parent is left alone.
  for (rt::DungeonProp* prop : m_dungeon.root->GetAllInChildren<rt::DungeonProp>())
    if (!prop->object().activeSelf()) rt::Destroy(&prop->object());
}

// --- Location objects

void Level_Dungeon::DestroyLocationObjects() {
  for (GameItemObject* gio : m_dungeon.root->GetAllInChildren<GameItemObject>()) {
    // The slot has to be noted before the object goes, since SetParents later looks it up by loid.
    // An object without a slot is destroyed all the same.
    if (std::string loid; GetLoid(gio, loid)) m_parents[loid] = gio->transform().parent();
    rt::Destroy(&gio->object());
  }
}

void Level_Dungeon::CreateLocationObjects() {
  for (GameItemObject* gio : m_dungeon.root->GetAllInChildren<GameItemObject>()) CreateLocationObject(*gio);
}

// Registers an object from a room in the location under its slot's loid, and notes the slot. After
// an error it returns without noting the slot.
void Level_Dungeon::CreateLocationObject(GameItemObject& gio) {
  location::Location& location = *App::game()->location();
  std::string loid;
  if (!GetLoid(&gio, loid)) return;
  if (location.IsDeleted(loid)) return rt::Destroy(&gio.object());
  if (gio.loid().empty()) gio.SetLOID(loid);
  if (gio.loid() != loid)
    return LOG::ErrorF("Level_Dungeon: object {0} already has loid {1}. new loid {2}. location {3}", gio.itemID(),
                       gio.loid(), loid, LocationID());

  // Doors and key holders were added during generation and exist by now, so for them only the slot
  // is noted.
  if (!location.Exist(loid)) {
    if (gio.gameItem())
      return LOG::ErrorF("Level_Dungeon: object {0} already has game item. location {1}", gio.itemID(), LocationID());
    auto item = gameitem::GameItemManager::CreateGameItem(gio.itemID());
    if (!item)
      return LOG::ErrorF("Level_Dungeon: unable to create game item {0}. location {1}", gio.itemID(), LocationID());

    location::LocationObjectParams params;
    // The slot's parameters come first, and the object's own count only if the slot gave none. The
    // two are never merged.
    for (const rt::SceneObject* source : {gio.object().parent(), &gio.object()})
      if (params.paramCount() == 0) gameobject::GameItemLocationParams::ApplyGameInstanceParams(source, &params);
    location.AddRuntimeObject(item, game::Transformation(gio.transform()), params.paramCount() > 0 ? &params : nullptr,
                              loid);
    // The whole hierarchy counts here: an object below a parent that is switched off is also
    // recorded as inactive.
    if (!gio.object().activeInHierarchy()) location.SetObjectState_Active(loid, false);
  }
  m_parents[loid] = gio.transform().parent();
}

// Moves the location objects below their slots. Objects that were added during play have no slot: heroes, drops,
// graves, spawned creatures.
void Level_Dungeon::SetParents() const {
  // Searches the whole scene and not just the dungeon, because objects that aren't below their
  // slots yet must be found too.
  for (GameItemObject* gio : vald::engine::EngineTools::GetAllObjects<GameItemObject>()) {
    // Ids built from a room and a slot contain a colon, as in "3:chest", so a missing slot is an
    // error for those. Other objects without a slot stay where they are.
    if (const auto* slot = m_parents.Get(gio->loid())) gio->transform().SetParent(slot->get());
    else if (gio->loid().find(':') != std::string::npos)
      LOG::ErrorF("parent not found for LOID={0}  name={1}", gio->loid(), gio->name());
  }
}

// --- Parameters of behaviour trees, which slots give their creatures

void Level_Dungeon::CollectBTParams() {
  // Parameters are filed under the slot's id, which is also the creature's loid. Those that aren't
  // on a slot are left out.
  m_btParams.clear();
  for (BehaviorTreeParams* params : m_dungeon.root->GetAllInChildren<BehaviorTreeParams>())
    if (auto* slot = params->Get<DungeonGameItemUID>(); slot && !slot->id().empty())
      m_btParams[slot->id()] = params->_Params;
}

// Hands the collected parameters to the creatures with matching loids, then drops the rest, so a
// creature spawned later gets none from here.
void Level_Dungeon::SetEnemyBTParams() {
  for (auto* enemy : m_dungeon.root->GetAllInChildren<gameobject::Enemy_BT>())
    if (const auto* params = m_btParams.Get(enemy->loid())) enemy->SetAdditionalBTParams(*params);
  m_btParams.clear();
}

}  // namespace rpg
