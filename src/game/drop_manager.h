#pragma once

#include <span>

#include "foundation/random_item_generator.h"
#include "runtime/core/type.h"

namespace xlsdata {
struct DropItemRow;
struct DropRow;
}  // namespace xlsdata

namespace rpg::game {

using DroppedItems = rt::OrderedMap<std::string, int>;  // item id -> amount, which may be 0; empty: nothing dropped

// One group of the drop table. With the group's probability it drops all its "always" rows and one other row, chosen by
// weight.
class Drop {
 public:
  using ExclusionTest = std::function<bool(std::string_view itemID)>;

  static float crystalDropMultiplier();  // depends on the difficulty and the size of the party
  static void SetCrystalDropMultiplier(float multiplier);

  Drop() = default;
  Drop(std::span<const xlsdata::DropRow> rows, const ExclusionTest& isExcluded);

  DroppedItems GenerateDrop();
  const std::vector<std::string>& allItems() const { return m_allItems; }

 private:
  struct Item : vald::IRandomItemGeneratorItem {
    Item(const xlsdata::DropRow& row, ExclusionTest isExcluded);
    float probability() const override { return isExcluded(item) ? 0 : weight; }
    int DrawAmount() const;

    std::string item;
    int count, count2;  // the least and the most
    float weight;
    ExclusionTest isExcluded;
  };

  float m_probability = 0;
  vald::RandomItemGenerator<Item> m_generator;
  std::vector<Item> m_alwaysItems;
  std::vector<std::string> m_allItems;
};

// Rolls the drop groups. A rare item that has just dropped is left out of the next few rolls that could give it.
class DropManager : public rt::Record {
  RT_CLASS(DropManager, rt::Record)
 public:
  bool enableExclusions = false;

  DropManager() = default;
  DropManager(const DropManager&) = delete;  // the drop groups contain pointers to this object
  DropManager& operator=(const DropManager&) = delete;

  void Init(const std::vector<xlsdata::DropItemRow>& dropItems,
            const std::vector<std::vector<xlsdata::DropRow>>& drops);
  DroppedItems Drop(std::string_view dropID);
  bool IsExcluded(std::string_view id) const;

 private:
  struct Exclusion {
    // After a drop, the item is left out of a random number of rolls: at least `minRolls`, fewer than `rollsBound`.
    int minRolls = 0, rollsBound = 0;
  };
  void OnDropItem(std::string_view id);

  rt::OrderedMap<std::string, int> m_exclusionCounters;  // rolls left; the only stored member
  rt::OrderedMap<std::string, Exclusion> m_exclusions;
  rt::OrderedMap<std::string, game::Drop> m_drops;
};

}  // namespace rpg::game
