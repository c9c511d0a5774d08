#include "levels/plans/location_record.h"

#include "data/game_item_manager.h"
#include "data/game_param_manager.h"
#include "data/plain_items.h"
#include "foundation/record_json.h"
#include "game/location/interaction_kinds.h"
#include "game/location/location.h"
#include "game/location/markers.h"
#include "game/location/state_machines.h"
#include "game/location/triggers.h"
#include "levels/level_base.h"
#include "levels/plans/placement.h"
#include "runtime/core/log.h"
#include "runtime/scene/scene_object.h"
#include "stage/game_item_object.h"
#include "stage/scene_uid.h"

namespace rpg::plans {

using game::Transformation;
using gameitem::GameItemManager;
using namespace location;

namespace {

void Require(bool holds, const std::string& otherwise) {
  if (!holds) throw std::runtime_error(otherwise);
}

bool IsDropGroup(std::string_view id) {
  return std::ranges::any_of(GameParamManager::GetDrops(), [&](auto& group) { return group.front().id == id; });
}

bool IsSpawn(std::string_view id) {
  rt::Json all = rt::Resources::ReadJson("Core/Spawns.json");
  return all.Get("spawns") && all.Get("spawns")->Get(id);
}

// The record holds only the item's id: the game that reads it gives equipment an instance id.
std::shared_ptr<gameitem::GameItem> ItemOnGround(const std::string& id) {
  auto isIt = [&](auto& item) { return item->itemID() == id; };
  Require(std::ranges::any_of(GameItemManager::GetAllGameItems(), isIt), fmt::format("there is no item {:?}", id));
  return std::make_shared<gameitem::LocObject>(id);
}

// Checks a switch's state here: the switch itself knows its positions only during the game.
bool IsPosition(const std::string& state, int positions) {
  int number = std::atoi(state.c_str());
  return std::to_string(number) == state && number >= 0 && number < positions;
}

void Begin(Behavior& behavior, const gameitem::GameItem& item, const Placement& how) {
  Require(how.drop.empty() || IsDropGroup(how.drop), "there is no drop group " + how.drop);
  behavior.drop = how.drop;
  behavior.hidden = how.hidden;
  behavior.omitRegeneration = !how.regrows;

  if (auto* machine = behavior.asSM()) {
    bool isSwitch = behavior.behaviorType() == BehaviorType::iSwitch;
    std::string state = !how.state.empty() ? how.state : isSwitch ? "0" : "closed";
    Require(isSwitch ? IsPosition(state, int(item.asInteractable()->value())) : machine->IsValidState(state),
            "it has no state " + state);
    machine->SetInitialState(state);
  } else {
    Require(how.state.empty(), "it has no states");
  }

  if (auto* exit = behavior.asExit()) {
    exit->location = how.location;
    exit->enter = how.enter;
    exit->locationComplete = how.complete;
  } else {
    Require(how.location.empty() && how.enter.empty() && !how.complete, "it is no exit");
  }

  Require(how.spawn.empty() || IsSpawn(how.spawn), "there is no spawn " + how.spawn);
  if (auto* point = behavior.asSpawn()) {
    point->spawnID = how.spawn;
    point->spawnType = how.special ? Spawn::SpawnType::Special : Spawn::SpawnType::Level;
  } else if (auto* tomb = behavior.asTomb()) {
    tomb->spawnType = how.spawn;
    tomb->spawnProb = how.chance;
  } else {
    Require(how.spawn.empty(), "nobody can come from it");
  }

  if (auto* drop = behavior.asDrop()) {
    Require(how.amount > 0, "the amount must be 1 or more");
    drop->SetDrop(ItemOnGround(how.dropItem), how.amount, false);
  } else {
    Require(how.dropItem.empty(), "it is no drop");
  }
}

void Add(Location& record, rt::SceneObject& object, const std::string& loid) {
  auto* bound = object.Get<gameobject::GameItemObject>();
  auto item = bound ? GameItemManager::CreateGameItem(bound->itemID()) : nullptr;
  Require(item != nullptr, loid + " has no item");
  auto made = std::make_shared<LocationObject>(item, Transformation(object.transform()));
  made->SetActive(object.activeSelf());
  Require(record.objects.Add(loid, made), "the id " + loid + " is taken");
  if (!made->behavior()) return;
  Placement plain, *how = object.Get<Placement>();
  Begin(*made->behavior(), *item, how ? *how : plain);
}

void AddStarts(Location& record, const std::vector<StartPoint*>& starts) {
  for (StartPoint* start : starts)
    record.startPositions.push_back(std::make_shared<Transformation>(start->transform()));
  record.startPosition = record.startPositions.front();
  if (starts.size() > 1) return;
  record.startPositions.clear();
  const rt::Transform& only = starts.front()->transform();
  for (rt::Vec3 aside : {rt::Vec3{-1, 0, 1}, {1, 0, 1}, {-1, 0, -1}, {1, 0, -1}})
    record.startPositions.push_back(std::make_shared<Transformation>(only.position() + aside * 0.55f, only.rotation()));
}

}  // namespace

std::string RecordOf(rt::SceneObject& scene,
                     const std::function<void(const rt::SceneObject& where, std::string_view what)>& mistake) {
  Location record;
  for (rt::Transform* top : scene.transform().children())
    for (SceneUID* uid : top->object().GetAllInChildren<SceneUID>()) try {
        if (uid->isValid()) Add(record, uid->object(), uid->sceneUID());
      } catch (const std::runtime_error& error) {
        mistake(top->object(), error.what());
      }

  if (auto starts = scene.GetAllInChildren<StartPoint>(); !starts.empty()) AddStarts(record, starts);
  else mistake(scene, "there is no start");
  if (auto levels = scene.GetAllInChildren<LevelBase>(); levels.size() == 1)
    record.deathOnFall = levels[0]->deathOnFall();
  else mistake(scene, "\"level\" needs one level component");
  return vald::ToJSON(record);
}

}  // namespace rpg::plans
