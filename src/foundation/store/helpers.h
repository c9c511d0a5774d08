/*
 * Plain in-memory versions of the store's records, to be filled through constructors and setters
 * and then read through the interfaces. They check almost nothing themselves: the ids, prices and
 * lists given are kept as they come. Upgrade and UpgradeParameter leave their fields protected, so
 * that derived classes can fill them.
 */
#pragma once

#include <algorithm>
#include <climits>
#include <utility>

#include "foundation/store/interfaces.h"

// Ready-made records for the store's interfaces.
namespace vald::store::helpers {

class ItemPrice : public IItemPrice {
 public:
  ItemPrice(std::string itemID, int amount) : m_itemID(std::move(itemID)), m_amount(amount) {}

  const std::string& itemID() const override { return m_itemID; }
  int amount() const override { return m_amount; }
  void SetItemID(std::string itemID) { m_itemID = std::move(itemID); }
  void SetAmount(int amount) { m_amount = amount; }
  // Ignores zero and negative amounts and stops at INT_MAX. The sum is made in 64 bits: INT_MAX -
  // 5 plus 10 gives INT_MAX and doesn't overflow.
  void Add(int amount) {
    if (amount > 0) m_amount = int(std::min<std::int64_t>(std::int64_t(m_amount) + amount, INT_MAX));
  }

 private:
  std::string m_itemID;
  int m_amount;
};

// The virtual base lets a class combine this with IGood or IPack and still have a single IItem,
// whose id() and title() are answered here.
class Item : public virtual IItem {
 public:
  Item(std::string id, std::string title, std::string description) {
    Set(std::move(id), std::move(title), std::move(description));
  }

  const std::string& id() const override { return m_id; }
  std::string title() const override { return m_title; }
  const std::string& description() const { return m_description; }
  void SetID(std::string id) { m_id = std::move(id); }
  void SetTitle(std::string title) { m_title = std::move(title); }
  void SetDescription(std::string description) { m_description = std::move(description); }
  void Set(std::string id, std::string title, std::string description) {
    m_id = std::move(id);
    m_title = std::move(title);
    m_description = std::move(description);
  }

 private:
  std::string m_id, m_title, m_description;
};

// Has no setter: a derived class must fill m_price, and until then price() returns null.
class Upgrade : public IUpgrade {
 public:
  std::shared_ptr<const IPrice> price() const override { return m_price; }

 protected:
  std::shared_ptr<const IStorePrice> m_price;
};

// Holds its upgrades by value, and returns them with their own class.
template <class T>
class UpgradeParameter : public IUpgradeParameter {
 public:
  explicit UpgradeParameter(std::string parameterID, std::vector<T> upgrades = {})
      : m_parameterID(std::move(parameterID)), m_upgrades(std::move(upgrades)) {}

  const std::string& parameterID() const override { return m_parameterID; }
  int upgradeCount() const override { return int(m_upgrades.size()); }
  // Returns a pointer into m_upgrades, so a derived class that adds or removes steps makes earlier
  // pointers invalid. With 3 steps, indexes 0 to 2 are good, and -1 or 3 give null.
  const T* GetUpgrade(int upgradeIndex) const override {
    return upgradeIndex >= 0 && upgradeIndex < upgradeCount() ? &m_upgrades[upgradeIndex] : nullptr;
  }

 protected:
  std::string m_parameterID;
  std::vector<T> m_upgrades;
};

class StoreItems : public IStoreItems {
 public:
  const Goods& goods() const override { return m_goods; }
  const Packs& packs() const override { return m_packs; }
  void SetGoods(Goods goods) { m_goods = std::move(goods); }
  void SetPacks(Packs packs) { m_packs = std::move(packs); }
  void Set(Goods goods, Packs packs) {
    m_goods = std::move(goods);
    m_packs = std::move(packs);
  }

 private:
  Goods m_goods;
  Packs m_packs;
};

}  // namespace vald::store::helpers
