/*
 * Computes combat numbers from plain values and decides what belongs on the quick panel. The
 * functions keep no state; only AddToQuickPanelIfUsable changes something, namely the hero passed
 * to it. Both explosion formulas scale with the same share of distance to radius.
 */
#include "game/game_utils.h"

#include "data/plain_items.h"
#include "game/hero/hero.h"

namespace rpg::game {

constexpr float kReductionPerArmor = 0.06f;
constexpr float kMaxBlockDegrees = 80;

// 1 at the centre, 0 from the radius on.
static float ExplosionShare(float distance, float radius) {
  return radius > 0 ? std::max(0.0f, 1 - distance / radius) : 0;
}

// The share that gets through is 1 / (1 + a), so more armour helps less and less and never stops
// everything. With 50 armour a is 3, and 40 damage becomes 10 at a demultiplier of 1.
float GameUtils::CalculateDamage(float damage, float armor, float damageDemultiplier) {
  float a = armor * kReductionPerArmor;
  return std::max(1.0f, (1 - a / (a + 1)) * damageDemultiplier * damage);
}

float GameUtils::CalculateDamage(float damage, DamageType type, float armor, float damageDemultiplier) {
  // Zero armour lets the full damage through, but the demultiplier and the minimum of 1 still
  // apply.
  return CalculateDamage(damage, IsDamageReducedByArmor(type) ? armor : 0, damageDemultiplier);
}

bool GameUtils::IsDamageReducedByArmor(DamageType type) {
  return type != DamageType::Poison && type != DamageType::PoisonOnlyHero && type != DamageType::Drown;
}

float GameUtils::CalculateExplosionDamage(float distance, float explosionDamage, float explosionRadius) {
  return std::max(0.0f, ExplosionShare(distance, explosionRadius) * explosionDamage);
}

float GameUtils::CalculateExplosionPushback(float distance, float explosionDamage, float explosionRadius) {
  // The root makes four times the damage push only twice as far: 100 gives 0.5 at the centre, 400
  // gives 1. A negative damage counts as 0, since its root would be NaN.
  return std::sqrt(std::max(0.0f, explosionDamage)) * explosionDamageToPushback *
         ExplosionShare(distance, explosionRadius);
}

bool GameUtils::IsDamageBlocked(ITransformation& heroTransform, Position attackerPos) {
  rt::Vec3 toAttacker = (attackerPos - heroTransform.position).asVector().Normalized();
  return rt::DegreesBetween(heroTransform.rotation.forward().asVector(), toAttacker) < kMaxBlockDegrees;
}

bool GameUtils::IsAtMeleeDistance(rt::Vec3 pos, float radius, rt::Vec3 targetPos, float targetRadius,
                                  float meleeDistance) {
  rt::Vec2 onTheGround{targetPos.x - pos.x, targetPos.z - pos.z};
  return onTheGround.Length() - targetRadius - radius <= meleeDistance;
}

bool GameUtils::IsQuickPanelItem(const gameitem::GameItem* gi) {
  const gameitem::Item* item = gi ? gi->asItem() : nullptr;
  if (!item) return false;
  using enum gameitem::Item::Use;
  // Food qualifies only if it heals; other items qualify by having any use.
  return item->use() == Eat ? item->heals() : item->use() != None;
}

void GameUtils::AddToQuickPanelIfUsable(gameitem::Hero& hero, const gameitem::GameItem& gi) {
  std::span<const std::string> slots = hero.quickPanel().slots();
  // An empty string marks a free slot.
  auto free = std::ranges::find(slots, std::string_view());
  if (IsQuickPanelItem(&gi) && free != slots.end() && std::ranges::count(slots, gi.instanceID()) == 0)
    hero.SetQuickPanelItem(int(free - slots.begin()), gi.instanceID());
}

float GameUtils::RotationY(const rt::Transform& transform) {
  return transform.rotation().EulerAngles().y * rt::kToRadians;
}

}  // namespace rpg::game
