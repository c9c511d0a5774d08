/*
 * Sorts a hero's backpack and announces the result. Hero::SortBackpack finds the backpack, then
 * packs it or sorts it by one of two type orders. Sort compares two slots at a time through
 * SortKey, whose elements run from the item's type down to its amount. If the sorting is None or
 * there is no such backpack, it returns false and sends no event.
 */
#include <cctype>

#include "data/plain_items.h"
#include "game/events/items.h"
#include "game/hero/hero.h"

namespace rpg::gameitem {

namespace {

using Type = GameItem::Type;
using SortOrder = std::array<Type, 4>;

// Types and items that these lists don't name come after all that they name.
constexpr SortOrder kItemsFirstOrder = {Type::Item, Type::Weapon, Type::Hat, Type::Shield};
constexpr SortOrder kItemsLastOrder = {Type::Weapon, Type::Hat, Type::Shield, Type::Item};
// clang-format off
constexpr std::string_view kItemOrder[] = {
    "item_torch", "item_bomb",
    "item_crystal_blue", "item_crystal_green", "item_crystal_yellow", "item_crystal_red", "item_crystal_purple",
    "item_crystal_red_purple", "item_crystal_gf_blue", "item_crystal_gf_red", "item_crystal_gf_green",
    "item_hc", "item_sc",
    "item_gold", "item_silver", "item_metal", "item_skin", "item_cloth", "item_leather", "item_wood", "item_stone",
    "item_shell", "item_plume",
};
// clang-format on

int IndexIn(const auto& order, const auto& value) {
  // A value that the list lacks gets the list's length, such as 23 with kItemOrder, and so sorts
  // behind the named ones.
  return int(std::ranges::find(order, value) - std::begin(order));
}

// The order of the enumerators is the sort order.
enum class Group { Beneficial, Explosive, Other };

Group GroupOf(const Item* item) {
  if (!item) return Group::Other;
  if (item->itemType() == Item::ItemType::Explosion) return Group::Explosive;
  if (item->use() == Item::Use::Eat) return item->itemValue() < 0 ? Group::Other : Group::Beneficial;
  return Item::KindOf(item->itemType()).powerUp != game::PowerUpType::None ? Group::Beneficial : Group::Other;
}

// An id that compares as in a dictionary: "_" before digits before letters, whatever their case.
std::string AlphabeticKey(std::string id) {
  for (char& c : id) c = c == '_' ? ' ' : char(std::tolower(static_cast<unsigned char>(c)));
  return id;
}

// The sort key of a filled slot. The first element that differs decides.
auto SortKey(game::IBackpackSlot& slot, const SortOrder& sortOrder) {
  const GameItem& gi = *slot.item();
  // With equal types and groups, item_gold (13) comes before item_silver (14). Two unlisted items
  // both get 23, so their ids decide; for equal ids, the smaller amount comes first.
  return std::tuple(IndexIn(sortOrder, gi.gameItemType()), GroupOf(gi.asItem()), IndexIn(kItemOrder, gi.itemID()),
                    AlphabeticKey(gi.itemID()), slot.amount());
}

void Sort(game::Backpack& backpack, const SortOrder& sortOrder) {
  backpack.Sort([&](game::IBackpackSlot& s1, game::IBackpackSlot& s2) {
    // SortKey dereferences the item, so empty slots are settled first: empty against filled gives
    // 1 - 0 = 1, which puts the empty one behind.
    if (s1.empty() || s2.empty()) return s1.empty() - s2.empty();
    auto order = SortKey(s1, sortOrder) <=> SortKey(s2, sortOrder);
    return (order > 0) - (order < 0);
  });
}

}  // namespace

bool Hero::SortBackpack(BackpackType backpackType, BackpackSortingType sortingType) {
  game::Backpack* backpack = GetBackpackInt(backpackType);
  if (!backpack) return false;
  switch (sortingType) {
    case BackpackSortingType::None: return false;
    case BackpackSortingType::Packing: backpack->Pack(); break;
    case BackpackSortingType::IWHS: Sort(*backpack, kItemsFirstOrder); break;
    case BackpackSortingType::WHSI: Sort(*backpack, kItemsLastOrder); break;
  }
  game::TQEvents::SendS2S_BackpackSlotsSorted(instanceID(), backpackType);
  return true;
}

}  // namespace rpg::gameitem
