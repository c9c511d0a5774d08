/*
 * Buys, sells, gives and upgrades the goods of one owner, against a catalogue that is checked
 * once, in Init. Changes with several steps go through a Transaction, whose Close comes last and
 * is reached only if each step before it succeeded. Spend takes a price from the owner and Add
 * pays one out, while AddItem and AddPack call each other to unpack packs into goods. Before Init
 * the catalogue is empty and there is no storage, so lookups find nothing and operations return
 * false.
 */
#include "foundation/store/store.h"

#include <algorithm>
#include <limits>
#include <unordered_set>

#include "foundation/log.h"
#include "foundation/store/transaction.h"

namespace vald::store {
namespace {

constexpr int kMaxAmount = std::numeric_limits<int>::max();

// Null for a null item, for one that is neither good nor pack, and where the item has no price.
// MaxAffordableAmount counts a null price as one that can't be paid.
std::shared_ptr<const IPrice> PriceOf(const IItem* item) {
  if (auto* good = dynamic_cast<const IGood*>(item)) return good->price();
  if (auto* pack = dynamic_cast<const IPack*>(item)) return pack->price();
  return nullptr;
}

std::shared_ptr<const IStorePrice> SellPriceOf(const std::shared_ptr<const IGood>& good) {
  return good ? good->sellPrice() : nullptr;
}

// Parameters are looked up by their ID, so a good that has two with the same ID is refused. Null
// entries are passed over.
bool HasDistinctParameters(const IGood& good) {
  auto* upgradable = dynamic_cast<const IUpgradableGood*>(&good);
  if (!upgradable) return true;
  std::unordered_set<std::string_view> ids;
  return std::ranges::all_of(upgradable->parameters(), [&](const auto& parameter) {
    return !parameter || ids.insert(parameter->parameterID()).second;
  });
}

// Makes a lifetime good the owner's for good. False when he owns it already; goods of other kinds need nothing.
bool ClaimLifetimeGood(Transaction& transaction, const IGood& good, std::string_view kind) {
  if (!good.lifetime()) return true;
  if (transaction.HasLifetime(good.id())) {
    LOG::ErrorF("Store: unable to add lifetime {0} {1} because already own it", kind, good.id());
    return false;
  }
  transaction.SetLifetime(good.id());
  return true;
}

// Takes the price n times, which the owner must be able to afford. Skips lines whose amount is 0: the difficulty scales
// them.
bool Spend(Transaction& transaction, const IPrice& price, int n) {
  // The cast throws for a price that isn't in goods, so callers first check with
  // MaxAffordableAmount, which gives 0 for such a price. That check also keeps n * amount within
  // int: an owner of 10 who pays 3 a time has n of at most 3, which makes 9.
  for (const IItemPrice& line : dynamic_cast<const IStorePrice&>(price).prices())
    if (line.amount() > 0 && !transaction.TakeGoods(line.itemID(), n * line.amount())) return false;
  return true;
}

}  // namespace

// The catalogue

void Store::Init(const IStoreItems& items, std::shared_ptr<IStoreStorage> storage,
                 CreateInstanceDelegate createInstance) {
  // Only the first call counts. The storage must not be null, because the catalogue would still be
  // filled and later calls would go through the null pointer.
  if (m_storage) return;
  m_storage = std::move(storage);
  m_createInstance = std::move(createInstance);
  ValidateStoreItems(items);
}

void Store::ValidateStoreItems(const IStoreItems& items) {
  std::unordered_set<std::string_view> seen;
  // Goods and packs share one set of ids. An id counts as seen even if its item is then refused,
  // so a later item with the same id is still a duplicate.
  auto isNew = [&](const IItem& item) {
    if (seen.insert(item.id()).second) return true;
    LOG::ErrorF("Store: duplicate id={0}", item.id());
    return false;
  };
  // Packs are read in list order: if A holds B and B is listed after A, then B isn't known yet and
  // A is left out.
  auto isKnown = [&](const auto& line) { return line->item() && IsValidID(line->item()->id()); };

  for (const auto& good : items.goods())
    if (isNew(*good) && HasDistinctParameters(*good)) m_validItems.emplace(good->id(), good);
  // Accepts a pack only if all that it holds was accepted before: so no pack holds itself.
  for (const auto& pack : items.packs())
    if (isNew(*pack) && std::ranges::all_of(pack->itemPacks(), isKnown)) m_validItems.emplace(pack->id(), pack);
}

std::shared_ptr<const IItem> Store::GetStoreItem(std::string_view id) const {
  auto found = m_validItems.find(id);
  return id.empty() || found == m_validItems.end() ? nullptr : found->second;
}

bool Store::IsLifetime(const IItem* item) {
  if (auto* good = dynamic_cast<const IGood*>(item)) return good->lifetime();
  auto* pack = dynamic_cast<const IPack*>(item);
  return pack && pack->lifetime();
}

// Also works for an item whose own lifetime() is false. Once marked, the item can be neither
// bought nor sold.
void Store::SetLivetimeItem(std::string_view id) {
  if (IsValidID(id)) m_storage->SetLifetime(id);
}

// Buying

bool Store::CanBuyItem(std::string_view id, int amount) const {
  return amount > 0 && amount <= GetCanBuyItemAmount(id);
}

// Looks only at the price and at lifetime ownership. A purchase within this amount can still fail,
// for example when a pack holds a lifetime good that is owned already.
int Store::GetCanBuyItemAmount(std::string_view id) const {
  auto item = GetStoreItem(id);
  if (!item || m_storage->HasLifetime(id)) return 0;
  return MaxAffordableAmount(PriceOf(item.get()).get());
}

bool Store::BuyItem(std::string_view id, int amount) {
  // Goods that exist as instances are refused here; upgradable ones are bought through the
  // overload that returns an instanceID. Passing CanBuyItem also proves that the price below is
  // not null and is one that Spend can take.
  if (!CanBuyItem(id, amount) || GetStoreItem<IGoodInstance>(id)) return false;
  auto price = PriceOf(GetStoreItem(id).get());
  Transaction transaction(*m_storage);
  return AddItem(transaction, id, amount) && Spend(transaction, *price, amount) && transaction.Close();
}

bool Store::BuyItem(std::string_view id, std::string& instanceID) {
  // The good is found before instanceID is written, and good->id() is used from then on, so id may
  // be a view of the very string that instanceID refers to.
  auto good = GetStoreItem<IUpgradableGood>(id);
  instanceID = INVALID_INSTANCE_ID;
  if (!good || !CanBuyItem(good->id(), 1)) return false;

  Transaction transaction(*m_storage);
  if (!ClaimLifetimeGood(transaction, *good, "upgradable good")) return false;
  // The delegate may return null or an instance that isn't upgradable: both end up null here, and
  // the purchase fails before anything is spent.
  auto instance = std::dynamic_pointer_cast<IUpgradableGood>(m_createInstance(good->id()));
  if (!instance || !transaction.AddGoodInstance(instance) || !Spend(transaction, *good->price(), 1)) return false;
  instanceID = instance->instanceID();
  return transaction.Close();
}

// Selling

bool Store::CanSellItem(std::string_view id) const {
  return CanSellItem(id, 1, SellPriceOf(GetStoreItem<IGood>(id)).get());
}

// The caller's sellPrice applies to one piece, and null means not for sale. The overloads without
// a price take it from the catalogue, so they refuse an id that isn't a good.
bool Store::CanSellItem(std::string_view id, int amount, const IStorePrice* sellPrice) const {
  return IsValidID(id) && amount > 0 && sellPrice && !m_storage->HasLifetime(id) && GetGoodAmount(id) >= amount;
}

bool Store::SellItem(std::string_view id) {
  return SellItem(id, 1, SellPriceOf(GetStoreItem<IGood>(id)).get());
}

bool Store::SellItem(std::string_view id, int amount, const IStorePrice* sellPrice) {
  if (!CanSellItem(id, amount, sellPrice)) return false;
  Transaction transaction(*m_storage);
  return transaction.TakeGoods(std::string(id), amount) && Add(transaction, *sellPrice, amount) && transaction.Close();
}

bool Store::CanSellItemInstance(std::string_view instanceID) const {
  return CanSellItemInstance(instanceID, SellPriceOf(GetGoodInstance(instanceID)).get());
}

bool Store::CanSellItemInstance(std::string_view instanceID, const IStorePrice* sellPrice) const {
  if (instanceID.empty() || !sellPrice) return false;
  auto instance = GetGoodInstance(instanceID);
  return instance && !m_storage->HasLifetime(instance->id());
}

bool Store::SellItemInstance(std::string_view instanceID) {
  return SellItemInstance(instanceID, SellPriceOf(GetGoodInstance(instanceID)).get());
}

bool Store::SellItemInstance(std::string_view instanceID, const IStorePrice* sellPrice) {
  if (!CanSellItemInstance(instanceID, sellPrice)) return false;
  auto instance = GetGoodInstance(instanceID);
  // This transaction lives only as long as the if statement, so it is gone before the second one
  // starts. Once Add succeeds, the result of the next line is final and there is no second try.
  if (Transaction transaction(*m_storage); Add(transaction, *sellPrice, 1))
    return transaction.TakeGoodInstance(instance) && transaction.Close();

  // There was no room for the payment. Takes the sold item first, since the payment may fit into its place.
  Transaction transaction(*m_storage);
  return transaction.TakeGoodInstance(instance) && Add(transaction, *sellPrice, 1) && transaction.Close();
}

// Without payment

bool Store::GiveItem(std::string_view id, int amount) {
  // The amount needs no check here, since AddItem refuses anything below 1. It refuses upgradable
  // goods too, which are given with GiveItemInstance.
  if (!IsValidID(id)) return false;
  Transaction transaction(*m_storage);
  return AddItem(transaction, id, amount) && transaction.Close();
}

bool Store::GiveItemInstance(std::shared_ptr<IGoodInstance> gi) {
  return m_storage && m_storage->AddGoodInstance(std::move(gi));
}

bool Store::TakeGood(std::string_view id, int amount) {
  auto item = GetStoreItem(id);
  return item && amount > 0 && !IsLifetime(item.get()) && m_storage->TakeGoods(item->id(), amount);
}

bool Store::TakeGoodInstance(std::string_view instanceID) {
  auto instance = GetGoodInstance(instanceID);
  // An instance whose good is not in the catalogue can still be taken, because IsLifetime is false
  // for null.
  return instance && !IsLifetime(GetStoreItem(instance->id()).get()) && m_storage->TakeGoodInstance(instanceID);
}

// Null before Init as well, which is why the instance methods can call this without checking
// m_storage.
std::shared_ptr<IGoodInstance> Store::GetGoodInstance(std::string_view instanceID) const {
  return m_storage ? m_storage->GetGoodInstance(instanceID) : nullptr;
}

int Store::GetGoodAmount(std::string_view id) const {
  return m_storage ? m_storage->GetGoodAmount(id) : 0;
}

// Upgrading

bool Store::CanUpgradeInstance(std::string_view instanceID, std::string_view parameterID) const {
  return MaxAffordableAmount(FindNextUpgrade(instanceID, parameterID).price.get()) > 0;
}

bool Store::UpgradeInstance(std::string_view instanceID, std::string_view parameterID) {
  NextUpgrade next = FindNextUpgrade(instanceID, parameterID);
  // Covers three cases at once: no next step, a price that isn't in goods, and an owner who can't
  // pay. Past this line next.good and next.price are set, as the steps below need.
  if (MaxAffordableAmount(next.price.get()) == 0) return false;
  Transaction transaction(*m_storage);
  return transaction.SetUpgradeIndex(next.good, std::string(parameterID), next.upgradeIndex) &&
         Spend(transaction, *next.price, 1) && transaction.Close();
}

// Returns an empty result if there is no further step. With 3 steps in a
// helpers::UpgradeParameter, an item at index 1 gets step 2, while one at index 2 asks for step 3
// and gets nothing. The good is returned with the step, so the instance stays alive while it is
// upgraded.
Store::NextUpgrade Store::FindNextUpgrade(std::string_view instanceID, std::string_view parameterID) const {
  if (instanceID == INVALID_INSTANCE_ID || parameterID.empty()) return {};
  auto good = std::dynamic_pointer_cast<IUpgradableGood>(GetGoodInstance(instanceID));
  const IUpgradeParameter* parameter = good ? good->GetParameter(parameterID) : nullptr;
  if (!parameter) return {};
  int reached = good->GetUpgradeIndex(parameterID);
  // The comparison keeps reached + 1 from overflowing.
  const IUpgrade* upgrade = reached < kMaxAmount ? parameter->GetUpgrade(reached + 1) : nullptr;
  if (!upgrade) return {};
  return {good, reached + 1, upgrade->price()};
}

// Counting and handing over

int Store::MaxAffordableAmount(const IPrice* price) const {
  auto* storePrice = dynamic_cast<const IStorePrice*>(price);
  if (!storePrice) return 0;
  int times = kMaxAmount;
  for (const IItemPrice& line : storePrice->prices())
    if (int amount = line.amount(); amount > 0) times = std::min(times, GetGoodAmount(line.itemID()) / amount);
  return std::max(times, 0);
}

// Multiplies in 64 bits, so that AddItem can see and refuse a total that is too large: 100000
// times 50000 is 5000000000, which would not fit an int.
bool Store::Add(Transaction& transaction, const IStorePrice& price, int n) const {
  for (const IItemPrice& line : price.prices())
    if (line.amount() > 0 && !AddItem(transaction, line.itemID(), std::int64_t(n) * line.amount())) return false;
  return true;
}

// Works for goods and packs alike, so a payment may contain packs. Upgradable goods are refused,
// because each needs an instance of its own and not just a count.
bool Store::AddItem(Transaction& transaction, std::string_view id, std::int64_t n) const {
  if (n < 1 || n > kMaxAmount) return false;
  if (auto pack = GetStoreItem<IPack>(id)) return AddPack(transaction, *pack, int(n));
  auto good = GetStoreItem<IGood>(id);
  if (!good || GetStoreItem<IUpgradableGood>(id)) return false;
  return ClaimLifetimeGood(transaction, *good, "good") && transaction.AddGoods(good->id(), int(n));
}

// Two packs with a line of 3 add 6 of that item. One refused line refuses the whole pack. The
// recursion ends because ValidateStoreItems lets a pack hold only items accepted before it.
bool Store::AddPack(Transaction& transaction, const IPack& pack, int n) const {
  for (const auto& line : pack.itemPacks())
    if (line->amount() > 0 && !AddItem(transaction, line->item()->id(), std::int64_t(n) * line->amount())) return false;
  // Unlike a lifetime good, a pack that is already owned for life doesn't fail here: its contents
  // are added and the mark stays as it is.
  if (pack.lifetime() && !transaction.HasLifetime(pack.id())) transaction.SetLifetime(pack.id());
  return true;
}

}  // namespace vald::store
