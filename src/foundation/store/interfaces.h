#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// All that the store knows of goods, prices, upgrades and their owner. A class takes the interfaces of items as virtual
// bases, because of the diamond:
//
//   class GameItem : public rt::Record, public virtual IGood {...};
//   class GameItemInstance : public GameItem, public virtual IGoodInstance {...};
//
// Prices and upgrade tables are shared and never change, and getting them allocates nothing. A plain pointer is valid
// for as long as the object that returned it.
namespace vald::store {

// Prices

class IPrice {
 public:
  virtual ~IPrice() = default;
};

// One line of a price.
class IItemPrice {
 public:
  virtual ~IItemPrice() = default;
  virtual const std::string& itemID() const = 0;
  virtual int amount() const = 0;  // may be computed at every call
};

// A price in goods, the only kind that the store can pay: for (const IItemPrice& line : price.prices()) ...
class IStorePrice : public IPrice {
 public:
  virtual int priceCount() const = 0;
  virtual const IItemPrice& GetPrice(int index) const = 0;

  struct Lines {
    struct Iterator {
      const IStorePrice* price;
      int index;
      const IItemPrice& operator*() const { return price->GetPrice(index); }
      void operator++() { ++index; }
      bool operator==(const Iterator&) const = default;
    };
    const IStorePrice* price;
    Iterator begin() const { return {price, 0}; }
    Iterator end() const { return {price, price->priceCount()}; }
  };
  Lines prices() const { return {this}; }
};

// Upgrades

// One upgrade step.
class IUpgrade {
 public:
  virtual ~IUpgrade() = default;
  virtual std::shared_ptr<const IPrice> price() const = 0;  // for reaching this step
};

// The upgrade steps of one parameter of an item.
class IUpgradeParameter {
 public:
  virtual ~IUpgradeParameter() = default;
  virtual const std::string& parameterID() const = 0;
  virtual int upgradeCount() const = 0;
  virtual const IUpgrade* GetUpgrade(int upgradeIndex) const = 0;  // null where there is no such step

  std::vector<const IUpgrade*> upgrades() const;  // a new list
};

// Items

class IItem {
 public:
  virtual ~IItem() = default;
  virtual const std::string& id() const = 0;
  virtual std::string title() const = 0;
};

class IGood : public virtual IItem {
 public:
  virtual bool lifetime() const = 0;  // can be owned only once, and is then kept for good
  virtual std::shared_ptr<const IPrice> price() const = 0;
  virtual std::shared_ptr<const IStorePrice> sellPrice() const = 0;
};

class IInstance {
 public:
  virtual ~IInstance() = default;
  virtual const std::string& instanceID() const = 0;
};

// An owned copy of a good.
class IGoodInstance : public virtual IGood, public virtual IInstance {};

class IUpgradableGood : public virtual IGoodInstance {
 public:
  virtual std::span<const std::shared_ptr<const IUpgradeParameter>> parameters() const = 0;
  virtual const IUpgradeParameter* GetParameter(std::string_view parameterID) const = 0;
  virtual int GetUpgradeIndex(std::string_view parameterID) const = 0;  // the step that this parameter has reached
  virtual bool SetUpgradeIndex(std::string_view parameterID, int upgradeIndex) = 0;
};

// One line of a pack.
class IItemPack : public virtual IItem {
 public:
  virtual std::shared_ptr<const IItem> item() const = 0;
  virtual int amount() const = 0;
};

// Fixed amounts of other items of the catalogue, for one price.
class IPack : public virtual IItem {
 public:
  virtual bool lifetime() const = 0;
  virtual std::span<const std::shared_ptr<const IItemPack>> itemPacks() const = 0;
  virtual std::shared_ptr<const IPrice> price() const = 0;
};

// The two sides of a trade

// A catalogue.
class IStoreItems {
 public:
  using Goods = std::vector<std::shared_ptr<const IGood>>;
  using Packs = std::vector<std::shared_ptr<const IPack>>;

  virtual ~IStoreItems() = default;
  virtual const Goods& goods() const = 0;
  virtual const Packs& packs() const = 0;
};

// The goods of one owner. An operation that returns false has changed nothing.
class IStoreStorage {
 public:
  virtual ~IStoreStorage() = default;
  virtual bool AddGoods(std::string_view id, int amount) = 0;
  virtual bool TakeGoods(std::string_view id, int amount) = 0;
  virtual int GetGoodAmount(std::string_view id) const = 0;
  virtual std::shared_ptr<IGoodInstance> GetGoodInstance(std::string_view instanceID) const = 0;
  virtual bool AddGoodInstance(std::shared_ptr<IGoodInstance> instance) = 0;
  virtual bool TakeGoodInstance(std::string_view instanceID) = 0;
  virtual bool HasLifetime(std::string_view id) const = 0;  // already owns this item for life
  virtual void SetLifetime(std::string_view id) = 0;
};

}  // namespace vald::store
