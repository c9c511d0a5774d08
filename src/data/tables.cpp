#include "data/tables.h"

#include "data/csv.h"
#include "data/plain_items.h"
#include "foundation/log.h"

namespace xlsdata {

template <class Row>
const rt::Type& Table<Row>::StaticType() {
  static const rt::Type type =
      rt::DefineClass<Table, rt::Asset>((Row::StaticType().name + ".Table").c_str(), [](rt::ClassBuilder<Table>&) {});
  return type;
}

// Checks that a row's key is a valid id. It isn't if a comma is missing, for instance: then the id contains the next
// cell.
static void Check(const XLSDataParam& row, int) {
  if (std::ranges::any_of(row.id, [](unsigned char letter) { return !std::isalnum(letter) && letter != '_'; }))
    throw std::runtime_error(fmt::format("column id: \"{}\" is no id", row.id));
}
static void Check(const DropItemRow&, int) {}
static void Check(const TextRow&, int) {}
static void Check(const DialogRow&, int) {}

// An item of an unknown type only has no effect. So this mistake is logged, but the table is good.
static void Check(const ItemRow& row, int line) {
  Check(static_cast<const XLSDataParam&>(row), line);
  using rpg::gameitem::Item;
  const auto isIt = [&](const auto& entry) { return Item::KindOf(Item::ItemType(entry.second)).name == row.type; };
  if (std::ranges::none_of(rt::TypeOf<Item::ItemType>().enumerators, isIt))
    vald::LOG::ErrorF("items.csv: line {0}, column type: there is no type \"{1}\"", line, row.type);
}

template <class Row>
static std::unique_ptr<rt::Asset> ReadTable(std::string_view text) {
  auto table = std::make_unique<Table<Row>>();
  ReadCsv(
      text, Row::StaticType(), [&] { return &table->data.emplace_back(); },
      [&](int line) { Check(table->data.back(), line); });
  return table;
}

// Describes a row by its columns, and lets content hold a table of such rows in files with this ending.
// clang-format off
#define COLUMNS(first, ...) .editor(#first, &RtSelf::first) __VA_OPT__(COLUMNS_AGAIN RT_PARENS (__VA_ARGS__))
#define COLUMNS_AGAIN() COLUMNS
#define TABLE(ending, Row, ...)                                                                             \
  RT_DESCRIBE(xlsdata::Row) { type RT_EXPAND(COLUMNS(__VA_ARGS__)); }                                    \
  template const rt::Type& Table<Row>::StaticType();                                                     \
  static const rt::Resources::RegisteredLoader s_##Row(ending, &Table<Row>::StaticType, &ReadTable<Row>)
// clang-format on

#define CRYSTALS                                                                                                 \
  crystal_blue, crystal_green, crystal_yellow, crystal_red, crystal_purple, crystal_red_purple, crystal_gf_blue, \
      crystal_gf_red, crystal_gf_green
#define ARMOR_AMOUNTS sc, hc, wood, stone, skin, cloth, leather, metal, silver, gold, CRYSTALS
#define CREATURE                                                                                           \
  id, health, protection_health, damage, push_back, radius, melee_attack_distance, ranged_attack_distance, \
      attack_interval, speed

TABLE(".weapons.csv", WeaponRow, id, upgrade, hero_level, damage, push_back, sc, hc, wood, stone, metal, silver, gold,
      CRYSTALS);
TABLE(".hats.csv", HatRow, id, upgrade, hero_level, armor, ARMOR_AMOUNTS);
TABLE(".shields.csv", ShieldRow, id, upgrade, hero_level, block, ARMOR_AMOUNTS);
TABLE(".heroes.csv", HeroRow, id, upgrade, experience, points, health, damage, armor, default_weapon);
TABLE(".backpacks.csv", BackpackRow, id, slot_count, sc, hc, wood, metal, silver, gold, skin, cloth, leather);
TABLE(".items.csv", ItemRow, id, hero_level, type, value, svalue, sc, hc, wood, stone, metal, silver, leather, cloth,
      plant_reddope, plume, mushroom_yellow, mushroom_purple, mushroom_red, mushroom_blue, mushroom_gloamfen);
TABLE(".enemies.csv", EnemyRow, CREATURE, fearLight, stationary, experience, drop, company);
TABLE(".pets.csv", PetRow, CREATURE);
TABLE(".hp.csv", HPRow, id, health, radius, drop, experience);
TABLE(".interactables.csv", InteractableRow, id, type, duration, cooldown, needed_item, give_item, value, value2,
      health, radius);
TABLE(".drops.csv", DropRow, id, prob, sub_prob, always, item, count, count2);
TABLE(".drop_items.csv", DropItemRow, item, next_drop, next_drop2);
TABLE(".buildings.csv", BuildingRow, id, type, upgrade, house_level, build_time, cost_sc, cost_hc, cost_r1, cost_r2,
      param_1, param_2);
TABLE(".islands.csv", IslandRow, id, building, building_level, tourch_count, scene);
TABLE(".texts.csv", TextRow, text_id, ru, en, de, fr, zh, hk, ja, pt, es);
TABLE(".dialogs.csv", DialogRow, dialog_id, actor, ru, en);

}  // namespace xlsdata

RT_DESCRIBE(rpg::Descriptions) {
  type.stored("descriptions", &Descriptions::descriptions);
}

RT_DESCRIBE_NESTED(rpg::Descriptions, Description) {
  type.stored("description", &Description::description).stored("image", &Description::image);
}
