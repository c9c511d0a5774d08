#pragma once

#include <cstdint>
#include <functional>
#include <unordered_map>

#include "foundation/store/interfaces.h"
#include "runtime/core/ordered_map.h"

namespace vald::store {

class Transaction;

// Buys, sells, gives, takes and upgrades for one owner, whose holdings it reaches through a storage. Currencies are
// goods like any other. An operation that answers false leaves money and goods as they were.
class Store {
 public:
  using CreateInstanceDelegate = std::function<std::shared_ptr<IInstance>(std::string_view id)>;
  static constexpr std::string_view INVALID_INSTANCE_ID = "";

  // Only the first call counts. The factory's instances must be upgradable goods.
  void Init(const IStoreItems& items, std::shared_ptr<IStoreStorage> storage, CreateInstanceDelegate createInstance);

  // The catalogue
  bool IsValidID(std::string_view id) const { return GetStoreItem(id) != nullptr; }
  std::shared_ptr<const IItem> GetStoreItem(std::string_view id) const;
  template <class T>
  std::shared_ptr<const T> GetStoreItem(std::string_view id) const {
    return std::dynamic_pointer_cast<const T>(GetStoreItem(id));
  }
  static bool IsLifetime(const IItem* item);
  void SetLivetimeItem(std::string_view id);

  // Buying. The goods are added before the price is taken, so they need free room.
  bool CanBuyItem(std::string_view id, int amount) const;
  int GetCanBuyItemAmount(std::string_view id) const;  // the largest int for what is free
  bool BuyItem(std::string_view id, int amount);       // a pack, or a good that is no instance
  // buys one upgradable good; `instanceID` receives the id of the new instance
  bool BuyItem(std::string_view id, std::string& instanceID);

  // Selling, at the good's own sell price or at the one given. The price is that of one unit.
  bool CanSellItem(std::string_view id) const;
  bool CanSellItem(std::string_view id, int amount, const IStorePrice* sellPrice) const;
  bool SellItem(std::string_view id);
  bool SellItem(std::string_view id, int amount, const IStorePrice* sellPrice);
  bool CanSellItemInstance(std::string_view instanceID) const;
  bool CanSellItemInstance(std::string_view instanceID, const IStorePrice* sellPrice) const;
  bool SellItemInstance(std::string_view instanceID);
  bool SellItemInstance(std::string_view instanceID, const IStorePrice* sellPrice);

  // Without payment
  bool GiveItem(std::string_view id, int amount = 1);
  bool GiveItemInstance(std::shared_ptr<IGoodInstance> gi);
  bool TakeGood(std::string_view id, int amount);
  bool TakeGoodInstance(std::string_view instanceID);
  std::shared_ptr<IGoodInstance> GetGoodInstance(std::string_view instanceID) const;
  int GetGoodAmount(std::string_view id) const;

  // Upgrades by one step, at that step's price
  bool CanUpgradeInstance(std::string_view instanceID, std::string_view parameterID) const;
  bool UpgradeInstance(std::string_view instanceID, std::string_view parameterID);

 private:
  struct NextUpgrade {
    std::shared_ptr<IUpgradableGood> good;
    int upgradeIndex = 0;
    std::shared_ptr<const IPrice> price;  // null when there is no next step
  };

  void ValidateStoreItems(const IStoreItems& items);
  NextUpgrade FindNextUpgrade(std::string_view instanceID, std::string_view parameterID) const;
  int MaxAffordableAmount(const IPrice* price) const;  // how many times the owner can pay it

  // Steps of a transaction. Counts are wide, so that amounts can be multiplied before they are checked.
  bool Add(Transaction& transaction, const IStorePrice& price, int n) const;
  bool AddItem(Transaction& transaction, std::string_view id, std::int64_t n) const;
  bool AddPack(Transaction& transaction, const IPack& pack, int n) const;

  std::unordered_map<std::string, std::shared_ptr<const IItem>, rt::TextHash, std::equal_to<>> m_validItems;
  std::shared_ptr<IStoreStorage> m_storage;  // null before Init
  CreateInstanceDelegate m_createInstance;
};

}  // namespace vald::store
