#include "game/location/targets.h"

#include "data/plain_items.h"
#include "foundation/game_time.h"
#include "game/game_utils.h"
#include "game/hero/hero.h"
#include "game/location/location_object.h"

RT_DESCRIBE(rpg::location::Enemy) {
  type.stored("eh", &Enemy::m_storedHealth)
      .stored("eph", &Enemy::m_storedProtection)
      .beforeWrite(&Enemy::BeforeWrite)
      .afterRead(&Enemy::AfterRead);
}
RT_DESCRIBE(rpg::location::Pet) {
  type.stored("owner", &Pet::owner);
}
RT_DESCRIBE(rpg::location::Hero) {}
RT_DESCRIBE(rpg::location::HP) {}

namespace rpg::location {

using game::DamageType;
using game::GameUtils;

// --- Creature

void Creature::OnInit(ILocationObjectParams*) {
  m_creationTime = vald::GameTime::gameTime();
}

void Creature::SetOwnHealth(float health) {
  if (fullOwnHealth() != 0) m_health = health / fullOwnHealth();
}

void Creature::SetProtectionHealth(float health) {
  if (fullProtectionHealth() != 0) m_protection = health / fullProtectionHealth();
}

void Creature::SetImmune(bool immune) {
  if (!immune) m_immuneSince.reset();
  else if (!m_immuneSince) m_immuneSince = vald::GameTime::gameTime();
}

double Creature::immuneSeconds() const {
  return m_immuneSince ? vald::GameTime::gameTime() - *m_immuneSince : 0;
}

bool Creature::inImunne() const {
  return m_immuneSince || m_creationTime + IMMUNE_TIME > vald::GameTime::gameTime();
}

float Creature::DamageUnlessImmune(float damage, DamageType damageType) const {
  if (damageType == DamageType::Fall || damageType == DamageType::PoisonOnlyHero) return 0;
  return damageType == DamageType::Poison && !poisonable() ? 0 : damage;
}

float Creature::CalculateReceivedDamage(float damage, DamageType damageType, game::ITransformation*,
                                        float& blockedDamage) const {
  blockedDamage = 0;
  return inImunne() ? 0 : DamageUnlessImmune(damage, damageType);
}

void Creature::OnDamage(float damage, DamageType) {
  bool wasAlive = alive();
  if (protectionHealth() > 0) SetProtectionHealth(protectionHealth() - damage);
  else SetOwnHealth(ownHealth() - damage);
  if (wasAlive && !alive()) SendDrop(dropID(), position());
}

void Creature::SyncHealthWithMaster(float share, float mastersDamageTaken) {
  // If neither the master nor this peer has applied a hit since the last correction, no hit is on its way. Then the
  // difference comes from hits that only one of the two has accepted, and is dropped.
  if (m_lastDamageTaken == std::pair(mastersDamageTaken, damageTaken)) damageTaken = mastersDamageTaken;
  m_lastDamageTaken = {mastersDamageTaken, damageTaken};
  constexpr float kMinHealth = 0.01f;  // never 0 or below: the creature's death has an event of its own
  if (!alive() || maxHealth() < kMinHealth) return;
  const float right = std::clamp(share * maxHealth() + mastersDamageTaken - damageTaken, kMinHealth, maxHealth());
  OnDamage(health() - right, {});
}

// --- Enemy

void Enemy::OnInit(ILocationObjectParams* params) {
  Creature::OnInit(params);
  m_enemy = Definition<gameitem::Enemy>();
}

float Enemy::radius() const {
  return m_enemy->radius();
}

bool Enemy::stationary() const {
  return m_enemy->stationary();
}

float Enemy::fullOwnHealth() const {
  return m_enemy->enemyHealth();
}

float Enemy::fullProtectionHealth() const {
  return m_enemy->protectionHealth();
}

bool Enemy::poisonable() const {
  const std::string& id = m_enemy->itemID();
  return id.find("zombie") == std::string::npos && id.find("skeleton") == std::string::npos;
}

const std::string& Enemy::dropID() const {
  return drop.empty() ? m_enemy->drop() : drop;
}

bool Enemy::changed() const {
  return m_enemy && (!alive() || (m_enemy->isBoss() && (m_health < 1 || m_protection < 1)));
}

void Enemy::BeforeWrite() {
  m_storedHealth = m_health;
  m_storedProtection = m_protection;
}

void Enemy::AfterRead() {
  m_health = m_storedHealth.value_or(1);
  m_protection = m_storedProtection.value_or(1);
}

// --- Pet

void Pet::OnInit(ILocationObjectParams* params) {
  Creature::OnInit(params);
  m_pet = Definition<gameitem::Pet>();
  m_health = m_protection = 1;
}

float Pet::radius() const {
  return m_pet->radius();
}

float Pet::fullOwnHealth() const {
  return m_pet->petHealth();
}

float Pet::fullProtectionHealth() const {
  return m_pet->protectionHealth();
}

// --- Hero

void Hero::OnInit(ILocationObjectParams*) {
  m_hero = Definition<gameitem::Hero>();
}

float Hero::health() const {
  return m_hero->health();
}

float Hero::maxHealth() const {
  return float(m_hero->maxHealth());
}

float Hero::radius() const {
  return m_hero->radius();
}

float Hero::CalculateReceivedDamage(float damage, DamageType damageType, game::ITransformation* attackerTransform,
                                    float& blockedDamage) const {
  blockedDamage = 0;
  if (m_onBlock && attackerTransform && damageType == DamageType::Hit &&
      GameUtils::IsDamageBlocked(me()->transform(), attackerTransform->position)) {
    blockedDamage = m_hero->fullBlock();
    damage -= blockedDamage;
    if (damage <= 0) return 0;
  }
  if (auto aura = m_hero->GetSkill(gameitem::Hero::SkillType::Aura); aura && aura->onSkill())
    damage = GameUtils::CalculateDamage(damage, aura->value(), 1);
  return GameUtils::CalculateDamage(damage, damageType, m_hero->fullArmor() + m_hero->GetArmorPowerUpValue(), 1);
}

void Hero::OnDamage(float damage, DamageType damageType) {
  m_hero->ChangeHealth(-damage, damageType);
}

float Hero::GetFreezeDuration() const {
  auto freeze = m_hero->GetSkill(gameitem::Hero::SkillType::Freeze);
  return freeze && freeze->hasSkill() ? freeze->duration() : 0;
}

// --- HP

void HP::OnInit(ILocationObjectParams*) {
  m_hp = Definition<gameitem::HP>();
  m_health = m_hp->health();
}

bool HP::guarded() const {
  return m_hp->itemID().starts_with("hp_base_") || m_hp->itemID() == "hp_lectern";
}

float HP::maxHealth() const {
  return m_hp->health();
}

float HP::radius() const {
  return m_hp->radius();
}

float HP::CalculateReceivedDamage(float damage, DamageType damageType, game::ITransformation*,
                                  float& blockedDamage) const {
  blockedDamage = 0;
  using enum DamageType;
  return damageType == Poison || damageType == Fall || damageType == PoisonOnlyHero ? 0 : damage;
}

void HP::OnDamage(float damage, DamageType) {
  bool wasAlive = alive();
  m_health -= damage;
  if (wasAlive && !alive()) SendDrop(drop.empty() ? m_hp->drop() : drop, position());
}

}  // namespace rpg::location
