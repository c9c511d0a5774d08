/*
 * Applies each step of a trade to the storage at once and records, for each that succeeds, the
 * call that reverses it. A step that fails records nothing, so the caller can simply drop the
 * transaction and the destructor then runs the recorded calls. Closing empties the record, and
 * only then is the storage told of lifetime goods.
 */
#include "foundation/store/transaction.h"

#include <algorithm>
#include <limits>

#include "foundation/log.h"

namespace vald::store {

Transaction::~Transaction() {
  for (auto step = m_steps.rbegin(); step != m_steps.rend(); ++step)
    if (!step->undo()) LOG::ErrorF("Store: unable to undo the change of {0}", step->id);
}

bool Transaction::AddGoods(const std::string& id, int amount) {
  // Compares by subtraction because the sum itself could overflow: with 2147483600 held, 47 more
  // fit and 48 are refused.
  if (m_storage.GetGoodAmount(id) > std::numeric_limits<int>::max() - amount) return false;
  if (!m_storage.AddGoods(id, amount)) return false;
  m_steps.push_back({id, [=, this] { return m_storage.TakeGoods(id, amount); }});
  return true;
}

bool Transaction::TakeGoods(const std::string& id, int amount) {
  if (!m_storage.TakeGoods(id, amount)) return false;
  m_steps.push_back({id, [=, this] { return m_storage.AddGoods(id, amount); }});
  return true;
}

bool Transaction::AddGoodInstance(const std::shared_ptr<IGoodInstance>& instance) {
  if (!m_storage.AddGoodInstance(instance)) return false;
  m_steps.push_back({instance->id(), [=, this] { return m_storage.TakeGoodInstance(instance->instanceID()); }});
  return true;
}

bool Transaction::TakeGoodInstance(const std::shared_ptr<IGoodInstance>& instance) {
  if (!m_storage.TakeGoodInstance(instance->instanceID())) return false;
  m_steps.push_back({instance->id(), [=, this] { return m_storage.AddGoodInstance(instance); }});
  return true;
}

bool Transaction::SetUpgradeIndex(const std::shared_ptr<IUpgradableGood>& good, const std::string& parameterID,
                                  int upgradeIndex) {
  // Has to be read before the change, since the undo call needs the old index.
  int before = good->GetUpgradeIndex(parameterID);
  if (!good->SetUpgradeIndex(parameterID, upgradeIndex)) return false;
  m_steps.push_back({good->id(), [=] { return good->SetUpgradeIndex(parameterID, before); }});
  return true;
}

bool Transaction::HasLifetime(const std::string& id) const {
  return std::ranges::count(m_lifetimeGoods, id) > 0 || m_storage.HasLifetime(id);
}

bool Transaction::Close() {
  // With the record empty, the destructor finds nothing to reverse.
  m_steps.clear();
  for (const std::string& id : m_lifetimeGoods) m_storage.SetLifetime(id);
  return true;
}

}  // namespace vald::store
