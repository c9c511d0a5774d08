/*
 * Loads the game's tables once for each peer and answers lookups by item id from memory. Init
 * copies plain rows into lookups, gathers rows of equipment and heroes into ordered levels, and
 * splits the drop table into groups. Items have to be read before anything with a price, because
 * AddColumn recognizes a price column by finding its item. Later lookups return shared pointers to
 * the stored entries and log an error for an id that isn't there; before Init has succeeded they
 * find nothing.
 */
#include "data/game_param_manager.h"

#include "engine/resource_helper.h"
#include "foundation/log.h"

RT_DESCRIBE(rpg::GameParamManager_Params) {
  using Params = GameParamManager_Params;
  type.editor("_Weapons", &Params::weapons)
      .editor("_Hats", &Params::hats)
      .editor("_Shields", &Params::shields)
      .editor("_Items", &Params::items)
      .editor("_Buildings", &Params::buildings)
      .editor("_Heroes", &Params::heroes)
      .editor("_HeroBackpack", &Params::heroBackpack)
      .editor("_Enemies", &Params::enemies)
      .editor("_Pets", &Params::pets)
      .editor("_Islands", &Params::islands)
      .editor("_Drops", &Params::drops)
      .editor("_DropItems", &Params::dropItems)
      .editor("_Interactables", &Params::interactables)
      .editor("_HP", &Params::hp);
}

namespace rpg {

namespace {

using Manager = GameParamManager;
using vald::LOG;

// Bounds the slots that ReadLevels allocates for an id, which one mistyped level number could
// otherwise make enormous.
constexpr int kMaxLevels = 101;

template <class Entry>
struct Lookup {
  std::string_view name;  // what log messages call the entries
  rt::OrderedMap<std::string, std::shared_ptr<const Entry>> entries;

  std::shared_ptr<const Entry> Get(std::string_view id) const {
    // A miss is logged here, so callers needn't report it again. To test for an id that may well
    // be absent, ask `entries` directly, as AddColumn does.
    if (auto* entry = entries.Get(id)) return *entry;
    if (id.empty()) LOG::ErrorF("empty {0} name", name);
    else LOG::ErrorF("no params for {0} {1}", name, id);
    return nullptr;
  }
  std::vector<std::string> ids() const {
    std::vector<std::string> result;
    for (auto& [id, entry] : entries) result.push_back(id);
    return result;
  }
};

struct Parameters {
  Lookup<Manager::Levels<Manager::WeaponUpgrade>> weapons{"weapon"};
  Lookup<Manager::Levels<Manager::HatUpgrade>> hats{"hat"};
  Lookup<Manager::Levels<Manager::ShieldUpgrade>> shields{"shield"};
  Lookup<Manager::Levels<Manager::HeroUpgrade>> heroes{"hero"};
  Lookup<Manager::BackpackUpgradeParameter> heroBackpack{"hero backpack"};
  Lookup<xlsdata::ItemRow> items{"item"};
  Lookup<xlsdata::EnemyRow> enemies{"enemy"};
  Lookup<xlsdata::PetRow> pets{"pet"};
  Lookup<xlsdata::HPRow> hps{"hp"};
  Lookup<xlsdata::InteractableRow> interactables{"interactables"};
  std::vector<Manager::DropGroup> drops;
  std::vector<xlsdata::DropItemRow> dropItems;
  bool initialized = false;
};
rt::PerPeer<Parameters> s_parameters;

template <class Row>
std::span<const Row> RowsOf(const rt::Ref<xlsdata::Table<Row>>& table) {
  // A table left unset gives an empty span, so the readers need no null check. The span points
  // into the table's own data and copies nothing.
  return table ? table->data : std::span<const Row>();
}

template <class Row>
void ReadRows(std::span<const Row> rows, Lookup<Row>& lookup) {
  // Add refuses an id that is already there, which keeps the first row. ReadLevels does the
  // opposite for two rows of one level.
  for (const Row& row : rows)
    if (!row.id.empty() && !lookup.entries.Add(row.id, std::make_shared<Row>(row)))
      LOG::ErrorF("duplicate params for {0} {1}: the first row counts", lookup.name, row.id);
}

// Reads levels in the order of the column `upgrade`, up to the first gap. Of two rows for one level the later counts.
template <class Row, class Level>
void ReadLevels(std::span<const Row> rows, Lookup<Manager::Levels<Level>>& lookup) {
  // Collects pointers to the rows first and builds levels afterwards, so rows may come in any
  // order. Rows for levels 1, 4 and 2 give four slots with the third empty: levels 1 and 2 are
  // kept, level 4 is dropped, and the log names level 3 as missing.
  rt::OrderedMap<std::string, std::vector<const Row*>> slotsByID;
  for (const Row& row : rows) {
    if (row.id.empty()) continue;
    // The id gets its entry before the level number is checked. An id whose rows are all invalid
    // thus ends up with zero levels rather than absent, and callers that need a first level must
    // check the count.
    std::vector<const Row*>& slots = slotsByID[row.id];
    if (row.upgrade < 1 || row.upgrade > kMaxLevels) {
      // Widened before the subtraction, which would overflow for the lowest int. The logged index
      // counts from 0, unlike the column.
      LOG::ErrorF("invalid param index {0}  itemID={1}", std::int64_t(row.upgrade) - 1, row.id);
      continue;
    }
    // Only grows the vector; the new slots are null, which marks levels not seen yet.
    if (std::ssize(slots) < row.upgrade) slots.resize(row.upgrade);
    slots[row.upgrade - 1] = &row;
  }
  for (auto& [id, slots] : slotsByID) {
    std::vector<Level> levels;
    // Stops at the first null slot, so position i in the result is always level i + 1. Building an
    // equipment level also works out its price, which needs the items.
    for (std::size_t i = 0; i < slots.size() && slots[i]; ++i) levels.emplace_back(*slots[i]);
    if (levels.size() < slots.size())
      LOG::ErrorF("{0} {1} has no level {2}: those above it don't count", lookup.name, id, levels.size() + 1);
    // The levels of equipment and heroes carry a parameter name common to their kind, while
    // ReadBackpacks names them by the backpack's id.
    lookup.entries[id] =
        std::make_shared<Manager::Levels<Level>>(std::string(Level::kParameterName), std::move(levels));
  }
}

void ReadBackpacks(const xlsdata::HeroBackpack& table) {
  for (const std::string& id : table.GetIDs()) {
    std::span<const xlsdata::BackpackRow> rows = table.GetParams(id);
    // The rows are taken in the order GetParams gives them; nothing here sorts them or looks for
    // gaps.
    std::vector<Manager::BackpackUpgrade> levels(rows.begin(), rows.end());
    s_parameters->heroBackpack.entries[id] = std::make_shared<Manager::BackpackUpgradeParameter>(id, std::move(levels));
  }
}

// Skips a whole group when its first row can't drop anything.
void ReadDrops(std::span<const xlsdata::DropRow> rows) {
  // A row with an id starts a group and the rows without one continue it. Take a first row that
  // can drop, a second with count 0 and a third that can drop: the group holds the first and
  // third. Had the first row been unable to drop, all three would be skipped, up to the next id.
  // Rows before the first id are skipped too, as no group is open yet.
  bool open = false;
  for (const xlsdata::DropRow& row : rows) {
    // A row needs an item, a count of at least 1, and either a chance above 0 or the `always`
    // mark.
    bool canDrop = (row.sub_prob > 0 || row.always >= 1) && !row.item.empty() && row.count >= 1;
    if (!row.id.empty()) {
      open = row.prob > 0 && canDrop;
      // The new group is never left empty: `open` implies canDrop, so this same row is added just
      // below and becomes the group's first, the one with its id and chance.
      if (open) s_parameters->drops.emplace_back();
    }
    if (open && canDrop) s_parameters->drops.back().push_back(row);
  }
}

}  // namespace

void GameParamManager::Init() {
  if (s_parameters->initialized) return;
  auto* tables = vald::engine::ResourceHelper::Load<IParams>("Core/GameParamManager");
  if (!tables) return;
  // Set only once the tables are found, so a failed load leaves the next call free to try again.
  s_parameters->initialized = true;

  ReadRows(RowsOf(tables->items), s_parameters->items);  // first, since prices refer to items
  ReadRows(RowsOf(tables->enemies), s_parameters->enemies);
  ReadRows(RowsOf(tables->pets), s_parameters->pets);
  ReadRows(RowsOf(tables->hp), s_parameters->hps);
  ReadRows(RowsOf(tables->interactables), s_parameters->interactables);
  if (tables->heroBackpack) ReadBackpacks(*tables->heroBackpack);
  ReadLevels(RowsOf(tables->weapons), s_parameters->weapons);
  ReadLevels(RowsOf(tables->hats), s_parameters->hats);
  ReadLevels(RowsOf(tables->shields), s_parameters->shields);
  ReadLevels(RowsOf(tables->heroes), s_parameters->heroes);
  ReadDrops(RowsOf(tables->drops));
  for (const xlsdata::DropItemRow& row : RowsOf(tables->dropItems))
    if (!row.item.empty()) s_parameters->dropItems.push_back(row);
}

bool GameParamManager::loaded() {
  // Tells whether the tables were found, not whether their rows were free of errors.
  return s_parameters->initialized;
}

auto GameParamManager::GetWeapon(std::string_view id) -> std::shared_ptr<const Levels<WeaponUpgrade>> {
  return s_parameters->weapons.Get(id);
}

auto GameParamManager::GetHat(std::string_view id) -> std::shared_ptr<const Levels<HatUpgrade>> {
  return s_parameters->hats.Get(id);
}

auto GameParamManager::GetShield(std::string_view id) -> std::shared_ptr<const Levels<ShieldUpgrade>> {
  return s_parameters->shields.Get(id);
}

auto GameParamManager::GetHero(std::string_view id) -> std::shared_ptr<const Levels<HeroUpgrade>> {
  return s_parameters->heroes.Get(id);
}

auto GameParamManager::GetHerobackpack(std::string_view id) -> std::shared_ptr<const BackpackUpgradeParameter> {
  return s_parameters->heroBackpack.Get(id);
}

std::shared_ptr<const xlsdata::ItemRow> GameParamManager::GetItem(std::string_view id) {
  return s_parameters->items.Get(id);
}

std::shared_ptr<const xlsdata::EnemyRow> GameParamManager::GetEnemy(std::string_view id) {
  return s_parameters->enemies.Get(id);
}

std::shared_ptr<const xlsdata::PetRow> GameParamManager::GetPet(std::string_view id) {
  return s_parameters->pets.Get(id);
}

std::shared_ptr<const xlsdata::HPRow> GameParamManager::GetHP(std::string_view id) {
  return s_parameters->hps.Get(id);
}

std::shared_ptr<const xlsdata::InteractableRow> GameParamManager::GetInteractable(std::string_view id) {
  return s_parameters->interactables.Get(id);
}

std::vector<std::string> GameParamManager::GetWeapons() {
  return s_parameters->weapons.ids();
}

std::vector<std::string> GameParamManager::GetHats() {
  return s_parameters->hats.ids();
}

std::vector<std::string> GameParamManager::GetShields() {
  return s_parameters->shields.ids();
}

std::vector<std::string> GameParamManager::GetHeroes() {
  return s_parameters->heroes.ids();
}

std::vector<std::shared_ptr<const xlsdata::ItemRow>> GameParamManager::GetItems() {
  std::vector<std::shared_ptr<const xlsdata::ItemRow>> rows;
  // Shares the stored rows instead of copying them; only the vector is new at each call.
  for (auto& [id, row] : s_parameters->items.entries) rows.push_back(row);
  return rows;
}

const std::vector<GameParamManager::DropGroup>& GameParamManager::GetDrops() {
  // A reference into this peer's own state. Init fills the list once, so it must run before the
  // groups are read.
  return s_parameters->drops;
}

const std::vector<xlsdata::DropItemRow>& GameParamManager::GetDropItems() {
  return s_parameters->dropItems;
}

void GameParamManager::AddColumn(Price& price, const std::string& column, int amount) {
  if (amount < 1) return;
  // With `wood` at 5 the price gains 5 of "item_wood". A column such as `damage` is a whole number
  // too, but it adds nothing as long as no item is called "item_damage". GetItem would log an
  // error for each such column, hence the plain test with contains.
  std::string id = "item_" + column;
  if (s_parameters->items.entries.contains(id)) price.AddPrice(id, amount);
}

}  // namespace rpg
