#pragma once

#include <algorithm>
#include <concepts>
#include <memory>
#include <vector>

#include "foundation/random.h"

namespace vald {

class IRandomItemGeneratorItem {
 public:
  virtual ~IRandomItemGeneratorItem() = default;
  virtual float probability() const = 0;  // the item's weight; 0 or less: it can't be drawn now
};

// Picks a random item by weight. Recalculate gives each item its share of [0, 1]. An item whose weight has fallen to 0
// since then keeps its share, and a draw that lands there picks the next item that can be drawn, or none if no later
// one can.
template <std::derived_from<IRandomItemGeneratorItem> IT>
class RandomItemGenerator {
 public:
  RandomItemGenerator() = default;
  explicit RandomItemGenerator(const std::vector<std::shared_ptr<IT>>& items) {
    for (const auto& item : items) Add(item);
    Recalculate();
  }

  int count() const { return int(m_items.size()); }

  // The item has no share before the next Recalculate.
  void Add(std::shared_ptr<IT> item) {
    if (item) m_items.push_back({std::move(item)});
  }

  void RemoveItem(std::shared_ptr<IT> item) {
    if (std::erase_if(m_items, [&](const Item& entry) { return entry.item == item; })) Recalculate();
  }

  void Recalculate() {
    float sum = 0;
    for (const Item& entry : m_items) sum += entry.weight();
    float scale = sum > 0 ? 1 / sum : 0;
    float total = 0;
    for (Item& entry : m_items) {
      total += entry.weight() * scale;
      entry.cumulativeWeight = std::min(total, 1.0f);
    }
  }

  std::shared_ptr<IT> GetItem() const { return m_items.empty() ? nullptr : Draw()->drawable(); }

  // Draws an item and removes it. When none can be drawn, removes the last one and returns null.
  std::shared_ptr<IT> PopItem() {
    if (m_items.empty()) return nullptr;
    auto entry = Draw();
    std::shared_ptr<IT> item = entry->drawable();
    m_items.erase(entry);
    Recalculate();
    return item;
  }

 private:
  struct Item {
    std::shared_ptr<IT> item;
    float cumulativeWeight = 0;  // the upper end of the item's share

    float weight() const { return std::max(0.0f, item->probability()); }
    std::shared_ptr<IT> drawable() const { return weight() > 0 ? item : nullptr; }
  };

  // The drawn entry; the last one when no other qualifies.
  auto Draw() const {
    float r = math::Random::Default.nextFloat();
    return std::find_if(m_items.begin(), m_items.end() - 1,
                        [r](const Item& entry) { return r <= entry.cumulativeWeight && entry.weight() > 0; });
  }

  std::vector<Item> m_items;
};

}  // namespace vald
