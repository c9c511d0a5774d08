#pragma once

#include "game/location/interactable.h"

namespace rpg::ev {
struct M2A_DialogAvailable;
}

// The small kinds of interaction objects. The larger families are in explosives.h, state_machines.h, triggers.h and
// train.h.
namespace rpg::location {

// --- Kinds without rules of their own: only the scene and the game's handlers tell them apart

class Interactable_Torch final : public Interactable {
  RPG_BEHAVIOR(Interactable_Torch, Interactable, iTorch)
};

class Interactable_Shop final : public UnsavedInteractable {
  RPG_BEHAVIOR(Interactable_Shop, Interactable, iShop)
};

class Interactable_Storage final : public UnsavedInteractable {
  RPG_BEHAVIOR(Interactable_Storage, Interactable, iStorage)
};

class Interactable_Movable final : public UnsavedInteractable {
  RPG_BEHAVIOR(Interactable_Movable, Interactable, iMovable)
};

class Interactable_LocationDoor final : public UnsavedInteractable {
  RPG_BEHAVIOR(Interactable_LocationDoor, Interactable, iLocationDoor)
};

class Interactable_Transportable : public UnsavedInteractable {
  RPG_BEHAVIOR(Interactable_Transportable, Interactable, iTransportable)
};

// --- Kinds that can be used once

class Interactable_OneTime : public Interactable {
  RPG_BEHAVIOR(Interactable_OneTime, Interactable, iOneTime)
 public:
  bool availableForInteraction() const override { return !interacted(); }

 protected:
  void CompleteInteraction(Interaction& i) override;
};

class Interactable_Heal final : public Interactable_OneTime {
  RPG_BEHAVIOR(Interactable_Heal, Interactable_OneTime, iHeal)
  void CompleteInteraction(Interaction& i) override;
};

// A tomb. Gives its drop, or spawns a creature instead.
class Interactable_Tomb final : public Interactable_OneTime {
  RPG_BEHAVIOR(Interactable_Tomb, Interactable_OneTime, iTomb)
 public:
  std::string spawnType;  // a spawn id
  float spawnProb = 0;
  game::Position spawnPoint;  // saved, but not used

  bool needSave() const override { return Behavior::needSave() || (!spawnType.empty() && spawnProb > 0); }

 private:
  void CompleteInteraction(Interaction& i) override;
};

// --- The others

// A character. Available while a quest has something for it to say.
class Interactable_NPC final : public Interactable {
  RPG_BEHAVIOR(Interactable_NPC, Interactable, iNPC)
 public:
  bool available = false;

  bool availableForInteraction() const override { return available; }
  bool changed() const override { return interacted() || available; }

 private:
  void OnInit(ILocationObjectParams* params) override;
  void OnDialogAvailable(const ev::M2A_DialogAvailable& e);
};

// Heals the health that a hero lacks (the parameter of the request), by the definition's value per second.
class Interactable_HealingPoint final : public Interactable {
  RPG_BEHAVIOR(Interactable_HealingPoint, Interactable, iHealingPoint)
 public:
  bool needUpdate() const override { return true; }
  bool allowMultipleInteractions() const override { return true; }

 private:
  void StartInteraction(Interaction& i) override;
  void OnUpdate(float, Interaction& i) override { SentHeal(false, i); }
  void CompleteInteraction(Interaction& i) override;
  void SentHeal(bool final, Interaction& i) const;
};

}  // namespace rpg::location
