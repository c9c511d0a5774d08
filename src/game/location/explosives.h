#pragma once

#include "game/location/interaction_kinds.h"

namespace rpg::ev {
struct M2A_DroppedFromHand;
struct M2A_TakenToHand;
}  // namespace rpg::ev

namespace rpg::location {

// What can be carried, and goes off when its health is used up: M2M_Explode. The blast itself is the scene's.
class Explosive : public InteractableTarget<Interactable_Transportable> {
 public:
  bool exploded() const { return m_exploded; }
  bool availableForInteraction() const override { return !m_exploded; }
  bool changed() const override { return true; }
  bool needSave() const override { return true; }

  void OnDamage(float damage, game::DamageType damageType) override;

 protected:
  void OnInit(ILocationObjectParams* params) override;
  virtual void Explode() = 0;
  void GoOff(std::string_view dropperID);

  bool m_exploded = false;
};

// Its fuse burns while it lies where a hand has put it. Only fire and other explosions hurt it.
class Interactable_Bomb final : public Explosive {
  RPG_BEHAVIOR(Interactable_Bomb, Interactable_Transportable, iBomb)
 public:
  float timeToExplode = 0;
  bool dropped = false;
  std::string dropperID;  // the hero who took it out of the backpack, or has put it down since

  bool burns() const { return dropped && !m_exploded; }
  void Explode() override;
  bool needUpdate() const override { return true; }
  void Update(float dt) override;
  float CalculateReceivedDamage(float damage, game::DamageType damageType, game::ITransformation* attackerTransform,
                                float& blockedDamage) const override;

 private:
  void OnInit(ILocationObjectParams* params) override;
  void OnDroppedFromHand(const ev::M2A_DroppedFromHand& e);
  void OnTakenToHand(const ev::M2A_TakenToHand& e);
};

// A powder keg: everything hurts it.
class Interactable_Explosion final : public Explosive {
  RPG_BEHAVIOR(Interactable_Explosion, Interactable_Transportable, iExplosion)
 public:
  float CalculateReceivedDamage(float damage, game::DamageType damageType, game::ITransformation* attackerTransform,
                                float& blockedDamage) const override;

 private:
  void Explode() override { GoOff({}); }
};

}  // namespace rpg::location
