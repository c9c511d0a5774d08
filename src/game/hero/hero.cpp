/*
 * Turns experience into levels, levels into points, and both into the hero's health, damage,
 * armour and block. These values are computed on each call from the level's parameters, the spent
 * points and the equipment; only the current health is stored, so it has to be adjusted when the
 * maximum rises.
 */
#include "game/hero/hero.h"

#include "game/events/fights.h"
#include "game/events/heroes.h"

#include <climits>

namespace rpg::gameitem {

namespace TQEvents = game::TQEvents;

// Counts stop at the largest int.
static int ClampToInt(double count) {
  return int(std::min<double>(count, INT_MAX));
}

// Levels

const GameParamManager::HeroUpgrade* Hero::GetHeroLevel(int level) const {
  // Levels count from 1, upgrades from 0.
  return level > 0 ? m_heroUpgrades->GetUpgrade(level - 1) : nullptr;
}

int Hero::GetNextLevelExperience() const {
  auto* next = GetHeroLevel(level() + 1);
  return next ? next->experience() : 0;
}

void Hero::AddExperience(int experience) {
  if (experience < 1) return;
  m_levelExperience = ClampToInt(double(m_levelExperience) + experience);
  TQEvents::SendS2S_ExperienceAdded(instanceID(), experience);

  // One gain can bring several levels: with steps of 100 and 150, 270 experience gives two and
  // leaves 20. The cost is subtracted before the index rises, because it belongs to the step being
  // taken. Health and points come after, so that they use the new level. A dead hero levels up but
  // stays dead.
  while (GetNextLevelExperience() > 0 && m_levelExperience >= GetNextLevelExperience()) {
    m_levelExperience -= GetNextLevelExperience();
    SetUpgradeIndex(UPGRADE_PARAMETER_NAME, upgradeIndex() + 1);
    if (alive()) m_health = float(maxHealth());
    AddHeroPoints(heroParams().points());
    newLevel = true;
  }
}

// Points

void Hero::AddHeroPoints(int points) {
  if (points > 0) m_unusedPoints = ClampToInt(double(m_unusedPoints) + points);
}

bool Hero::UsePoint(PointType type) {
  if (m_unusedPoints < 1) return false;
  switch (type) {
    case PointType::Health:
      m_healthPoints = UsePoint(m_healthPoints);
      // Must follow the new point, since ChangeHealth stops at the maximum: a hero at 100 of 100
      // goes to 105 of 105.
      ChangeHealth(HEALTH_POINT_COST, game::DamageType::Unknown);
      return true;
    case PointType::Damage: m_damagePoints = UsePoint(m_damagePoints); return true;
    case PointType::Armor: m_armorPoints = UsePoint(m_armorPoints); return true;
    case PointType::Block: m_blockPoints = UsePoint(m_blockPoints); return true;
  }
  return false;
}

int Hero::UsePoint(int points) {
  if (m_unusedPoints < 1) return points;
  --m_unusedPoints;
  return ClampToInt(points + 1.0);
}

// Values from level, points and equipment

int Hero::maxHealth() const {
  return ClampToInt(heroParams().health() + double(m_healthPoints) * HEALTH_POINT_COST);
}

float Hero::damage() const {
  return float(heroParams().damage()) + float(m_damagePoints) * DAMAGE_POINT_COST;
}

float Hero::armor() const {
  return float(heroParams().armor()) + float(m_armorPoints) * ARMOR_POINT_COST;
}

float Hero::block() const {
  return 1 + float(m_blockPoints) * BLOCK_POINT_COST;
}

float Hero::fullDamage() const {
  return damage() + float(weapon() ? weapon()->damage() : 0);
}

float Hero::fullArmor() const {
  return armor() + float(hat() ? hat()->armor() : 0);
}

float Hero::fullBlock() const {
  return block() + float(shield() ? shield()->block() : 0);
}

// Health

int Hero::uiHealth() const {
  // Rounds up, so that a living hero with 0.2 health shows 1, not 0.
  return alive() ? ClampToInt(std::ceil(m_health)) : 0;
}

void Hero::ChangeHealth(float delta, game::DamageType) {
  // There is no lower limit: damage can leave the health below 0, which also counts as dead.
  if (alive()) m_health = std::min(m_health + delta, float(maxHealth()));
}

bool Hero::Heal(float healValue, std::string_view healer) {
  ChangeHealth(healValue, game::DamageType::Unknown);
  TQEvents::SendS2S_Healed(instanceID(), {.value = healValue, .healer = std::string(healer)});
  return true;
}

}  // namespace rpg::gameitem
