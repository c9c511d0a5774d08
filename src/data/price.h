#pragma once

#include "foundation/store/interfaces.h"

namespace rpg {

// An amount times a factor, in single precision and rounded up: 10 times 1.1 is 11, 3 times 1.5 is 5.
int ScaleAmount(int amount, float factor);

// Amounts of items, one line an item, in the order in which they were first added.
class Price : public vald::store::IStorePrice {
 public:
  class ItemPrice : public vald::store::IItemPrice {
   public:
    ItemPrice(std::string itemID, int amount) : m_itemID(std::move(itemID)), m_amount(amount) {}

    const std::string& itemID() const override { return m_itemID; }
    int amount() const override { return ScaleAmount(m_amount, priceMultiplier()); }
    int notScaledAmount() const { return m_amount; }
    void Add(int amount);  // ignores amounts below 1

   private:
    std::string m_itemID;
    int m_amount;
  };

  // Set by the difficulty; 1 at first. A change applies to every price at once.
  static float priceMultiplier();
  static void SetPriceMultiplier(float multiplier);

  void AddPrice(std::string_view itemID, int amount);  // ignores an empty id, and amounts below 1
  int priceCount() const override { return int(m_prices.size()); }
  const ItemPrice& GetPrice(int index) const override { return m_prices[index]; }

  friend Price operator+(Price sum, const Price& other);

 private:
  std::vector<ItemPrice> m_prices;
};

}  // namespace rpg
