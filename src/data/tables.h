#pragma once

#include <span>

#include "runtime/scene/resources.h"

// The numbers and texts of the game, one file for each table (data/csv.h). The ending tells the type of its rows:
// "Tables/game", loaded as Weapons, is Tables/game.weapons.csv. A row's members are named like its columns. Don't
// rename or reorder them: prices and languages are found by them.
namespace xlsdata {

// Rows in the order of the file.
template <class Row>
class Table : public rt::Asset {
  RT_CLASS(Table, rt::Asset)
 public:
  using Params = Row;
  std::vector<Row> data;

  // Every key once, in the order of first appearance.
  std::vector<std::string> GetIDs() const {
    rt::OrderedMap<std::string, bool> seen;
    std::vector<std::string> ids;
    for (const Row& row : data)
      if (!row.gameItemType().empty() && seen.Add(row.gameItemType(), true)) ids.push_back(row.gameItemType());
    return ids;
  }
  // The first run of rows with this key.
  std::span<const Row> GetParams(std::string_view id) const {
    auto hasKey = [id](const Row& row) { return row.gameItemType() == id; };
    auto first = std::find_if(data.begin(), data.end(), hasKey);
    return {first, std::find_if_not(first, data.end(), hasKey)};
  }
};

// A row's value in a column, which must hold a T according to the row's class description.
template <class T, class Row>
const T& Cell(const Row& row, const rt::Member& column) {
  return *reinterpret_cast<const T*>(reinterpret_cast<const char*>(&row) + column.offset);
}

struct XLSDataParam {
  std::string id;
  const std::string& gameItemType() const { return id; }  // the row's key
};

// The price columns: `wood` is an amount of "item_wood". Each table has some of them.
struct Amounts {
  int sc = 0, hc = 0;  // coins and gems
  int wood = 0, stone = 0, skin = 0, cloth = 0, leather = 0, metal = 0, silver = 0, gold = 0;
  int crystal_blue = 0, crystal_green = 0, crystal_yellow = 0, crystal_red = 0, crystal_purple = 0;
  int crystal_red_purple = 0, crystal_gf_blue = 0, crystal_gf_red = 0, crystal_gf_green = 0;
  int plant_reddope = 0, plume = 0;
  int mushroom_yellow = 0, mushroom_purple = 0, mushroom_red = 0, mushroom_blue = 0, mushroom_gloamfen = 0;
};

struct EquipmentRow : XLSDataParam, Amounts {
  int upgrade = 0;  // the level, from 1
  int hero_level = 0;
};

struct WeaponRow : EquipmentRow {
  RT_STRUCT(WeaponRow)
  int damage = 0;
  float push_back = 0;
};

struct HatRow : EquipmentRow {
  RT_STRUCT(HatRow)
  int armor = 0;
};

struct ShieldRow : EquipmentRow {
  RT_STRUCT(ShieldRow)
  int block = 0;
};

struct HeroRow : XLSDataParam {
  RT_STRUCT(HeroRow)
  int upgrade = 0;     // the level, from 1
  int experience = 0;  // needed to get from the previous level to this one
  int points = 0;
  int health = 0, damage = 0, armor = 0;
  std::string default_weapon;
};

struct BackpackRow : XLSDataParam, Amounts {
  RT_STRUCT(BackpackRow)
  int slot_count = 0;
};

struct ItemRow : XLSDataParam, Amounts {
  RT_STRUCT(ItemRow)
  int hero_level = 0;
  std::string type;
  int value = 0;
  std::string svalue;
};

struct CreatureRow : XLSDataParam {
  int health = 0, protection_health = 0, damage = 0;
  float push_back = 0, radius = 0;
  float melee_attack_distance = 0, ranged_attack_distance = 0, attack_interval = 0, speed = 0;
};

struct EnemyRow : CreatureRow {
  RT_STRUCT(EnemyRow)
  int fearLight = 0, stationary = 0;
  int experience = 0;
  std::string drop;
  float company = 0;
};

struct PetRow : CreatureRow {
  RT_STRUCT(PetRow)
};

struct HPRow : XLSDataParam {
  RT_STRUCT(HPRow)
  float health = 0, radius = 0;
  std::string drop;
  int experience = 0;
};

struct InteractableRow : XLSDataParam {
  RT_STRUCT(InteractableRow)
  std::string type;
  float duration = 0, cooldown = 0;
  std::string needed_item, give_item;
  float value = 0, value2 = 0;
  int health = 0;
  float radius = 0;
};

// A row with an id opens a group; the following rows without one belong to it.
struct DropRow : XLSDataParam {
  RT_STRUCT(DropRow)
  float prob = 0, sub_prob = 0;
  int always = 0;
  std::string item;
  int count = 0, count2 = 0;
};

struct DropItemRow {
  RT_STRUCT(DropItemRow)
  std::string item;
  int next_drop = 0, next_drop2 = 0;
  const std::string& gameItemType() const { return item; }
};

struct BuildingRow : XLSDataParam {
  RT_STRUCT(BuildingRow)
  std::string type;
  int upgrade = 0, house_level = 0;
  std::string build_time;
  int cost_sc = 0, cost_hc = 0, cost_r1 = 0, cost_r2 = 0, param_1 = 0, param_2 = 0;
};

struct IslandRow : XLSDataParam {
  RT_STRUCT(IslandRow)
  std::string building;
  int building_level = 0, tourch_count = 0;
  std::string scene;
};

struct TextRow {
  RT_STRUCT(TextRow)
  std::string text_id;
  std::string ru, en, de, fr, zh, hk, ja, pt, es;
  const std::string& gameItemType() const { return text_id; }
};

struct DialogRow {
  RT_STRUCT(DialogRow)
  std::string dialog_id, actor, ru, en;
};

using Weapons = Table<WeaponRow>;
using Hats = Table<HatRow>;
using Shields = Table<ShieldRow>;
using Heroes = Table<HeroRow>;
using HeroBackpack = Table<BackpackRow>;
using Items = Table<ItemRow>;
using Enemies = Table<EnemyRow>;
using Pets = Table<PetRow>;
using HP = Table<HPRow>;
using Interactables = Table<InteractableRow>;
using Drops = Table<DropRow>;
using DropItems = Table<DropItemRow>;
using Buildings = Table<BuildingRow>;
using Islands = Table<IslandRow>;
using UI = Table<TextRow>;
using Substitutions = Table<TextRow>;
using Dialogs = Table<DialogRow>;

}  // namespace xlsdata

namespace rpg {

// A text and a picture for each id.
class Descriptions : public rt::Record {
  RT_CLASS(Descriptions, rt::Record)
 public:
  struct Description {
    RT_STRUCT(Description)
    std::string description, image;
  };
  rt::OrderedMap<std::string, Description> descriptions;

  const Description* GetDescription(std::string_view id) const { return id.empty() ? nullptr : descriptions.Get(id); }
};

}  // namespace rpg
