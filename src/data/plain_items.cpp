#include "data/plain_items.h"

RT_DESCRIBE(rpg::gameitem::Item) {}
RT_DESCRIBE(rpg::gameitem::Enemy) {}
RT_DESCRIBE(rpg::gameitem::Pet) {}
RT_DESCRIBE(rpg::gameitem::HP) {}
RT_DESCRIBE(rpg::gameitem::Interactable) {}
RT_DESCRIBE(rpg::gameitem::LocObject) {}

namespace rpg::gameitem {

namespace {

struct Multipliers {
  float heal = 0;
  float enemyHealth = 0, enemyDamage = 0;
  int heroes = 1;
  float petHealth = 0, petDamage = 0;
};
rt::PerPeer<Multipliers> s_multipliers;

Item::ItemType ItemTypeOf(std::string_view text) {
  using enum Item::ItemType;
  constexpr std::pair<std::string_view, Item::ItemType> kTypes[] = {
      {"heal", Heal},     {"healing", Healing}, {"defence", Defence},   {"attack", Attack},
      {"heroic", Heroic}, {"speed", Speed},     {"explode", Explosion}, {"trap", Trap},
  };
  for (auto [name, type] : kTypes)
    if (name == text) return type;
  return Unknown;
}

}  // namespace

// clang-format off
float Item::healMultiplier() { return s_multipliers->heal; }
float Enemy::healthMultilier() { return s_multipliers->enemyHealth; }
float Enemy::damageMultilier() { return s_multipliers->enemyDamage; }
float Pet::healthMultiplier() { return s_multipliers->petHealth; }
float Pet::damageMultiplier() { return s_multipliers->petDamage; }

void Item::SetHealMultiplier(float multiplier) { s_multipliers->heal = multiplier; }
void Enemy::SetHealthMultilier(float multiplier) { s_multipliers->enemyHealth = multiplier; }
void Enemy::SetDamageMultilier(float multiplier) { s_multipliers->enemyDamage = multiplier; }
void Enemy::SetHeroCount(int count) { s_multipliers->heroes = count; }
void Pet::SetHealthMultiplier(float multiplier) { s_multipliers->petHealth = multiplier; }
void Pet::SetDamageMultiplier(float multiplier) { s_multipliers->petDamage = multiplier; }
// clang-format on

float Enemy::toughness() const {
  return healthMultilier() * (1 + row().company * float(std::max(s_multipliers->heroes - 1, 0)));
}

int Item::itemValue() const {
  return m_itemType == ItemType::Heal ? ScaleAmount(row().value, healMultiplier()) : row().value;
}

void Item::OnDeserialized() {
  RowItem::OnDeserialized();
  Init();
}

void Item::Init() {
  m_price = GameParamManager::CreatePrice(row());
  m_itemType = ItemTypeOf(row().type);
  m_isPotion = itemID().starts_with("item_potion");
}

}  // namespace rpg::gameitem
