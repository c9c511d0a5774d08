#include "game/location/location_object.h"

#include "data/game_item_manager.h"
#include "data/plain_items.h"
#include "foundation/log.h"
#include "game/location/explosives.h"
#include "game/location/markers.h"
#include "game/location/state_machines.h"
#include "game/location/targets.h"
#include "game/location/train.h"
#include "game/location/triggers.h"

RT_DESCRIBE(rpg::location::LocationObject) {
  type.stored("ia", &LocationObject::m_inactive)
      .stored("t", &LocationObject::m_transform)
      .stored("gi", &LocationObject::m_storedItem)
      .stored("iid", &LocationObject::m_storedItemID)
      .stored("bhp", &LocationObject::m_storedHP)
      .stored("be", &LocationObject::m_storedEnemy)
      .stored("bs", &LocationObject::m_storedSpawn)
      .stored("b", &LocationObject::m_storedBehavior)
      .stored("rt", &LocationObject::m_runtime)
      .beforeWrite(&LocationObject::_OnSerializing)
      .afterRead(&LocationObject::_OnDeserialized);
}

namespace rpg::location {

namespace {

using gameitem::GameItem;

template <class T>
std::shared_ptr<Behavior> Make() {
  return std::make_shared<T>();
}

struct BehaviorMaker {
  std::string_view name;
  std::shared_ptr<Behavior> (*make)();
};

constexpr BehaviorMaker kMarkerBehaviors[] = {
    {"locobj_drop", Make<Drop>},
    {"locobj_spawn", Make<Spawn>},
    {"locobj_dummy", Make<Dummy>},
};

constexpr BehaviorMaker kInteractableBehaviors[] = {
    {"onetime", Make<Interactable_OneTime>},
    {"npc", Make<Interactable_NPC>},
    {"torch", Make<Interactable_Torch>},
    {"heal", Make<Interactable_Heal>},
    {"transportable", Make<Interactable_Transportable>},
    {"bomb", Make<Interactable_Bomb>},
    {"movable", Make<Interactable_Movable>},
    {"shop", Make<Interactable_Shop>},
    {"statemachine", Make<Interactable_StateMachine>},
    {"gate", Make<Interactable_Gate>},
    {"door", Make<Interactable_Door>},
    {"switch", Make<Interactable_Switch>},
    {"trigger", Make<Interactable_Trigger>},
    {"exit", Make<Interactable_Exit>},
    {"treasure", Make<Interactable_Treasure>},
    {"healing_point", Make<Interactable_HealingPoint>},
    {"storage", Make<Interactable_Storage>},
    {"locationDoor", Make<Interactable_LocationDoor>},
    {"tomb", Make<Interactable_Tomb>},
    {"platform", Make<Interactable_Platform>},
    {"explosion", Make<Interactable_Explosion>},
    {"cage", Make<Interactable_Cage>},
    {"train", Make<Interactable_Train>},
};

std::shared_ptr<Behavior> MakeByName(std::span<const BehaviorMaker> kinds, std::string_view name) {
  auto kind = std::ranges::find(kinds, name, &BehaviorMaker::name);
  return kind == kinds.end() ? nullptr : kind->make();
}

std::shared_ptr<Behavior> MakeBehavior(const GameItem& item) {
  switch (item.gameItemType()) {
    case GameItem::Type::Hero: return Make<Hero>();
    case GameItem::Type::Enemy: return Make<Enemy>();
    case GameItem::Type::HP: return Make<HP>();
    case GameItem::Type::Pet: return Make<Pet>();
    case GameItem::Type::LocObject: return MakeByName(kMarkerBehaviors, item.itemID());
    case GameItem::Type::Interactable: {
      const std::string& type = item.asInteractable()->interactableType();
      if (auto behavior = MakeByName(kInteractableBehaviors, type)) return behavior;
      if (!type.empty()) vald::LOG::ErrorF("{0} has the unknown type \"{1}\"", item.itemID(), type);
      return Make<Interactable>();
    }
    default: return nullptr;
  }
}

// Heroes and their equipment are saved with the heroes, not with the location.
bool IsHeroOrEquipment(const GameItem& item) {
  using enum GameItem::Type;
  GameItem::Type type = item.gameItemType();
  return type == Weapon || type == Hat || type == Shield || type == Hero;
}

}  // namespace

LocationObject::LocationObject(std::shared_ptr<GameItem> gameItem, game::ITransformation& transform)
    : m_transform(transform.Clone()) {
  SetGameItem(std::move(gameItem));
}

void LocationObject::SetGameItem(std::shared_ptr<GameItem> gi) {
  m_gameItem = std::move(gi);
  if (!m_gameItem) return;
  if (auto behavior = MakeBehavior(*m_gameItem)) m_behavior = std::move(behavior);
}

game::ITransformation& LocationObject::transform() const {
  static const game::Transformation origin;
  return m_transform ? *m_transform : origin;
}

void LocationObject::SetTransform(game::ITransformation& transform) {
  if (m_transform) *m_transform = transform;
  else m_transform = transform.Clone();
}

void LocationObject::ApplyChanges(const LocationObject& saved) {
  m_inactive = saved.m_inactive;
  if (saved.m_transform) SetTransform(*saved.m_transform);
  if (saved.m_gameItem && m_gameItem && saved.m_gameItem->gameItemType() == m_gameItem->gameItemType())
    m_gameItem = saved.m_gameItem;
  if (saved.m_behavior && saved.behaviorType() == behaviorType()) m_behavior = saved.m_behavior->Clone();
}

std::shared_ptr<LocationObject> LocationObject::GetChanges(const LocationObject* initial) const {
  if (m_gameItem && IsHeroOrEquipment(*m_gameItem)) return nullptr;
  if (!initial || m_runtime) return Clone();

  bool moved = HasMovedFrom(*initial);
  bool itemChanged = m_gameItem && m_gameItem->changed();
  bool behaviorChanged = m_behavior && m_behavior->changed();
  if (!moved && !itemChanged && !behaviorChanged && m_inactive == initial->m_inactive) return nullptr;

  auto changes = std::make_shared<LocationObject>();
  changes->m_isChanges = true;
  changes->m_loid = m_loid;
  changes->m_inactive = m_inactive;
  if (moved) changes->SetTransform(transform());
  if (itemChanged) changes->m_gameItem = m_gameItem;
  if (behaviorChanged) changes->m_behavior = m_behavior->Clone();
  return changes;
}

std::shared_ptr<LocationObject> LocationObject::Clone() const {
  auto copy = std::make_shared<LocationObject>(*this);
  if (m_transform) copy->m_transform = m_transform->Clone();
  if (m_behavior) copy->m_behavior = m_behavior->Clone();
  return copy;
}

bool LocationObject::HasMovedFrom(const LocationObject& initial) const {
  return !transform().IsSamePositionXZ(initial.transform(), SAME_POSITION_DELTA) ||
         !transform().IsSamePositionY(initial.transform(), SAME_HEIGHT_DELTA);
}

void LocationObject::End() {
  EndLife();
  if (m_behavior) m_behavior->EndLife();
}

void LocationObject::_OnSerializing() {
  auto behavior = m_behavior && (m_isChanges || m_behavior->needSave()) ? m_behavior : nullptr;
  m_storedHP = std::dynamic_pointer_cast<HP>(behavior);
  m_storedEnemy = std::dynamic_pointer_cast<Enemy>(behavior);
  m_storedSpawn = std::dynamic_pointer_cast<Spawn>(behavior);
  m_storedBehavior = m_storedHP || m_storedEnemy || m_storedSpawn ? nullptr : behavior;

  m_storedItem = m_gameItem && (m_isChanges || m_gameItem->needSave()) ? m_gameItem : nullptr;
  m_storedItemID = m_gameItem && !m_storedItem ? m_gameItem->itemID() : "";
}

// A record may come from a dishonest peer, or from another version. So the item decides what kind of behaviour the
// object has; only a change record has a behaviour without an item.
void LocationObject::_OnDeserialized() {
  m_gameItem = m_storedItem ? m_storedItem : gameitem::GameItemManager::CreateGameItem(m_storedItemID);
  // Removes heroes: a valid save has none here.
  if (m_gameItem && m_gameItem->asHero()) m_gameItem = m_storedItem = nullptr;
  if (std::dynamic_pointer_cast<Hero>(m_storedBehavior)) m_storedBehavior = nullptr;
  SetGameItem(m_gameItem);
  for (const std::shared_ptr<Behavior>& stored :
       std::initializer_list<std::shared_ptr<Behavior>>{m_storedSpawn, m_storedEnemy, m_storedHP, m_storedBehavior})
    if (stored && (!m_gameItem || stored->behaviorType() == behaviorType())) m_behavior = stored;
}

}  // namespace rpg::location
