/*
 * Lists the fields of a hero that are saved and makes a new or loaded hero usable. The constructor
 * calls Init and then sets full health. After loading, OnDeserialized repairs the item instances,
 * calls Init, and then repairs the counts and quick slots; health stays as saved. The repairs log
 * bad data and correct them instead of giving up the save.
 */
#include <unordered_set>

#include "data/game_item_manager.h"
#include "foundation/log.h"
#include "game/hero/hero.h"

// The strings are the field names in the save, so a member may be renamed but its string must
// stay. Members that aren't listed, such as m_powerUps and the two upgrade items, aren't saved
// with the hero.
RT_DESCRIBE(rpg::gameitem::Hero) {
  type.stored("health", &Hero::m_health)
      .stored("levelExperience", &Hero::m_levelExperience)
      .stored("newLevel", &Hero::newLevel)
      .stored("betterItem", &Hero::betterItem)
      .stored("newSkillUpgrade", &Hero::newSkillUpgrade)
      .stored("newSkillUpgrades", &Hero::m_newSkillUpgrades)
      .stored("m_backpack", &Hero::m_backpack)
      .stored("backpacks", &Hero::m_backpacks)
      .stored("m_quickPanel", &Hero::m_quickPanel)
      .stored("equippedWeapon", &Hero::m_equippedWeapon)
      .stored("equippedHat", &Hero::m_equippedHat)
      .stored("equippedShield", &Hero::m_equippedShield)
      .stored("defaultWeapon", &Hero::m_defaultWeapon)
      .stored("healthPoints", &Hero::m_healthPoints)
      .stored("damagePoints", &Hero::m_damagePoints)
      .stored("armorPoints", &Hero::m_armorPoints)
      .stored("blockPoints", &Hero::m_blockPoints)
      .stored("unusedPoints", &Hero::m_unusedPoints)
      .stored("skills", &Hero::m_skills)
      .stored("quickSkills", &Hero::m_quickSkills)
      .stored("customisation", &Hero::customisation);
}

RT_DESCRIBE_NESTED(rpg::gameitem::Hero, Customisation) {
  type.stored("hair", &Customisation::hair)
      .stored("glasses", &Customisation::glasses)
      .stored("mask", &Customisation::mask)
      .stored("body", &Customisation::body);
}

namespace rpg::gameitem {

using vald::LOG;

static const GameItemManager::HeroMaker s_maker([](std::string_view itemID, std::string instanceID) {
  return std::shared_ptr<GameItem>(std::make_shared<Hero>(itemID, std::move(instanceID)));
});

Hero::Hero(std::string_view itemID, std::string instanceID) : UpgradableGameItem(itemID, std::move(instanceID)) {
  Init();
  m_health = float(maxHealth());
}

std::shared_ptr<const vald::store::IPrice> Hero::price() const {
  return GetHeroLevel(2) ? GetHeroLevel(2)->price() : nullptr;
}

// Looks up data that aren't saved, and fills in what a new hero or an old save lacks.
void Hero::Init() {
  m_heroUpgrades = GameParamManager::GetHero(itemID());
  Parameter campChestUpgrades = GameParamManager::GetHerobackpack(CAMPCHEST_UPGRADE_PARAMETER_NAME);
  Parameter backpackUpgrades = GameParamManager::GetHerobackpack(BACKPACK_UPGRADE_PARAMETER_NAME);
  // Has to come before the slot counts below: GetFirstSlotCount reads them through GetParameter.
  SetParameters({m_heroUpgrades, campChestUpgrades, backpackUpgrades});

  auto makeUpgradable = [this](std::string_view name, Parameter upgrades) {
    auto good = std::make_shared<CustomUpgradableGameItem>(name, instanceID(), std::move(upgrades), Type::Hero);
    // The hero's own upgrade index is the one that counts; the item gets a copy, which
    // CheckBackpackSlotCount renews after an upgrade.
    good->SetUpgradeIndex(name, GetUpgradeIndex(name));
    return good;
  };
  m_campChestGameItem = makeUpgradable(CAMPCHEST_UPGRADE_PARAMETER_NAME, campChestUpgrades);
  m_backpackGameItem = makeUpgradable(BACKPACK_UPGRADE_PARAMETER_NAME, backpackUpgrades);

  if (m_backpack.slotCount() == 0) m_backpack.IncreaseSlotCount(GetFirstSlotCount(BackpackType::Backpack));
  // Drops a chest without slots too, so that GetBackpackInt makes a new one with the first items.
  m_backpacks.EraseIf(
      [](const auto& entry) { return entry.first != BackpackType::CampChest || entry.second.slotCount() == 0; });
  if (m_quickPanel.slotCount() == 0) m_quickPanel = game::QuickPanel(QUICK_SLOT_COUNT);
  if (m_quickSkills.empty()) m_quickSkills.resize(QUICK_SKILL_SLOT_COUNT);
  // Later loops over m_skills use the pointers without a check.
  m_skills.EraseIf([](const auto& entry) { return !entry.second; });
}

// Repairs after loading

void Hero::OnDeserialized() {
  // Comes before Init because the hero himself may get a new instance id here, and Init passes
  // that id to the upgrade items.
  RepairInstances();
  Init();
  RepairCounts();
  RepairQuickSlots();
}

// Gives every item instance an id, and removes those that the hero has twice.
void Hero::RepairInstances() {
  // The first holder of an id keeps it. The order is the hero, default weapon, equipped things,
  // main backpack, other backpacks: a sword that is both the default weapon and in a slot is
  // removed from the slot.
  std::unordered_set<std::string> seen;
  auto isCopy = [&](GameItem* gi) {
    auto* instance = dynamic_cast<GameItemInstance*>(gi);
    // Empty slots and things without an instance aren't copies, so they may occur many times.
    if (!instance) return false;
    if (instance->instanceID().empty()) {
      LOG::ErrorF("Hero: {0} has no instance id", gi->itemID());
      instance->ReplaseInstanceID(GameItemManager::GenerateInstanceID());
    }
    if (seen.insert(gi->instanceID()).second) return false;
    LOG::ErrorF("Hero: {0} {1} is held twice", gi->itemID(), gi->instanceID());
    return true;
  };
  auto dropCopies = [&](game::Backpack& backpack) {
    for (int i = 0; i < backpack.slotCount(); ++i)
      if (isCopy(backpack.GetSlot(i)->item().get())) backpack.ClearSlot(i);
  };

  isCopy(this);
  if (isCopy(m_defaultWeapon.get())) m_defaultWeapon = nullptr;
  // If both names stand for the same weapon, keeps one object for both.
  if (Same(m_equippedWeapon, m_defaultWeapon)) m_defaultWeapon = m_equippedWeapon;
  else if (isCopy(m_equippedWeapon.get())) m_equippedWeapon = nullptr;
  if (isCopy(m_equippedHat.get())) m_equippedHat = nullptr;
  if (isCopy(m_equippedShield.get())) m_equippedShield = nullptr;
  dropCopies(m_backpack);
  for (auto& [type, backpack] : m_backpacks) dropCopies(backpack);
}

void Hero::RepairCounts() {
  for (int* count :
       {&m_levelExperience, &m_healthPoints, &m_damagePoints, &m_armorPoints, &m_blockPoints, &m_unusedPoints}) {
    if (*count >= 0) continue;
    LOG::ErrorF("Hero: {0} can't have {1} points or experience", instanceID(), *count);
    *count = 0;
  }
}

void Hero::RepairQuickSlots() {
  // The entries go one by one through SetSlot of a new panel, so the panel has the right size and
  // what SetSlot refuses is left out. The comparison afterwards also notices a different number of
  // slots.
  game::QuickPanel stored = std::exchange(m_quickPanel, game::QuickPanel(QUICK_SLOT_COUNT));
  for (int i = 0; i < QUICK_SLOT_COUNT; ++i) m_quickPanel.SetSlot(i, std::string(stored.GetItem(i)));
  if (!std::ranges::equal(stored.slots(), m_quickPanel.slots()))
    LOG::ErrorF("Hero: {0} has an invalid quick panel", instanceID());

  if (std::ssize(m_quickSkills) == QUICK_SKILL_SLOT_COUNT) return;
  LOG::ErrorF("Hero: {0} has {1} quick skills", instanceID(), m_quickSkills.size());
  // Keeps the first entries and cuts or adds at the end.
  m_quickSkills.resize(QUICK_SKILL_SLOT_COUNT);
}

}  // namespace rpg::gameitem
