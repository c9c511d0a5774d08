/*
 * Rolls for dropped items by group and keeps an item that has just dropped out of the draw for
 * some rolls. Init turns table rows into groups, whose items ask the manager through a callback
 * whether they are excluded. Drop rolls one group, starts the counters of what fell and then
 * counts the group's items down. The crystal multiplier is kept per peer and applies to all its
 * groups.
 */
#include "game/drop_manager.h"

#include "data/tables.h"
#include "runtime/core/peer.h"

RT_DESCRIBE(rpg::game::DropManager) {
  // Only the counters are stored; the groups and exclusion ranges come from the tables through
  // Init.
  type.stored("m_exclusionCounters", &DropManager::m_exclusionCounters);
}

namespace rpg::game {

using vald::math::Random;

namespace {

struct DropRates {
  float crystalDropMultiplier = 1;
};
rt::PerPeer<DropRates> s_rates;

}  // namespace

// --- Drop

float Drop::crystalDropMultiplier() {
  return s_rates->crystalDropMultiplier;
}

void Drop::SetCrystalDropMultiplier(float multiplier) {
  s_rates->crystalDropMultiplier = multiplier;
}

Drop::Item::Item(const xlsdata::DropRow& row, ExclusionTest isExcluded)
    : item(row.item),
      count(row.count),
      count2(std::max(row.count2, row.count)),
      weight(row.sub_prob),
      isExcluded(std::move(isExcluded)) {}

int Drop::Item::DrawAmount() const {
  int amount = Random::Default.Next(count, count2 + 1);
  if (crystalDropMultiplier() == 1 || !item.starts_with("item_crystal_")) return amount;
  float scaled = crystalDropMultiplier() * float(amount);
  // The fraction becomes a chance of one more: a multiplier of 1.5 and an amount of 3 give 4.5, so
  // 4 or, about half the time, 5.
  float whole = std::floor(scaled);
  return int(whole) + (scaled - whole >= Random::Default.nextFloat() ? 1 : 0);
}

// Needs at least one row, which Init ensures. The first row alone sets the group's probability,
// even if its item is skipped below.
Drop::Drop(std::span<const xlsdata::DropRow> rows, const ExclusionTest& isExcluded) : m_probability(rows.front().prob) {
  for (const xlsdata::DropRow& row : rows) {
    if (row.item.empty() || row.count <= 0) continue;
    if (row.always >= 1) m_alwaysItems.emplace_back(row, isExcluded);
    else m_generator.Add(std::make_shared<Item>(row, isExcluded));
    m_allItems.push_back(row.item);
  }
}

DroppedItems Drop::GenerateDrop() {
  // Zero is tested apart, because a random value of 0 would let it pass the second comparison.
  if (m_probability <= 0 || m_probability < Random::Default.nextFloat()) return {};
  m_generator.Recalculate();
  std::shared_ptr<Item> chosen = m_generator.GetItem();

  DroppedItems dropped;
  for (const Item& row : m_alwaysItems) dropped[row.item] = row.DrawAmount();
  // Assigns and doesn't add: if the item is also among those that always drop, this amount
  // replaces the other.
  if (chosen) dropped[chosen->item] = chosen->DrawAmount();
  return dropped;
}

// --- DropManager

void DropManager::Init(const std::vector<xlsdata::DropItemRow>& dropItems,
                       const std::vector<std::vector<xlsdata::DropRow>>& drops) {
  enableExclusions = true;
  for (const xlsdata::DropItemRow& row : dropItems)
    if (!row.item.empty() && row.next_drop > 0) m_exclusions[row.item] = {row.next_drop, row.next_drop2};
  // The groups' callbacks hold a pointer to this manager, so it must stay at its address after
  // Init.
  for (const std::vector<xlsdata::DropRow>& rows : drops)
    if (!rows.empty() && !rows.front().id.empty())
      m_drops[rows.front().id] = game::Drop(rows, [this](std::string_view id) { return IsExcluded(id); });
}

DroppedItems DropManager::Drop(std::string_view dropID) {
  game::Drop* group = m_drops.Get(dropID);
  if (!group) return {};
  DroppedItems dropped = group->GenerateDrop();
  // New counters are set before the countdown, which also covers the items that just dropped. If
  // Next gives 3, the counter starts at 4 and leaves this call at 3, so the item is excluded for
  // the next three rolls of groups that list it. The countdown runs even when nothing dropped.
  for (const auto& entry : dropped) OnDropItem(entry.first);
  for (const std::string& id : group->allItems())
    if (int* rollsLeft = m_exclusionCounters.Get(id); rollsLeft && *rollsLeft > 0) --*rollsLeft;
  return dropped;
}

bool DropManager::IsExcluded(std::string_view id) const {
  const int* rollsLeft = m_exclusionCounters.Get(id);
  // Switching enableExclusions off suspends only this test; counters are still set and counted
  // down.
  return enableExclusions && rollsLeft && *rollsLeft > 0;
}

void DropManager::OnDropItem(std::string_view id) {
  if (const Exclusion* exclusion = m_exclusions.Get(id))
    m_exclusionCounters[id] =
        Random::Default.Next(exclusion->minRolls, exclusion->rollsBound) + 1;  // this roll counts too
}

}  // namespace rpg::game
