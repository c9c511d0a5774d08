/*
 * Gives the slots of a generated dungeon their ids, and fills those for doors and keys. A slot's
 * id is built from its room's number, which comes from Level_Dungeon's counter. When a key is
 * assigned, DungeonDoor and DungeonKeySpawn add an object to the location unless it exists or was
 * destroyed, then show it in the slot. The id thus decides whether an object is new, restored or
 * gone.
 */
#include "levels/dungeon/dungeon_slots.h"

#include "data/game_item_manager.h"
#include "foundation/log.h"
#include "game/game.h"
#include "game/location/location.h"
#include "game/location/location_object_params.h"
#include "levels/dungeon/level_dungeon.h"
#include "runtime/scene/world.h"
#include "shell/app.h"
#include "stage/game_item_object.h"

RT_DESCRIBE(rpg::DungeonTile) {
  RT_EDITOR(_StartPoints, _StartPoint);
  RT_CALL(Broadcast);
}
RT_DESCRIBE(rpg::DungeonGameItemUID) {
  RT_EDITOR(m_id);
}
RT_DESCRIBE(rpg::DungeonGameItemUIDOverride) {
  RT_EDITOR(_ID);
  RT_CALL(Override);
}
RT_DESCRIBE_NESTED(rpg::DungeonDoor, Door) {
  RT_EDITOR(_Key, _Door);
}
RT_DESCRIBE(rpg::DungeonDoor) {
  RT_EDITOR(_Doors);
}
RT_DESCRIBE_NESTED(rpg::DungeonKeyToDrop, KeyToDrop) {
  RT_EDITOR(_Key, _Drop);
}
RT_DESCRIBE(rpg::DungeonKeyToDrop) {
  RT_EDITOR(_KeyToDrop);
}
RT_DESCRIBE(rpg::DungeonKeySpawn) {
  RT_EDITOR(_GameItemID, _KeyToDrop);
}

namespace rpg {

using gameitem::GameItemManager;

namespace {

// Whether a generated object was destroyed earlier. Saves don't list destroyed objects: they just lack them.
bool IsGone(const std::string& loid) {
  const game::Game& game = *App::game();
  // Without a save, a missing object may just not have been created yet, so then only the first
  // test counts.
  return game.location()->IsDeleted(loid) || (game.hasCurrentLocationSave() && !game.location()->Exist(loid));
}

// Creates a location object's scene object in its slot. False if `object` is null or has no item.
bool Show(location::ILocationObject* object, rt::Transform& slot) {
  if (!object || !object->gameItem()) return false;
  if (rt::SceneObject* made = object->gameItem()->InstantiateGIObject(object->loid(), &object->transform(), false)) {
    made->transform().SetParent(&slot);
    // Without its DungeonProp, the object isn't picked out when Level_Dungeon destroys inactive
    // props.
    if (auto* prop = made->Get<rt::DungeonProp>()) rt::World::current().DestroyImmediate(prop);
  }
  return true;
}

}  // namespace

// --- Ids

const std::string& DungeonTile::id() {
  CheckCreateTileID();
  return m_id;
}

// A room takes its number once, in OnCreate or at the first call of id(), whichever comes first.
// The numbers follow the order of these calls, so that order must stay the same for a given seed.
void DungeonTile::CheckCreateTileID() {
  if (m_id.empty()) m_id = Level_Dungeon::GenerateTileID();
}

void DungeonTile::Broadcast(std::string_view operation) {
  object().Broadcast(operation);
}

rt::Transform* DungeonTile::startPoint() const {
  return _StartPoint.get();
}

std::vector<rt::Ref<rt::Transform>> DungeonTile::startPoints() const {
  // If the first point is set, the list is returned as it is and may hold null entries;
  // Level_Dungeon removes them.
  return !_StartPoints.empty() && _StartPoints.front() ? _StartPoints : std::vector(4, _StartPoint);
}

const std::string& DungeonGameItemUID::id() {
  // Slot "chest" in room 3 gets "3:chest". The result is kept, so an id given by SetID takes
  // precedence, and moving the slot later changes nothing.
  if (!m_uid.empty()) return m_uid;
  auto* tile = object().GetInParents<DungeonTile>();
  return m_uid = tile ? tile->id() + ":" + m_id : m_id;
}

void DungeonGameItemUIDOverride::Override() {
  // The flag is set only once a slot is found; a call without one can be repeated.
  if (auto* slot = Get<DungeonGameItemUID>(); slot && !std::exchange(m_overrided, true)) slot->SetID(_ID);
}

// --- Locks and keys

void DungeonDoor::OnKeyAssigned(const std::string& key) {
  DungeonGameItemUID* slot = Level_Dungeon::GetDGIUID(transform());
  if (!slot) return vald::LOG::ErrorF("DungeonDoor: parent has no DungeonGameItemUID name={0}", name());
  // The door takes over the id of the slot above it, so that both stand for the same location
  // object.
  SetID(slot->id());
  if (IsGone(id())) return;

  location::Location& location = *App::game()->location();
  // The first matching entry wins, because the object exists from then on. A door restored from a
  // save is kept, whatever the entries say.
  for (const Door& door : _Doors)
    if (!location.Exist(id()) && door._Key == key && door._Door)
      location.AddRuntimeObject(GameItemManager::CreateGameItem(door._Door->itemID()),
                                game::Transformation(transform()), nullptr, id());
  Show(location.GetObject(id()), transform());
}

std::string DungeonKeyToDrop::GetDrop(std::string_view key) const {
  std::string drop;
  // An entry with an empty _Drop is passed over, so it doesn't wipe out an earlier one for the
  // same key.
  for (const KeyToDrop& entry : _KeyToDrop)
    if (!key.empty() && entry._Key == key && !entry._Drop.empty()) drop = entry._Drop;
  return drop;
}

void DungeonKeySpawn::SpawnKey(const std::string& key) {
  if (!_KeyToDrop || _GameItemID.empty() || IsGone(id())) return;

  location::Location& location = *App::game()->location();
  // A restored holder keeps the drop it was created with. A new one is made only if the key has a
  // drop; otherwise `spawned` stays false.
  if (!location.Exist(id())) {
    const std::string drop = _KeyToDrop->GetDrop(key);
    auto holder = drop.empty() ? nullptr : GameItemManager::CreateGameItem(_GameItemID);
    if (!holder) return;
    location::LocationObjectParams params;
    params.Set("drop", drop);
    location.AddRuntimeObject(holder, game::Transformation(transform()), &params, id());
  }
  spawned = Show(location.GetObject(id()), transform());
}

}  // namespace rpg
