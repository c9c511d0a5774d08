#pragma once

#include "data/price.h"
#include "data/tables.h"
#include "foundation/store/helpers.h"
#include "runtime/scene/component.h"

namespace rpg {

// Names the tables, on the template "Core/GameParamManager". One that is left out counts as empty.
class GameParamManager_Params : public rt::Component {
  RT_CLASS(GameParamManager_Params, rt::Component)
 public:
  rt::Ref<xlsdata::Weapons> weapons;
  rt::Ref<xlsdata::Hats> hats;
  rt::Ref<xlsdata::Shields> shields;
  rt::Ref<xlsdata::Items> items;
  rt::Ref<xlsdata::Buildings> buildings;
  rt::Ref<xlsdata::Heroes> heroes;
  rt::Ref<xlsdata::HeroBackpack> heroBackpack;
  rt::Ref<xlsdata::Enemies> enemies;
  rt::Ref<xlsdata::Pets> pets;
  rt::Ref<xlsdata::Islands> islands;
  rt::Ref<xlsdata::Drops> drops;
  rt::Ref<xlsdata::DropItems> dropItems;
  rt::Ref<xlsdata::Interactables> interactables;
  rt::Ref<xlsdata::HP> hp;
};

// Looks up the rows of the tables by item id: plain rows, and levels with their prices. What it returns is shared and
// never changes.
class GameParamManager {
 public:
  using IParams = GameParamManager_Params;

  // One level, with the price of reaching it.
  template <class Row>
  class Upgrade : public vald::store::helpers::Upgrade {
   public:
    using Params = Row;
    explicit Upgrade(const Row& row) : m_params(row) { m_price = CreatePrice(row); }

   protected:
    Row m_params;
  };

  template <class Row>
  struct EquipmentUpgrade : Upgrade<Row> {
    using Upgrade<Row>::Upgrade;
    int heroLevel() const { return this->m_params.hero_level; }
  };

  struct WeaponUpgrade : EquipmentUpgrade<xlsdata::WeaponRow> {
    static constexpr std::string_view kParameterName = "weaponUpgrade";
    using EquipmentUpgrade::EquipmentUpgrade;
    int damage() const { return m_params.damage; }
    float pushBack() const { return m_params.push_back; }
  };

  struct HatUpgrade : EquipmentUpgrade<xlsdata::HatRow> {
    static constexpr std::string_view kParameterName = "hatUpgrade";
    using EquipmentUpgrade::EquipmentUpgrade;
    int armor() const { return m_params.armor; }
  };

  struct ShieldUpgrade : EquipmentUpgrade<xlsdata::ShieldRow> {
    static constexpr std::string_view kParameterName = "shieldUpgrade";
    using EquipmentUpgrade::EquipmentUpgrade;
    int block() const { return m_params.block; }
  };

  struct BackpackUpgrade : Upgrade<xlsdata::BackpackRow> {
    using Upgrade::Upgrade;
    int slotCount() const { return m_params.slot_count; }
  };

  // One level of a hero. It is earned, never bought, so it has no price.
  class HeroUpgrade : public vald::store::helpers::Upgrade {
   public:
    static constexpr std::string_view kParameterName = "heroLevel";
    explicit HeroUpgrade(const xlsdata::HeroRow& row) : m_params(row) {}
    int experience() const { return m_params.experience; }
    int points() const { return m_params.points; }
    int health() const { return m_params.health; }
    int damage() const { return m_params.damage; }
    int armor() const { return m_params.armor; }
    const std::string& defaultWeapon() const { return m_params.default_weapon; }

   private:
    xlsdata::HeroRow m_params;
  };

  template <class Level>
  using Levels = vald::store::helpers::UpgradeParameter<Level>;
  using BackpackUpgradeParameter = Levels<BackpackUpgrade>;  // the levels' id is that of the backpack
  using DropGroup = std::vector<xlsdata::DropRow>;           // the first row carries the group's id and chance

  static void Init();  // once; tries again at the next call when the tables are missing
  static bool loaded();

  // Null for an id that is empty or has no entry, which is logged as an error.
  static std::shared_ptr<const Levels<WeaponUpgrade>> GetWeapon(std::string_view id);
  static std::shared_ptr<const Levels<HatUpgrade>> GetHat(std::string_view id);
  static std::shared_ptr<const Levels<ShieldUpgrade>> GetShield(std::string_view id);
  static std::shared_ptr<const Levels<HeroUpgrade>> GetHero(std::string_view id);
  static std::shared_ptr<const BackpackUpgradeParameter> GetHerobackpack(std::string_view id);
  static std::shared_ptr<const xlsdata::ItemRow> GetItem(std::string_view id);
  static std::shared_ptr<const xlsdata::EnemyRow> GetEnemy(std::string_view id);
  static std::shared_ptr<const xlsdata::PetRow> GetPet(std::string_view id);
  static std::shared_ptr<const xlsdata::HPRow> GetHP(std::string_view id);
  static std::shared_ptr<const xlsdata::InteractableRow> GetInteractable(std::string_view id);

  // In the order of their tables.
  static std::vector<std::string> GetWeapons();
  static std::vector<std::string> GetHats();
  static std::vector<std::string> GetShields();
  static std::vector<std::string> GetHeroes();
  static std::vector<std::shared_ptr<const xlsdata::ItemRow>> GetItems();
  static const std::vector<DropGroup>& GetDrops();
  static const std::vector<xlsdata::DropItemRow>& GetDropItems();

  // The price in a row's columns. Each column that is named after an item (`wood` for "item_wood") and holds a number
  // above 0 becomes a line of the price. Null when there is no line.
  template <class Row>
  static std::shared_ptr<const Price> CreatePrice(const Row& row) {
    Price price;
    for (const rt::Member& column : Row::StaticType().members)
      if (column.type->kind == rt::Kind::Int32) AddColumn(price, column.name, xlsdata::Cell<int>(row, column));
    return price.priceCount() > 0 ? std::make_shared<Price>(std::move(price)) : nullptr;
  }

 private:
  static void AddColumn(Price& price, const std::string& column, int amount);
};

}  // namespace rpg
