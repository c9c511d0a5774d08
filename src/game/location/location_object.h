#pragma once

#include "game/location/behavior.h"

namespace rpg::location {

// One thing on a location: what it is, where it stands, and its behaviour. In a saved state it may be a change record,
// which has only what differs from the location's own record.
class LocationObject final : public rt::Object {
  RT_CLASS(LocationObject, rt::Object)
 public:
  // Metres along x or z. An object that is farther than this from its first position has moved. For its height,
  // SAME_HEIGHT_DELTA counts.
  static constexpr float SAME_POSITION_DELTA = 0.01f;
  static constexpr float SAME_HEIGHT_DELTA = 0.3f;  // metres

  LocationObject() = default;
  LocationObject(std::shared_ptr<gameitem::GameItem> gameItem, game::ITransformation& transform);

  const std::string& loid() const { return m_loid; }  // location object id, and the receiver id of its events
  const std::shared_ptr<gameitem::GameItem>& gameItem() const { return m_gameItem; }
  void SetGameItem(std::shared_ptr<gameitem::GameItem> gi);  // with a new behaviour of the item's kind

  Behavior* behavior() const { return m_behavior.get(); }
  BehaviorType behaviorType() const { return m_behavior ? m_behavior->behaviorType() : BehaviorType::None; }
  template <class T>
  T* behaviorAs() const {
    return dynamic_cast<T*>(behavior());
  }

  game::ITransformation& transform() const;  // the origin if the object has no transform
  bool hasTransform() const { return m_transform != nullptr; }
  void SetTransform(game::ITransformation& transform);
  void ClearTransform() { m_transform = nullptr; }

  bool active() const { return !m_inactive; }
  void SetActive(bool active) { m_inactive = !active; }
  bool runtime() const { return m_runtime; }  // added during play
  bool isChanges() const { return m_isChanges; }

  void ApplyChanges(const LocationObject& saved);
  // A copy of what a save needs, or null if nothing has changed. `initial` may be null.
  std::shared_ptr<LocationObject> GetChanges(const LocationObject* initial) const;

 private:
  friend class Location;
  std::shared_ptr<LocationObject> Clone() const;
  bool HasMovedFrom(const LocationObject& initial) const;
  void End();
  void _OnSerializing();
  void _OnDeserialized();

  std::string m_loid;
  std::shared_ptr<gameitem::GameItem> m_gameItem;
  std::shared_ptr<game::Transformation> m_transform;
  std::shared_ptr<Behavior> m_behavior;
  bool m_inactive = false;
  bool m_runtime = false;
  bool m_isChanges = false;

  // Used only while saving and loading. The three most frequent behaviours have members of their own: so no class name
  // is saved for them.
  std::shared_ptr<gameitem::GameItem> m_storedItem;
  std::string m_storedItemID;
  std::shared_ptr<HP> m_storedHP;
  std::shared_ptr<Enemy> m_storedEnemy;
  std::shared_ptr<Spawn> m_storedSpawn;
  std::shared_ptr<Behavior> m_storedBehavior;
};

// An object for reading only, but its behaviour can be changed.
using ILocationObject = const LocationObject;

}  // namespace rpg::location
