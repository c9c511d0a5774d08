#pragma once

#include <limits>

#include "data/equipment.h"
#include "data/kinds.h"
#include "game/backpack.h"
#include "game/quick_panel.h"

namespace rpg::gameitem {

// All saved data of a hero: level, points, health, what it carries and wears, skills and look.
//
// A function that returns false has changed nothing and sent no event. The events that it sends go to the hero's
// instance id. A saved hero can't be trusted: invalid values are repaired on loading, with an error line.
class Hero final : public UpgradableGameItem, public HeroKinds {
  RT_CLASS(Hero, UpgradableGameItem)
 public:
  static constexpr int HEALTH_POINT_COST = 5;  // health that one point adds
  static constexpr int DAMAGE_POINT_COST = 1;
  static constexpr int ARMOR_POINT_COST = 1;
  static constexpr int BLOCK_POINT_COST = 1;
  static constexpr int QUICK_SKILL_SLOT_COUNT = 3;
  static constexpr int QUICK_SLOT_COUNT = 4;
  static constexpr std::string_view UNEQUIPPED_SHIELD_ITEMID = "no_shield";
  static constexpr std::string_view UNEQUIPPED_HAT_ITEMID = "no_hat";
  static constexpr std::string_view UPGRADE_PARAMETER_NAME = GameParamManager::HeroUpgrade::kParameterName;
  static constexpr std::string_view BACKPACK_UPGRADE_PARAMETER_NAME = "Backpack";
  static constexpr std::string_view CAMPCHEST_UPGRADE_PARAMETER_NAME = "CampChest";
  static constexpr int kAnySlot = -1;

  // The hero's look. Each member is an index into the choices of the creation window.
  struct Customisation {
    RT_STRUCT(Customisation)
    int hair = 0, glasses = 0, mask = 0, body = 0;
    bool operator==(const Customisation&) const = default;
  };
  class SkillsData;
  class Skill;
  using ISkill = const Skill;

  Customisation customisation;

  // Set until the player has looked at the new thing
  bool newLevel = false;
  bool betterItem = false;  // the main backpack has a better item than the one in use
  bool newSkillUpgrade = false;

  // --- the record (hero_record.cpp)
  Hero() = default;  // for loading
  Hero(std::string_view itemID, std::string instanceID);

  Type gameItemType() const override { return Type::Hero; }
  Hero* asHero() const override { return const_cast<Hero*>(this); }
  std::string_view upgradeParameterName() const override { return UPGRADE_PARAMETER_NAME; }
  std::shared_ptr<const vald::store::IPrice> price() const override;  // the price of the second level

  void SetCustomisation(Customisation c) { customisation = c; }
  void DropNewLevelFlag() { newLevel = false; }
  void DropBetterItemFlag() { betterItem = false; }
  void DropNewSkillUpgradeFlag() { newSkillUpgrade = false; }

  // --- level, points and health (hero.cpp)
  int level() const { return upgradeIndex() + 1; }
  const GameParamManager::HeroUpgrade& heroParams() const { return *GetHeroLevel(level()); }
  const GameParamManager::HeroUpgrade* GetHeroLevel(int level) const;  // null if there is no such level
  int levelExperience() const { return m_levelExperience; }            // towards the next level
  int GetNextLevelExperience() const;                                  // 0 at the highest
  void AddExperience(int experience);                                  // sends S2S_ExperienceAdded

  int unusedPoints() const { return m_unusedPoints; }
  int healthPoints() const { return m_healthPoints; }
  int damagePoints() const { return m_damagePoints; }
  int armorPoints() const { return m_armorPoints; }
  int blockPoints() const { return m_blockPoints; }
  void AddHeroPoints(int points);
  bool UsePoint(PointType type);
  int UsePoint(int points);  // spends one of the unused points, if any, and returns `points` + 1

  int maxHealth() const;
  float damage() const;
  float armor() const;
  float block() const;
  float fullDamage() const;  // with the equipment
  float fullArmor() const;
  float fullBlock() const;
  float radius() const { return 0.35f; }
  float meleeAttackDistance() const { return 0.35f; }

  float health() const { return m_health; }
  bool alive() const { return m_health > 0; }
  int uiHealth() const;
  void SetHealth(float health) { m_health = health; }
  void ChangeHealth(float delta, game::DamageType cause);  // only of a living hero, and never above the maximum
  // Like ChangeHealth, but also sends S2S_Healed. Sends it and returns true even for a dead hero.
  bool Heal(float healValue, std::string_view healer);

  // --- backpacks and quick panel (hero_backpacks.cpp, hero_sorting.cpp)
  game::IBackpack& backpack() const { return m_backpack; }
  // Creates the camp chest on first use.
  game::IBackpack* GetBackpack(BackpackType type) { return GetBackpackInt(type); }
  game::IQuickPanel& quickPanel() const { return m_quickPanel; }

  // In the main backpack or in use
  std::shared_ptr<GameItem> GetItem(std::string_view entityID) const;
  int GetItemAmount(std::string_view entityID) const;
  bool HasItem(std::string_view entityID) const { return GetItemAmount(entityID) > 0; }
  // Also finds the default weapon while another one is in use, the content of the camp chest, and the hero himself.
  bool Owns(const GameItem& gi) const;
  template <class T>
  std::shared_ptr<T> GetFromBackpack(int slotIndex) const {
    game::IBackpackSlot* slot = m_backpack.GetSlot(slotIndex);
    return slot ? std::dynamic_pointer_cast<T>(slot->item()) : nullptr;
  }

  // Sends S2S_OnPutToBackpack. The hero's first weapon becomes the default weapon instead, which sends
  // S2S_ItemEquipped. Refuses quest items, and an item instance that the hero has already.
  bool PutToBackpack(BackpackType type, std::shared_ptr<GameItem> gi, int amount, int slotIndex = kAnySlot,
                     bool byInteraction = false);
  // Puts the item into the camp chest, and makes that larger if it is full.
  bool PutToCampChest(std::shared_ptr<GameItem> gi, int amount);
  // Sends S2S_TakenFromBackpack.
  bool TakeFromBackpack(BackpackType type, std::string_view entityID, int amount, int slotIndex = kAnySlot);
  // Sends S2S_BackpackSlotsSwapped. Two stacks of one item join in the second slot.
  bool SwapBackpackSlots(BackpackType type, int slot1, int slot2);
  bool SortBackpack(BackpackType backpackType, BackpackSortingType sortingType);  // sends S2S_BackpackSlotsSorted
  bool SetQuickPanelItem(int slotIndex, std::string_view entityID);               // sends S2S_QuickPanelItemSet

  // The sizes of the two backpacks, as goods that a shop can show
  const std::shared_ptr<UpgradableGameItem>& backpackGameItem() const { return m_backpackGameItem; }
  const std::shared_ptr<UpgradableGameItem>& campChestGameItem() const { return m_campChestGameItem; }
  void UpdateAfterUpgrade();  // call it after a backpack was upgraded: adds the new slots

  // --- equipment (hero_equipment.cpp); every change sends S2S_ItemEquipped with the item that is in use afterwards
  const std::shared_ptr<Weapon>& weapon() const { return m_equippedWeapon ? m_equippedWeapon : m_defaultWeapon; }
  const std::shared_ptr<Hat>& hat() const { return m_equippedHat; }
  const std::shared_ptr<Shield>& shield() const { return m_equippedShield; }
  const std::shared_ptr<Weapon>& defaultWeapon() const { return m_defaultWeapon; }
  const std::shared_ptr<Weapon>& equippedWeapon() const { return m_equippedWeapon; }
  const std::shared_ptr<Hat>& equippedHat() const { return m_equippedHat; }
  const std::shared_ptr<Shield>& equippedShield() const { return m_equippedShield; }

  // Swaps what is worn with a slot of the main backpack, which may be empty.
  bool EquipWeapon(int backpackSlot);
  bool EquipHat(int backpackSlot);
  bool EquipShield(int backpackSlot);
  bool UnequipWeapon() { return m_equippedWeapon && EquipWeapon(m_backpack.GetEmptySlotIndex()); }
  bool UnequipHat() { return m_equippedHat && EquipHat(m_backpack.GetEmptySlotIndex()); }
  bool UnequipShield() { return m_equippedShield && EquipShield(m_backpack.GetEmptySlotIndex()); }
  // These only take it off; the caller drops it on the ground.
  void DropWeapon();
  void DropHat();
  void DropShield();
  void EquipCoop(std::string_view itemID);  // for another peer's hero: wears what that peer has sent

  // --- using items (hero_item_use.cpp)
  // Food is eaten at once. A potion is only requested (S2S_UsePotion), since the hero must raise the bottle first. A
  // bomb or trap is requested from the master, who puts it into the hero's hands.
  bool UseBackpackItem(BackpackType type, int slotIndex);
  bool UseQuickPanelItem(int slotIndex);
  bool UseBackpackPotion(BackpackType type, int slotIndex);  // called when the hero has raised the bottle
  bool Heal(const std::shared_ptr<GameItem>& item);          // sends A2A_Heal, whose handler heals, and S2S_ItemUsed

  // --- power-ups (hero_power_ups.cpp); not stored
  static game::PowerUpType ItemToPowerUpType(ItemKinds::ItemType kind);
  static float GetPotionDuration(ItemKinds::ItemType kind);  // seconds
  void UsePotion(const std::shared_ptr<GameItem>& item);     // replaces a running potion of the same kind
  // adds the power-up of an area; it lasts until it is removed
  void AddPowerUp(game::PowerUpType type, std::string_view id, float value);
  void RemovePowerUp(game::PowerUpType type, std::string_view id);
  void ClearPowerUps() { m_powerUps.clear(); }
  bool HasPowerUp(game::PowerUpType type) const;
  float GetPowerUpsValue(game::PowerUpType type);  // the sum of the hero's power-ups of this type
  float GetHealPowerUpValue() { return GetPowerUpsValue(game::PowerUpType::Heal); }
  float GetDamagePowerUpValue() { return GetPowerUpsValue(game::PowerUpType::Damage); }
  float GetArmorPowerUpValue() { return GetPowerUpsValue(game::PowerUpType::Armor); }
  float GetSpeedPowerUpValue() { return GetPowerUpsValue(game::PowerUpType::Speed); }

  // --- skills (hero_skills.cpp)
  // After this the hero has a record for each skill of the data, and for no other.
  void InitHero(std::shared_ptr<const SkillsData> skillsData);
  std::shared_ptr<ISkill> GetSkill(SkillType type) const { return GetSkillInt(type); }
  static SkillType PrerequisiteOf(SkillType type);  // the skill that has to be learned first; may be None
  // The skill before this one is learned, and the hero's level is high enough.
  bool IsSkillAvailable(SkillType type) const;
  bool CanUpgradeSkill(SkillType type) const;  // true if the skill is available, and the main backpack holds the cost
  bool UpgradeSkill(SkillType type);           // the caller has checked CanUpgradeSkill, and takes the cost
  bool UseSkill(SkillType type);               // sends S2S_HeroSkillUsed
  void ClearSkillCooldowns();
  const std::vector<SkillType>& newSkillUpgrades() const { return m_newSkillUpgrades; }
  void UpdateNewSkills();

  bool SetQuickSkill(SkillType type, int index);  // sends S2S_QuickPanelSkillSet
  SkillType GetQuickSkill(int index) const;       // None for an invalid index
  int GetQuickSkillIndex(SkillType type) const;   // -1 if the skill is in no slot

 private:
  struct PowerUp {
    game::PowerUpType type{};
    std::string id;  // the id of the area that grants it
    float value = 0;
    bool potion = false;
    bool heroic = false;
    double endTime = std::numeric_limits<double>::infinity();

    bool active() const;
    bool Covers(game::PowerUpType asked) const { return (int(type) & int(asked)) == int(asked); }
    float GetValue(game::PowerUpType asked) const;
  };

  void Init();
  void OnDeserialized() override;
  void RepairCounts();
  void RepairQuickSlots();
  void RepairInstances();

  game::Backpack* GetBackpackInt(BackpackType type);
  int GetSlotCount(BackpackType type, int upgradeIndex) const;  // 0 where there is no such level
  int GetFirstSlotCount(BackpackType type) const;
  void CheckBackpackSlotCount(BackpackType type, UpgradableGameItem& gameItem);
  std::shared_ptr<Item> GetUsableItem(BackpackType type, int slotIndex);

  template <class T>
  bool Equip(int backpackSlot, std::shared_ptr<T>& worn, const std::shared_ptr<T>& otherwise = nullptr);
  void SendEquipped(const GameItem* inUse) const;
  bool IsBetter(const GameItem* gi) const;

  std::shared_ptr<Skill> GetSkillInt(SkillType type) const;
  void DropUnknownSkills();

  float m_health = 0;
  int m_levelExperience = 0;
  int m_healthPoints = 0, m_damagePoints = 0, m_armorPoints = 0, m_blockPoints = 0;
  int m_unusedPoints = 0;

  game::Backpack m_backpack;
  rt::OrderedMap<BackpackType, game::Backpack> m_backpacks;  // includes the camp chest once it has been created
  game::QuickPanel m_quickPanel;
  std::shared_ptr<Weapon> m_equippedWeapon, m_defaultWeapon;
  std::shared_ptr<Hat> m_equippedHat;
  std::shared_ptr<Shield> m_equippedShield;

  // The keys are names: an enumerator that this version doesn't know would make the whole hero unreadable.
  rt::OrderedMap<std::string, std::shared_ptr<Skill>> m_skills;
  std::vector<SkillType> m_quickSkills;
  std::vector<SkillType> m_newSkillUpgrades;

  // Not stored
  std::shared_ptr<const GameParamManager::Levels<GameParamManager::HeroUpgrade>> m_heroUpgrades;
  std::shared_ptr<UpgradableGameItem> m_backpackGameItem, m_campChestGameItem;
  std::shared_ptr<const SkillsData> m_skillsData;
  std::vector<PowerUp> m_powerUps;
};

// "Core/HeroSkills": the levels of every skill.
class Hero::SkillsData : public rt::Record {
  RT_CLASS(SkillsData, rt::Record)
 public:
  struct Skill {
    RT_STRUCT(Skill)
    struct SkillLevelParams {
      RT_STRUCT(SkillLevelParams)
      int hero_level = 0;                // the lowest hero level that can learn it
      float value = 0, value2 = 0;       // the meaning depends on the skill
      float duration = 0, cooldown = 0;  // seconds
      float pushBack = 0;
      rt::OrderedMap<std::string, int> upgradeCost;  // to reach this level: item id -> amount
    };
    SkillType skillType{};
    std::vector<SkillLevelParams> levels;  // from level 1
  };
  rt::OrderedMap<SkillType, Skill> skills;
};

// One skill of one hero. Before it is learned, its values are those of the first level. Only the level is saved.
class Hero::Skill : public rt::Record {
  RT_CLASS(Skill, rt::Record)
 public:
  using LevelParams = SkillsData::Skill::SkillLevelParams;

  void Init(SkillType type, std::shared_ptr<const SkillsData::Skill> data);  // the data need at least one level
  bool ready() const { return m_skillData != nullptr; }  // after Init; GetSkill returns only ready skills
  SkillType skillType() const { return m_skillType; }
  bool isGFSkill() const { return m_skillType >= SkillType::PowerUpArmor && m_skillType <= SkillType::PowerUpHeal; }

  int skillLevel() const { return m_skillLevel; }
  bool hasSkill() const { return m_skillLevel > 0; }
  bool SetSkillLevel(int newLevel);               // false for a level that doesn't exist
  const LevelParams* GetNextLevelParams() const;  // null at the last level

  int heroLevel() const { return params().hero_level; }
  float value() const { return params().value; }
  float value2() const { return params().value2; }
  float pushBack() const { return params().pushBack; }
  float duration() const { return params().duration; }
  double cooldownDuration() const { return params().cooldown; }

  bool onSkill() const;
  bool onCooldown() const;
  float cooldownNormalized() const;  // 1 just after use, falling to 0
  void Start();
  void ResetCooldown();
  void ClearCooldown();

 private:
  int levelCount() const { return int(m_skillData->levels.size()); }
  const LevelParams& params() const { return m_skillData->levels[std::max(m_skillLevel - 1, 0)]; }

  int m_skillLevel = 0;  // 0: not learned
  SkillType m_skillType = SkillType::None;
  std::shared_ptr<const SkillsData::Skill> m_skillData;
  double m_cooldownEndTime = 0, m_skillEndTime = 0;  // on the game clock
};

}  // namespace rpg::gameitem
