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

using enum Item::ItemType;
using enum Item::Use;
using game::PowerUpType;

constexpr Item::Kind kKinds[] = {
    {Unknown, "", Item::Use::None},
    {Heal, "heal", Eat},
    {Healing, "healing", Item::Use::None, PowerUpType::Heal},  // reserved: heroes can't drink it
    {Defence, "defence", Drink, PowerUpType::Armor},
    {Attack, "attack", Drink, PowerUpType::Damage},
    {Heroic, "heroic", Drink, PowerUpType::Heroic},
    {Speed, "speed", Drink, PowerUpType::Speed},
    {Explosion, "explode", TakeInHands},
    {Trap, "trap", TakeInHands},
};

const Item::Kind& FindKind(const auto& value, auto member) {
  const auto found = std::ranges::find(kKinds, value, member);
  return found == std::end(kKinds) ? kKinds[0] : *found;
}

}  // namespace

const Item::Kind& Item::KindOf(ItemType type) {
  return FindKind(type, &Kind::type);
}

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

float Enemy::healthFactor() const {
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
  m_itemType = FindKind(std::string_view(row().type), &Kind::name).type;
  m_isPotion = itemID().starts_with("item_potion");
}

}  // namespace rpg::gameitem
