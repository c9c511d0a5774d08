#pragma once

#include <functional>

#include "foundation/store/interfaces.h"

namespace vald::store {

// A transaction: the steps of one trade, which happen all or not at all. One that is destroyed before it is closed
// undoes its steps, the last one first, so that all goods find their room again.
//
//   Transaction transaction(storage);
//   return transaction.AddGoods("item_wood", 3) && transaction.TakeGoods("item_sc", 90) && transaction.Close();
class Transaction {
 public:
  explicit Transaction(IStoreStorage& storage) : m_storage(storage) {}
  ~Transaction();
  Transaction(const Transaction&) = delete;
  Transaction& operator=(const Transaction&) = delete;

  bool AddGoods(const std::string& id, int amount);  // false when the owner would have more than an int can hold
  bool TakeGoods(const std::string& id, int amount);
  bool AddGoodInstance(const std::shared_ptr<IGoodInstance>& instance);
  bool TakeGoodInstance(const std::shared_ptr<IGoodInstance>& instance);
  bool SetUpgradeIndex(const std::shared_ptr<IUpgradableGood>& good, const std::string& parameterID, int upgradeIndex);

  // A lifetime good can't be taken back, so the storage is notified only when the transaction closes.
  void SetLifetime(const std::string& id) { m_lifetimeGoods.push_back(id); }
  bool HasLifetime(const std::string& id) const;

  bool Close();  // keeps all steps; always true

 private:
  struct Step {
    std::string id;
    std::function<bool()> undo;
  };

  IStoreStorage& m_storage;
  std::vector<Step> m_steps;
  std::vector<std::string> m_lifetimeGoods;
};

}  // namespace vald::store
