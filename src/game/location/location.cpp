#include "game/location/location.h"

#include "data/game_item.h"
#include "foundation/log.h"
#include "game/identifiers.h"
#include "game/location/markers.h"
#include "game/location/object_makers.h"
#include "game/location/targets.h"
#include "game/location/triggers.h"

RT_DESCRIBE(rpg::location::LocationState) {
  type.stored("deletedObjects", &LocationState::deletedObjects)
      .stored("objects", &LocationState::objects)
      .stored("customData", &LocationState::customData)
      .stored("wounded", &LocationState::wounded, {})
      .stored("damageTaken", &LocationState::damageTaken, {})
      .afterRead(&LocationState::AfterRead);
}

RT_DESCRIBE(rpg::location::LocationInfo) {
  type.stored("secretCount", &LocationInfo::secretCount);
}

RT_DESCRIBE(rpg::location::Location) {
  type.stored("objects", &Location::objects)
      .stored("startPosition", &Location::startPosition)
      .stored("startPositions", &Location::startPositions)
      .stored("deathOnFall", &Location::deathOnFall)
      .afterRead(&Location::AfterRead);
}

namespace rpg::location {

namespace {

// Removes null records, and records without a loid: a file may contain them.
void RemoveInvalidObjects(LocationObjects& objects) {
  objects.EraseIf([](const auto& entry) { return entry.first.empty() || !entry.second; });
}

}  // namespace

// Limits the objects that a save can add: each is a few bytes there, but a full scene object here. A dungeon needs some
// dozens of each kind; the rest is headroom for drops.
void LocationState::AfterRead() {
  // The number of objects in one square metre: the physics' work grows with the square of a heap. Honest players can
  // pile up 20 logs.
  constexpr int kMaxPerSquareMetre = 20;
  RemoveInvalidObjects(objects);
  MigrateGuestDrops();
  int things = 1200, moving = 150;
  std::map<std::pair<float, float>, int> countPerSquareMetre;
  // If there are too many objects, removes items that guests have dropped before all others.
  auto tooMany = std::ranges::count_if(objects, [](const auto& entry) { return entry.second->runtime(); }) - things;
  objects.EraseIf([&](const auto& entry) {
    const auto* drop = entry.second->template behaviorAs<Drop>();
    return drop && !MakerOf(entry.first).empty() && tooMany-- > 0;
  });
  objects.EraseIf([&](const auto& entry) {
    if (!entry.second->runtime()) return false;
    const auto& item = entry.second->gameItem();
    if (!item) return true;  // nothing could show it: the item is unknown, or was never there
    using enum gameitem::GameItem::Type;
    const game::Position& at = entry.second->transform().position;
    if (item->gameItemType() == Interactable &&
        ++countPerSquareMetre[{std::floor(at.x), std::floor(at.z)}] > kMaxPerSquareMetre)
      return true;
    return --(item->gameItemType() == Enemy || item->gameItemType() == Pet ? moving : things) < 0;
  });
  if (things < 0 || moving < 0) vald::LOG::Error("LocationState: too many objects, the last are left out");
}

// In earlier versions a guest could give what he dropped any loid, even that of a friend's hero, who could then not
// enter the location.
void LocationState::MigrateGuestDrops() {
  for (auto& [loid, object] : std::exchange(objects, {})) {
    auto* drop = object->behaviorAs<Drop>();
    const std::string guest = drop ? std::exchange(drop->formerGuest, {}) : "";
    objects[guest.empty() ? loid : NewLoidMadeBy(guest)] = object;
  }
}

std::string LocationInfo::GetLocationInfoPath(std::string_view locationID) {
  return fmt::format("Locations/{}.info", locationID);
}

Location::Location() = default;

void Location::AfterRead() {
  RemoveInvalidObjects(objects);
}

void Location::Init(std::string_view locationID, const LocationState* state) {
  m_locationID = locationID;
  if (state) {
    m_deleted = state->deletedObjects;
    std::unordered_set<std::string_view> deleted(m_deleted.begin(), m_deleted.end());
    objects.EraseIf([&](const auto& entry) { return deleted.contains(entry.first); });

    for (const auto& [loid, saved] : state->objects) {
      LocationObject* object = Find(loid);
      if (object && (object->gameItem() || !saved->behavior())) object->ApplyChanges(*saved);
      else if (saved->runtime()) objects[loid] = saved->Clone();
      else if (!deleted.contains(loid)) m_changesOfMissing[loid] = saved;
    }
  }
  for (const auto& [loid, object] : objects) InitObject(*object, loid, nullptr);
  if (!state) return;
  for (const auto& [loid, left] : state->wounded)
    if (auto* target = GetBehavior<ITarget>(loid))
      if (float damage = target->health() - left * target->maxHealth(); damage > 0) target->OnDamage(damage, {});
  for (const auto& [loid, damage] : state->damageTaken)
    if (auto* creature = GetBehavior<Creature>(loid)) creature->damageTaken = damage;
}

void Location::InitObject(LocationObject& object, std::string_view loid, ILocationObjectParams* params) {
  object.m_loid = loid;
  if (object.behavior()) object.behavior()->Init(object, params);
  auto* updatable = object.behaviorAs<IUpdatable>();
  if (updatable && updatable->needUpdate()) m_updatables.push_back(updatable);
}

void Location::Update(float dt) {
  m_ended.clear();
  for (IUpdatable* updatable : m_updatables) updatable->Update(dt);
}

std::shared_ptr<LocationState> Location::GetState(const Location* initialState,
                                                  std::span<const std::string> excludedHeroes) const {
  if (!initialState) return nullptr;
  auto state = std::make_shared<LocationState>();
  state->deletedObjects = m_deleted;
  for (auto [loid, object] : objects) {
    if (object->behaviorAs<Interactable_Trigger>()) {
      object = object->Clone();
      for (const std::string& id : excludedHeroes) object->behavior()->asTrigger()->RemoveFromTrigger(id);
    }
    if (auto changes = object->GetChanges(initialState->Find(loid))) state->objects[loid] = std::move(changes);
  }
  for (const auto& [loid, changes] : m_changesOfMissing) {
    changes->m_isChanges = true;  // so that the state of its behaviour is saved, too
    state->objects.Add(loid, changes);
  }
  return state;
}

void Location::AddDamagedTargets(LocationState& state) const {
  for (const auto& [loid, object] : objects) {
    auto* target = object->behaviorAs<ITarget>();
    if (target && target->health() < target->maxHealth() && !object->behaviorAs<Hero>())
      state.wounded[loid] = target->health() / target->maxHealth();
    if (auto* creature = object->behaviorAs<Creature>(); creature && creature->damageTaken > 0)
      state.damageTaken[loid] = creature->damageTaken;
  }
}

LocationObject* Location::Find(std::string_view loid) const {
  const auto* object = objects.Get(loid);
  return object ? object->get() : nullptr;
}

bool Location::IsDeleted(std::string_view loid) const {
  return std::ranges::find(m_deleted, loid) != m_deleted.end();
}

std::vector<ILocationObject*> Location::GetAllLocationObjects() const {
  std::vector<ILocationObject*> all;
  all.reserve(objects.size());
  for (const auto& entry : objects) all.push_back(entry.second.get());
  return all;
}

void Location::ForEach(const std::function<void(ILocationObject&)>& action) const {
  for (ILocationObject* object : GetAllLocationObjects())
    if (object->alive()) action(*object);
}

ILocationObject* Location::AddRuntimeObject(std::shared_ptr<gameitem::GameItem> gameItem, game::ITransformation& place,
                                            ILocationObjectParams* params, std::string_view loid) {
  if (!gameItem) return nullptr;
  std::string id(loid);
  if (id.empty()) id = gameItem->instance() ? gameItem->instanceID() : game::UniqueIDGenerator::GenerateID();

  if (LocationObject* present = Find(id)) {
    if (gameitem::GameItem::Same(present->gameItem(), gameItem)) return present;
    vald::LOG::ErrorF("Location {0}:already contains loid={1} with different object {2}. new object {3}", m_locationID,
                      id, present->gameItem() ? present->gameItem()->itemID() : "null", gameItem->itemID());
    return nullptr;
  }

  auto object = std::make_shared<LocationObject>(std::move(gameItem), place);
  object->m_runtime = true;
  InitObject(*object, id, params);
  objects[id] = object;
  std::erase(m_deleted, id);
  return object.get();
}

void Location::DeleteObject(std::string_view loid) {
  LocationObject* object = Find(loid);
  if (!object)
    return vald::LOG::ErrorF("Location {0}:location does not contain object with loid {1}", m_locationID, loid);

  if (!object->runtime() && !IsDeleted(loid)) m_deleted.emplace_back(loid);
  std::erase(m_updatables, object->behaviorAs<IUpdatable>());
  object->End();
  m_ended.push_back(objects[loid]);
  objects.erase(loid);
  OnObjectGone(*object);
}

void Location::OnObjectGone(const LocationObject& gone) {
  for (const auto& [loid, object] : objects)
    if (object->behavior()) object->behavior()->OnObjectGone(gone.loid());
}

void Location::SetObjectState_Active(std::string_view loid, bool active) {
  LocationObject* object = Find(loid);
  if (!object) return;
  object->SetActive(active);
  if (!active) OnObjectGone(*object);
}

void Location::SetObjectState_Transform(std::string_view loid, game::ITransformation& t) {
  if (LocationObject* object = Find(loid)) object->SetTransform(t);
}

}  // namespace rpg::location
