#pragma once

#include "data/geometry.h"
#include "data/kinds.h"
#include "game/events/tq_event_type.h"
#include "game/location/location_object_params.h"

// RT_CLASS for a behaviour, with its BehaviorType.
#define RPG_BEHAVIOR(C, BASE, TYPE)                  \
  RT_CLASS(C, BASE)                                  \
 public:                                             \
  BehaviorType behaviorType() const override {       \
    return BehaviorType::TYPE;                       \
  }                                                  \
  std::shared_ptr<Behavior> Clone() const override { \
    return std::make_shared<C>(*this);               \
  }                                                  \
                                                     \
 private:

namespace rpg::gameitem {
class GameItem;
}

namespace rpg::location {

class Drop;
class Enemy;
class HP;
class IInteractable;
class Interactable;
class Interactable_Bomb;
class Interactable_Door;
class Interactable_Exit;
class Interactable_Explosion;
class Interactable_Movable;
class Interactable_StateMachine;
class Interactable_Tomb;
class Interactable_Transportable;
class Interactable_Trigger;
class LocationObject;
class Pet;
class Spawn;

// clang-format off
enum class BehaviorType {
  None, HP, Enemy, Spawn, Hero, Drop, Dummy, Pet,
  Interactable = 100, iOneTime, iNPC, iTorch, iHeal, iTransportable, iBomb, iMovable, iShop, iStateMachine,
  iGate = 110, iDoor, iSwitch, iTrigger, iExit, iTreasure, iHealingPoint, iStorage, iLocationDoor, iTomb,
  iPlatform = 120, iExplosion, iCage, iTrain,
};
// clang-format on

// The rules and the state of one kind of location object. A behaviour changes only itself; everything else it causes by
// events.
class Behavior : public rt::Object, public std::enable_shared_from_this<Behavior> {
  RT_CLASS(Behavior, rt::Object)
 public:
  std::string drop;               // the drop group that the object drops when it is destroyed or used
  bool hidden = false;            // not shown on the map
  bool omitRegeneration = false;  // doesn't grow back

  void Init(LocationObject& me, ILocationObjectParams* params);  // called once, when the object comes onto a location
  void Deinit();
  LocationObject* me() const;
  // Another object was deleted or hidden: ends everything that concerns it.
  virtual void OnObjectGone(std::string_view /*loid*/) {}

  virtual BehaviorType behaviorType() const = 0;
  virtual bool changed() const { return false; }  // whether the state differs from the location's record
  // Whether the state differs from that of a new object.
  virtual bool needSave() const { return changed() || !drop.empty() || hidden || omitRegeneration; }
  virtual std::shared_ptr<Behavior> Clone() const = 0;

  // Casts; null if it has another class.
  Drop* asDrop();
  Enemy* asEnemy();
  HP* asHP();
  Pet* asPet();
  Spawn* asSpawn();
  IInteractable* asInteractable();
  Interactable* asInteractable2();
  Interactable_Bomb* asBomb();
  Interactable_Door* asDoor();
  Interactable_Exit* asExit();
  Interactable_Explosion* asExplosion();
  Interactable_Movable* asMovable();
  Interactable_StateMachine* asSM();
  Interactable_Tomb* asTomb();
  Interactable_Transportable* asTransportable();
  Interactable_Trigger* asTrigger();

 protected:
  virtual void OnInit(ILocationObjectParams*) {}
  virtual void OnDeinit();  // ends the behaviour's subscriptions

  // Data of its object
  const std::string& loid() const;
  game::Position position() const;
  // The item's data. If a record has an item of another type, or one that the data tables lack, all numbers are 0.
  template <class T>
  std::shared_ptr<T> Definition() const {
    auto definition = std::dynamic_pointer_cast<T>(gameItem());
    return definition ? definition : std::make_shared<T>();
  }

  void SendDrop(std::string_view dropID, game::Position position) const;                   // does nothing without an id
  void SendSpawn(std::string_view spawnID, int heroLevel, game::Position position) const;  // faces a random direction

 private:
  friend class LocationObject;
  using rt::Object::alive;  // hidden: it could be confused with ITarget::alive
  const std::shared_ptr<gameitem::GameItem>& gameItem() const;

  rt::Ref<LocationObject> m_me;
};

// Something that can be hit.
class ITarget {
 public:
  virtual bool alive() const = 0;
  virtual float health() const = 0;
  virtual float maxHealth() const = 0;
  virtual float radius() const = 0;
  virtual bool stationary() const = 0;            // the target never moves
  virtual bool guarded() const { return false; }  // the heroes defend it, and can't damage it

  // The damage that gets through. The attacker's transform may be null.
  virtual float CalculateReceivedDamage(float damage, game::DamageType damageType,
                                        game::ITransformation* attackerTransform, float& blockedDamage) const = 0;
  virtual void OnDamage(float damage, game::DamageType damageType) = 0;  // applies the damage that got through
  virtual void OnFreeze(float /*duration*/) {}  // nothing to do here: only the scene objects freeze

 protected:
  ~ITarget() = default;
};

class IFreezer {
 public:
  virtual float GetFreezeDuration() const = 0;

 protected:
  ~IFreezer() = default;
};

// Marks the objects that can use interaction objects.
class IActor {
 protected:
  virtual ~IActor() = default;
};

class IInteractable {
 public:
  virtual bool instant() const = 0;
  virtual void Interact(std::string_view actorLOID, rt::Value param = {}) = 0;
  virtual void StopInteraction(std::string_view actorLOID) = 0;

 protected:
  ~IInteractable() = default;
};

class IUpdatable {
 public:
  virtual bool needUpdate() const = 0;  // asked once, after Init
  virtual void Update(float dt) = 0;

 protected:
  ~IUpdatable() = default;
};

}  // namespace rpg::location
