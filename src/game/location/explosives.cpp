#include "game/location/explosives.h"

#include "data/plain_items.h"
#include "game/events/fights.h"
#include "game/events/game_events.h"
#include "game/events/things.h"

RT_DESCRIBE(rpg::location::Interactable_Bomb) {
  type.stored("timeToExplode", &Interactable_Bomb::timeToExplode)
      .stored("dropped", &Interactable_Bomb::dropped)
      .stored("exploded", &Interactable_Bomb::m_exploded)
      .stored("dropperID", &Interactable_Bomb::dropperID);
}
RT_DESCRIBE(rpg::location::Interactable_Explosion) {
  type.stored("exploded", &Interactable_Explosion::m_exploded);
}

namespace rpg::location {

using game::DamageType;

// --- Explosive

void Explosive::OnInit(ILocationObjectParams* params) {
  Interactable::OnInit(params);
  InitTarget(interactable());
  if (m_exploded) m_health = 0;
}

void Explosive::OnDamage(float damage, DamageType) {
  bool wasAlive = alive();
  m_health -= damage;
  if (wasAlive && !alive()) Explode();
}

void Explosive::TriggerExplosion(std::string_view dropperID) {
  if (m_exploded) return;
  m_health = 0;
  m_exploded = true;
  SendAvailability();
  game::TQEvents::SendM2M_Explode(loid(), dropperID);
}

// --- Interactable_Bomb

void Interactable_Bomb::OnInit(ILocationObjectParams* params) {
  Explosive::OnInit(params);
  game::GameEvents::Subscribe<&Interactable_Bomb::OnDroppedFromHand, &Interactable_Bomb::OnTakenToHand>(this);
}

void Interactable_Bomb::OnDroppedFromHand(const ev::M2A_DroppedFromHand& e) {
  if (e.data() != loid()) return;
  dropped = true;
  dropperID = e.receiver();
  timeToExplode = interactable().cooldown();
}

void Interactable_Bomb::OnTakenToHand(const ev::M2A_TakenToHand& e) {
  if (e.data() != loid() || !dropped) return;
  // The event came late, and the bomb has exploded on this peer only: undoes that.
  if (e.senderID() != 0 && m_exploded) {
    m_exploded = false;
    m_health = maxHealth();
  }
  if (m_exploded) return;
  dropped = false;
  timeToExplode = 0;
}

void Interactable_Bomb::Explode() {
  TriggerExplosion(dropperID);
}

void Interactable_Bomb::Update(float dt) {
  if (!burns()) return;
  timeToExplode -= dt;
  if (timeToExplode <= 0) Explode();
}

float Interactable_Bomb::CalculateReceivedDamage(float damage, DamageType damageType, game::ITransformation*,
                                                 float& blockedDamage) const {
  blockedDamage = 0;
  return damageType == DamageType::Explosion || damageType == DamageType::Fire ? damage : 0;
}

// --- Interactable_Explosion

float Interactable_Explosion::CalculateReceivedDamage(float damage, DamageType, game::ITransformation*,
                                                      float& blockedDamage) const {
  blockedDamage = 0;
  return damage;
}

}  // namespace rpg::location
