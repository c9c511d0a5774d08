#pragma once

#include "game/location/interactable.h"

namespace rpg::ev {
struct A2A_Dig;
struct M2A_OnTriggerEnter;
struct M2A_OnTriggerExit;
}  // namespace rpg::ev

namespace rpg::location {

// A zone that knows what is inside: the scene reports each crossing with M2A_OnTriggerEnter and M2A_OnTriggerExit.
class Interactable_Trigger : public Interactable {
  RPG_BEHAVIOR(Interactable_Trigger, Interactable, iTrigger)
 public:
  rt::OrderedMap<std::string, std::string> triggerObjects;  // loid -> item id

  bool InTrigger(std::string_view objectID) const { return !objectID.empty() && triggerObjects.contains(objectID); }
  bool InTriggerItemType(std::string_view itemID) const;
  bool InTrigger(const std::function<bool(const std::string& loid)>& matches) const;  // false for an empty function
  void RemoveFromTrigger(std::string_view objectID) { triggerObjects.erase(objectID); }
  void OnObjectGone(std::string_view loid) override;

  bool availableForInteraction() const override { return false; }
  bool changed() const override { return interacted() || !triggerObjects.empty(); }

 protected:
  void OnInit(ILocationObjectParams* params) override;
  virtual void OnTrigger(std::string_view /*loid*/, std::string_view /*itemID*/, bool /*inTrigger*/) {}

 private:
  void OnEnter(const ev::M2A_OnTriggerEnter& e);
  void OnExit(const ev::M2A_OnTriggerExit& e);
};

// When a location is loaded, things that were carried away go back to their first place, but not those that lie on a
// platform (location_repairs.h).
class Interactable_Platform final : public Interactable_Trigger {
  RPG_BEHAVIOR(Interactable_Platform, Interactable_Trigger, iPlatform)
};

// A buried treasure. It is found by a hero who digs inside its zone.
class Interactable_Treasure final : public Interactable_Trigger {
  RPG_BEHAVIOR(Interactable_Treasure, Interactable_Trigger, iTreasure)
 public:
  bool digged() const { return interacted(); }

 private:
  void OnInit(ILocationObjectParams* params) override;
  void OnDig(const ev::A2A_Dig& e);
};

// An exit. When a hero walks in, it sends S2S_ExitLocation.
class Interactable_Exit final : public Interactable_Trigger {
  RPG_BEHAVIOR(Interactable_Exit, Interactable_Trigger, iExit)
 public:
  std::string location;  // empty: the world map
  std::string enter;
  bool locationComplete = false;

  bool needSave() const override { return Behavior::needSave() || !location.empty() || locationComplete; }

 private:
  void OnInit(ILocationObjectParams* params) override;
  void OnTrigger(std::string_view loid, std::string_view itemID, bool inTrigger) override;
};

}  // namespace rpg::location
