#pragma once

#include "game/location/interactable.h"

namespace rpg::location {

// A train that creatures damage and heroes repair. Each hero repairs as much per second as the definition's value.
// Repairs are sent as A2A_Heal to the train itself, so that every peer applies them.
class Interactable_Train final : public InteractableTarget<Interactable> {
  RPG_BEHAVIOR(Interactable_Train, Interactable, iTrain)
 public:
  float distance = 0;  // how far the train is along its track; the train in the scene writes it

  bool goAwayMode() const { return m_goAwayMode; }  // the train has been sent away, and nothing hurts it any more
  void SetGoAwayMode();
  bool hasFullHealth() const { return m_health == maxHealth(); }
  void Heal(float amount);

  bool changed() const override { return interacted() || distance > 0 || m_goAwayMode; }
  bool availableForInteraction() const override { return m_health < maxHealth(); }
  bool allowMultipleInteractions() const override { return true; }
  bool needUpdate() const override { return true; }

  float CalculateReceivedDamage(float damage, game::DamageType damageType, game::ITransformation* attackerTransform,
                                float& blockedDamage) const override;
  void OnDamage(float damage, game::DamageType damageType) override;

 private:
  void OnInit(ILocationObjectParams* params) override;
  void SetHealth(float health);
  void StartInteraction(Interaction& i) override;
  void OnUpdate(float dt, Interaction& i) override;
  void CompleteInteraction(Interaction& i) override;
  void UpdateDuration(Interaction& i) const;
  void SendHeal(bool final, float dt, Interaction& i) const;

  bool m_goAwayMode = false;
};

}  // namespace rpg::location
