#include "game/location/train.h"

#include "data/plain_items.h"
#include "game/events/fights.h"

RT_DESCRIBE(rpg::location::Interactable_Train) {
  type.stored("dst", &Interactable_Train::distance).stored("gaw", &Interactable_Train::m_goAwayMode);
}

namespace rpg::location {

void Interactable_Train::OnInit(ILocationObjectParams* params) {
  Interactable::OnInit(params);
  InitTarget(interactable());
}

void Interactable_Train::SetGoAwayMode() {
  m_goAwayMode = true;
  m_health = maxHealth();
}

void Interactable_Train::SetHealth(float health) {
  bool wasFull = hasFullHealth();
  m_health = health;
  if (hasFullHealth() != wasFull) SendAvailability();
}

void Interactable_Train::Heal(float amount) {
  SetHealth(std::min(m_health + amount, maxHealth()));
}

float Interactable_Train::CalculateReceivedDamage(float damage, game::DamageType, game::ITransformation*,
                                                  float& blockedDamage) const {
  blockedDamage = m_goAwayMode ? damage : 0;
  return damage;
}

void Interactable_Train::OnDamage(float damage, game::DamageType) {
  if (!m_goAwayMode) SetHealth(std::max(m_health - damage, 0.0f));
}

// --- Repairs; an interaction's `data` is the time worked and not yet sent

void Interactable_Train::StartInteraction(Interaction& i) {
  UpdateDuration(i);
  Interactable::StartInteraction(i);
}

void Interactable_Train::OnUpdate(float dt, Interaction& i) {
  UpdateDuration(i);
  SendHeal(false, dt, i);
}

void Interactable_Train::CompleteInteraction(Interaction& i) {
  SendHeal(true, 0, i);
  Interactable::CompleteInteraction(i);
}

// Recalculated in every step: creatures and other heroes change the train's health, too.
void Interactable_Train::UpdateDuration(Interaction& i) const {
  float speed = interactable().value();
  i.duration = i.interactionTime + (speed > 0 ? (maxHealth() - m_health) / speed : 0);
}

void Interactable_Train::SendHeal(bool final, float dt, Interaction& i) const {
  if (dt == 0 && !final) return;
  i.data += dt;
  float amount = i.data * interactable().value();
  if (amount < 1 && !final) return;
  i.data = 0;
  game::TQEvents::SendA2A_Heal(loid(), {amount, i.actorID});
}

}  // namespace rpg::location
