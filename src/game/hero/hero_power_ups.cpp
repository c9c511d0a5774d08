/*
 * Keeps the hero's power-ups in m_powerUps and adds up what they give. Potions enter through
 * UsePotion with an end time; others are added and removed by type and id. Expired entries are
 * cleared out by UsePotion and GetPowerUpsValue, while HasPowerUp, being const, just skips them.
 */
#include "data/plain_items.h"
#include "foundation/collections.h"
#include "foundation/game_time.h"
#include "game/hero/hero.h"

namespace rpg::gameitem {

using game::PowerUpType;
using vald::GameTime;
using vald::utils::Array::UnstableRemoveAll;

constexpr float kPotionSeconds = 180;
constexpr float kHeroicSpeed = 2;
constexpr std::string_view kHeroicPotionID = "item_potion_heroic";

bool Hero::PowerUp::active() const {
  return GameTime::gameTime() < endTime;
}

float Hero::PowerUp::GetValue(PowerUpType asked) const {
  return heroic && asked == PowerUpType::Speed ? kHeroicSpeed : value;
}

PowerUpType Hero::ItemToPowerUpType(Item::ItemType kind) {
  return Item::KindOf(kind).powerUp;
}

// A kind without a power-up gets 0 seconds, so its end time is the present and active() is false
// at once.
float Hero::GetPotionDuration(Item::ItemType kind) {
  return ItemToPowerUpType(kind) == PowerUpType::None ? 0 : kPotionSeconds;
}

void Hero::UsePotion(const std::shared_ptr<GameItem>& item) {
  const Item* potion = item ? item->asItem() : nullptr;
  if (!potion) return;
  PowerUpType type = ItemToPowerUpType(potion->itemType());
  // Potions of one type don't add up: one drunk at 100 ends at 280, and a second at 200 replaces
  // it and ends at 380.
  UnstableRemoveAll(m_powerUps, [&](const PowerUp& old) { return !old.active() || (old.potion && old.type == type); });
  m_powerUps.push_back({.type = type,
                        .value = float(potion->itemValue()) * 0.01f,  // the table has percent
                        .potion = true,
                        .heroic = potion->itemID() == kHeroicPotionID,
                        .endTime = GameTime::gameTime() + GetPotionDuration(potion->itemType())});
}

// The same type and id may be added twice: both entries are kept, and RemovePowerUp removes them
// together.
void Hero::AddPowerUp(PowerUpType type, std::string_view id, float value) {
  m_powerUps.push_back({.type = type, .id = std::string(id), .value = value});
}

void Hero::RemovePowerUp(PowerUpType type, std::string_view id) {
  UnstableRemoveAll(
      m_powerUps, [&](const PowerUp& powerUp) { return !powerUp.potion && powerUp.type == type && powerUp.id == id; });
}

bool Hero::HasPowerUp(PowerUpType type) const {
  return std::ranges::any_of(m_powerUps,
                             [&](const PowerUp& powerUp) { return powerUp.active() && powerUp.Covers(type); });
}

float Hero::GetPowerUpsValue(PowerUpType type) {
  UnstableRemoveAll(m_powerUps, [](const PowerUp& powerUp) { return !powerUp.active(); });
  float sum = 0;
  for (const PowerUp& powerUp : m_powerUps)
    if (powerUp.Covers(type)) sum += powerUp.GetValue(type);
  return sum;
}

}  // namespace rpg::gameitem
