#pragma once

#include "game/location/interaction_kinds.h"

namespace rpg::ev {
struct M2A_DroppedFromHand;
struct M2A_TakenToHand;
}  // namespace rpg::ev

namespace rpg::location {

// Something that can be carried, and explodes when its health is used up (M2M_Explode). The scene object does the
// damage of the explosion.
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
  void TriggerExplosion(std::string_view dropperID);

  bool m_exploded = false;
};

// A bomb. Its fuse burns while it lies where a hero has put it down. Only fire and other explosions damage it.
class Interactable_Bomb final : public Explosive {
  RPG_BEHAVIOR(Interactable_Bomb, Interactable_Transportable, iBomb)
 public:
  float timeToExplode = 0;
  bool dropped = false;
  std::string dropperID;  // the last hero who took it out of the backpack or put it down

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

// A powder keg. Every kind of damage counts.
class Interactable_Explosion final : public Explosive {
  RPG_BEHAVIOR(Interactable_Explosion, Interactable_Transportable, iExplosion)
 public:
  float CalculateReceivedDamage(float damage, game::DamageType damageType, game::ITransformation* attackerTransform,
                                float& blockedDamage) const override;

 private:
  void Explode() override { TriggerExplosion({}); }
};

}  // namespace rpg::location
