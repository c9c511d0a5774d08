#pragma once

#include "data/game_item.h"
#include "data/game_param_manager.h"
#include "data/kinds.h"

// Definitions that their item id determines completely. The multipliers come from the difficulty, and are 0 until the
// game has set them.
namespace rpg::gameitem {

// A definition over one row of a table.
template <GameItem::Type kType, class Row, auto FindRow>
class RowItem : public GameItem {
 public:
  RowItem() = default;
  explicit RowItem(std::string_view itemID) : GameItem(itemID), m_params(FindRow(itemID)) {}

  Type gameItemType() const override { return kType; }
  bool known() const override { return m_params != nullptr; }

 protected:
  void OnDeserialized() override { m_params = FindRow(itemID()); }
  const Row& row() const {
    static const Row zeros;
    return m_params ? *m_params : zeros;
  }

 private:
  std::shared_ptr<const Row> m_params;
};

// An item that goes into backpacks, where it forms stacks: money, materials, potions, bombs, traps.
class Item : public RowItem<GameItem::Type::Item, xlsdata::ItemRow, GameParamManager::GetItem>, public ItemKinds {
  RT_CLASS(Item, GameItem)
 public:
  enum class Use { None, Eat, Drink, TakeInHands };

  // The properties of one kind of item. Heroes, quick slots and sorting read these rows (plain_items.cpp): a new kind
  // needs an enumerator in kinds.h, and a row.
  struct Kind {
    ItemType type;
    std::string_view name;  // in the column `type` of game.items.csv
    Use use;
    game::PowerUpType powerUp = game::PowerUpType::None;  // the power-up that a hero gets by drinking such an item
  };
  static const Kind& KindOf(ItemType type);

  static float healMultiplier();
  static void SetHealMultiplier(float multiplier);

  Item() = default;
  explicit Item(std::string_view itemID) : RowItem(itemID) { Init(); }

  ItemType itemType() const { return m_itemType; }
  Use use() const { return KindOf(m_itemType).use; }
  void SetItemType(ItemType itemType) { m_itemType = itemType; }
  bool isPotion() const { return m_isPotion; }
  void SetIsPotion(bool isPotion) { m_isPotion = isPotion; }
  int itemValue() const;
  bool heals() const { return m_itemType == ItemType::Heal && itemValue() > 0; }  // below 0 the item is poison
  // For an item that is used by hand, such as a bomb: the item id of what the hero then holds.
  const std::string& itemSValue() const { return row().svalue; }
  std::shared_ptr<const vald::store::IPrice> price() const override { return m_price; }

 private:
  void OnDeserialized() override;
  void Init();

  std::shared_ptr<const Price> m_price;
  ItemType m_itemType = ItemType::Unknown;
  bool m_isPotion = false;
};

// The common base of enemies and pets.
template <GameItem::Type kType, class Row, auto FindRow>
class Creature : public RowItem<kType, Row, FindRow> {
 public:
  using RowItem<kType, Row, FindRow>::RowItem;
  float radius() const { return this->row().radius; }
  float speed() const { return this->row().speed; }
  float pushBack() const { return this->row().push_back; }
  float meleeAttackDistance() const { return this->row().melee_attack_distance; }
  float rangedAttackDistance() const { return this->row().ranged_attack_distance; }
  float attackInterval() const { return this->row().attack_interval; }
};

class Enemy : public Creature<GameItem::Type::Enemy, xlsdata::EnemyRow, GameParamManager::GetEnemy> {
  RT_CLASS(Enemy, GameItem)
 public:
  static float healthMultilier();
  static float damageMultilier();
  static void SetHealthMultilier(float multiplier);
  static void SetDamageMultilier(float multiplier);
  static void SetHeroCount(int count);

  using Creature::Creature;
  float healthFactor() const;  // a factor on the health from the table
  float enemyHealth() const { return healthFactor() * float(row().health); }
  float protectionHealth() const { return healthFactor() * float(row().protection_health); }
  float fullHealth() const { return enemyHealth() + protectionHealth(); }
  float damage() const { return damageMultilier() * float(row().damage); }
  bool stationary() const { return row().stationary != 0; }
  bool fearsLight() const { return row().fearLight != 0; }
  int experience() const { return row().experience; }     // for the kill
  const std::string& drop() const { return row().drop; }  // a drop group
  bool isBoss() const {
    return m_isBoss.value_or(std::int64_t(row().health) + row().protection_health >= kMinBossHealth);
  }
  void SetIsBoss(bool isBoss) { m_isBoss = isBoss; }

 private:
  static constexpr int kMinBossHealth = 1000;
  std::optional<bool> m_isBoss;  // none: the row decides
};

class Pet : public Creature<GameItem::Type::Pet, xlsdata::PetRow, GameParamManager::GetPet> {
  RT_CLASS(Pet, GameItem)
 public:
  static float healthMultiplier();
  static float damageMultiplier();
  static void SetHealthMultiplier(float multiplier);
  static void SetDamageMultiplier(float multiplier);

  using Creature::Creature;
  float petHealth() const { return healthMultiplier() * float(row().health); }
  float protectionHealth() const { return healthMultiplier() * float(row().protection_health); }
  float fullHealth() const { return petHealth() + protectionHealth(); }
  float damage() const { return damageMultiplier() * float(row().damage); }
};

// Something that can be destroyed: a tree, a barrel.
class HP : public RowItem<GameItem::Type::HP, xlsdata::HPRow, GameParamManager::GetHP> {
  RT_CLASS(HP, GameItem)
 public:
  using RowItem::RowItem;
  float health() const { return row().health; }
  float radius() const { return row().radius; }
  const std::string& drop() const { return row().drop; }  // a drop group
  int experience() const { return row().experience; }
};

class Interactable
    : public RowItem<GameItem::Type::Interactable, xlsdata::InteractableRow, GameParamManager::GetInteractable> {
  RT_CLASS(Interactable, GameItem)
 public:
  using RowItem::RowItem;
  const std::string& interactableType() const { return row().type; }  // the name of the behaviour
  float duration() const { return row().duration; }
  float cooldown() const { return row().cooldown; }
  float value() const { return row().value; }
  float value2() const { return row().value2; }
  float radius() const { return row().radius; }
  float health() const { return float(row().health); }
  const std::string& neededItem() const { return row().needed_item; }
  const std::string& giveItem() const { return row().give_item; }
};

// A placed object without numbers: a drop, a spawn point, a marker.
class LocObject : public GameItem {
  RT_CLASS(LocObject, GameItem)
 public:
  LocObject() = default;
  explicit LocObject(std::string_view itemID) : GameItem(itemID) {}
  Type gameItemType() const override { return Type::LocObject; }
};

class Island {
 public:
  explicit Island(xlsdata::IslandRow row) : m_params(std::move(row)) {}
  const std::string& id() const { return m_params.id; }
  int torchCount() const { return m_params.tourch_count; }
  const std::string& buildingType() const { return m_params.building; }
  int buildingLevel() const { return m_params.building_level; }

 private:
  xlsdata::IslandRow m_params;
};

}  // namespace rpg::gameitem
