/*
 * Tests a store that trades between a catalogue and a storage: buying, selling, upgrading, giving
 * and taking. A Bag stands for the storage; it records the changes asked of it and can refuse
 * chosen ones, so a test sees both the order of steps and whether a failed trade was undone. An
 * Owner ties catalogue, bag and store together. The trades in kTrades run three times: as they
 * are, with one step refused at a time, and with few slots.
 */
#include "foundation/store/store.h"

#include <climits>
#include <map>
#include <set>

#include "foundation/store/helpers.h"
#include "foundation/store/item.h"
#include "kit/kit.h"
#include "runtime/core/json.h"
#include "runtime/scene/resources.h"
#include "runtime/scene/world.h"

// A small world of goods, built as the game's item definitions are.
namespace market {

using namespace vald::store;
using Amounts = std::vector<std::pair<std::string, int>>;

class Price : public IStorePrice {
 public:
  explicit Price(const Amounts& amounts) {
    for (auto& [id, amount] : amounts) lines.emplace_back(id, amount);
  }
  int priceCount() const override { return int(lines.size()); }
  const IItemPrice& GetPrice(int index) const override { return lines[index]; }
  std::vector<helpers::ItemPrice> lines;
};

static std::shared_ptr<Price> Costs(const Amounts& amounts) {
  return std::make_shared<Price>(amounts);
}

struct Level : helpers::Upgrade {
  explicit Level(const Amounts& amounts) { m_price = Costs(amounts); }
};
using Levels = helpers::UpgradeParameter<Level>;

// The fields are public so that tests can fill them in directly; an empty buy or sell pointer
// means that the good has no such price.
class Good : public rt::Record, public virtual IGood {
  RT_CLASS(Good, rt::Record)
 public:
  const std::string& id() const override { return ii; }
  std::string title() const override { return ii; }
  bool lifetime() const override { return forLife; }
  std::shared_ptr<const IPrice> price() const override { return buy; }
  std::shared_ptr<const IStorePrice> sellPrice() const override { return sell; }

  std::string ii;
  bool forLife = false;
  std::shared_ptr<IPrice> buy;
  std::shared_ptr<IStorePrice> sell;
};

class Weapon : public Good, public virtual IUpgradableGood {
  RT_CLASS(Weapon, Good)
 public:
  const std::string& instanceID() const override { return iid; }
  std::span<const std::shared_ptr<const IUpgradeParameter>> parameters() const override { return tables; }
  // Knows the one parameter "edge" and returns null for other names, which makes an upgrade of
  // "colour" fail.
  const IUpgradeParameter* GetParameter(std::string_view name) const override {
    return name == "edge" ? tables[0].get() : nullptr;
  }
  int GetUpgradeIndex(std::string_view) const override { return level; }
  bool SetUpgradeIndex(std::string_view, int upgradeIndex) override {
    // A stuck weapon keeps its level and reports failure, which forces the store to give the
    // payment back.
    if (!stuck) level = upgradeIndex;
    return !stuck;
  }

  std::string iid;
  int level = 0;
  bool stuck = false;
  // The price at an index is that of reaching it: going from 0 to 1 costs 10 coins and 2 wood,
  // going from 1 to 2 costs 50 coins. The first price is not charged when a weapon starts at 0.
  std::vector<std::shared_ptr<const IUpgradeParameter>> tables{std::make_shared<Levels>(
      "edge", std::vector{Level({{"coin", 1}}), Level({{"coin", 10}, {"wood", 2}}), Level({{"coin", 50}})})};
};

struct PackLine : helpers::Item, IItemPack {
  PackLine(std::string id, int count) : Item(id, "", ""), count(count) {}
  // Builds a plain item that carries nothing but the id, so whether it is for life or needs an
  // instance has to come from the catalogue.
  std::shared_ptr<const IItem> item() const override { return std::make_shared<Item>(id(), "", ""); }
  int amount() const override { return count; }
  int count;
};

struct Pack : helpers::Item, IPack {
  Pack(std::string id, const Amounts& amounts) : Item(id, "", "") {
    for (auto& [item, count] : amounts) lines.push_back(std::make_shared<PackLine>(item, count));
  }
  bool lifetime() const override { return forLife; }
  std::span<const std::shared_ptr<const IItemPack>> itemPacks() const override { return lines; }
  // A pack has a price of its own, 20 coins, whatever it contains.
  std::shared_ptr<const IPrice> price() const override { return Costs({{"coin", 20}}); }
  std::vector<std::shared_ptr<const IItemPack>> lines;
  bool forLife = false;
};

// A backpack: a slot for each kind of good and for each instance.
struct Bag : IStoreStorage {
  bool AddGoods(std::string_view id, int amount) override {
    // The call is recorded before anything is checked, so failed requests show up in the list too.
    // A new kind needs a free slot, while an amount already held can grow in a full bag.
    if (Refuses(fmt::format("+{} {}", amount, id)) || amount < 1 || (!goods.contains(id) && full())) return false;
    goods[std::string(id)] += amount;
    return true;
  }
  bool TakeGoods(std::string_view id, int amount) override {
    if (Refuses(fmt::format("-{} {}", amount, id)) || amount < 1 || GetGoodAmount(id) < amount) return false;
    // A good that drops to 0 is erased, which frees its slot.
    if (auto held = goods.find(id); (held->second -= amount) == 0) goods.erase(held);
    return true;
  }
  int GetGoodAmount(std::string_view id) const override { return goods.contains(id) ? goods.find(id)->second : 0; }
  std::shared_ptr<IGoodInstance> GetGoodInstance(std::string_view instanceID) const override {
    if (worn && worn->instanceID() == instanceID) return worn;
    return instances.contains(instanceID) ? instances.find(instanceID)->second : nullptr;
  }
  bool AddGoodInstance(std::shared_ptr<IGoodInstance> instance) override {
    // Records the good's id, whereas taking an instance records the instance ID: a sword comes in
    // as "+sword" and goes out as "-old".
    if (Refuses("+" + instance->id()) || full()) return false;
    // An instance ID that is already present is not replaced; the call fails and the bag stays as
    // it was.
    return instances.emplace(instance->instanceID(), instance).second;
  }
  bool TakeGoodInstance(std::string_view instanceID) override {
    return !Refuses(fmt::format("-{}", instanceID)) && instances.erase(std::string(instanceID));
  }
  bool HasLifetime(std::string_view id) const override { return forLife.contains(id); }
  void SetLifetime(std::string_view id) override { forLife.emplace(id); }

  // Kinds and instances take a slot each, whatever the amount: 100 coins, 5 wood and the sword
  // fill three.
  bool full() const { return goods.size() + instances.size() >= slots; }
  bool Refuses(std::string call) {
    // Added before the check, so the size of the list is the number of the current call, counted
    // from 1.
    calls.push_back(call);
    return refusedCalls.contains(calls.size());
  }
  // "coin=100 wood=5 old@0 crown!"
  std::string holdings() const {
    // The maps are sorted, which makes the text the same for the same content. Each entry begins
    // with a space, and the first one is cut off at the end.
    std::string text;
    for (auto& [id, amount] : goods) text += fmt::format(" {}={}", id, amount);
    for (auto& [id, instance] : instances) text += fmt::format(" {}@{}", id, dynamic_cast<Weapon&>(*instance).level);
    for (auto& id : forLife) text += fmt::format(" {}!", id);
    return text.erase(0, 1);
  }

  std::map<std::string, int, std::less<>> goods;
  std::map<std::string, std::shared_ptr<IGoodInstance>, std::less<>> instances;
  std::set<std::string, std::less<>> forLife;
  std::shared_ptr<IGoodInstance> worn;  // can be found, but not taken
  std::size_t slots = 10;
  std::vector<std::string> calls;      // all that asked for a change
  std::set<std::size_t> refusedCalls;  // by their numbers, from 1
};

template <class T = Good>
std::shared_ptr<T> Make(std::string id, std::shared_ptr<IPrice> buy = {}, std::shared_ptr<IStorePrice> sell = {}) {
  auto good = std::make_shared<T>();
  good->ii = id;
  good->buy = buy;
  good->sell = sell;
  return good;
}

template <class T>
std::shared_ptr<T> ForLife(std::shared_ptr<T> item) {
  item->forLife = true;
  return item;
}

// An owner of 100 coins, 5 wood and the sword "old".
struct Owner {
  Owner() {
    helpers::StoreItems items;
    // The goods cover the kinds of price: none at all (coin, gem), a line of 0 coins (air), no
    // lines (relic), and one that is not made of goods (ticket). The packs hold a line of amount 0
    // (kit), another pack (chest), and a good that exists only as an instance (armoury).
    items.Set({Make("coin"), Make("gem"), Make("wood", woodPrice, Costs({{"coin", 2}, {"gem", 1}})),
               Make("torch", Costs({{"coin", 10}, {"wood", 2}})), Make("air", Costs({{"coin", 0}})),
               Make("ticket", std::make_shared<IPrice>()), ForLife(Make("crown", Costs({{"coin", 40}, {"wood", 1}}))),
               Make<Weapon>("sword", Costs({{"coin", 60}, {"wood", 1}})), ForLife(Make<Weapon>("relic", Costs({})))},
              {std::make_shared<Pack>("kit", Amounts{{"torch", 2}, {"air", 0}, {"gem", 1}}),
               ForLife(std::make_shared<Pack>("chest", Amounts{{"crown", 1}, {"kit", 2}})),
               std::make_shared<Pack>("armoury", Amounts{{"gem", 1}, {"sword", 1}})});
    old->iid = "old";
    bag->goods = {{"coin", 100}, {"wood", 5}};
    bag->instances = {{"old", old}};
    // Makes the instance when such a good is bought. The fixed ID "new" lets tests tell it from
    // the sword "old".
    store.Init(items, bag, [](std::string_view id) {
      auto weapon = Make<Weapon>(std::string(id));
      weapon->iid = "new";
      return weapon;
    });
  }

  // Kept outside the catalogue so that a test can change the price after Init; the store shares
  // the object and sees the change.
  std::shared_ptr<Price> woodPrice = Costs({{"coin", 30}});
  std::shared_ptr<Weapon> old = Make<Weapon>("sword", nullptr, Costs({{"coin", 7}, {"gem", 1}}));
  std::shared_ptr<Bag> bag = std::make_shared<Bag>();
  Store store;
  std::string bought = "not set";
};

}  // namespace market

RT_DESCRIBE(market::Good) {
  type.stored("ii", &Good::ii);
}
RT_DESCRIBE(market::Weapon) {
  type.stored("iid", &Weapon::iid);
}

namespace market {
namespace {

using Lines = std::vector<std::string>;
// Brings one Owner along for tests that make their own steps. The tests that run kTrades build a
// new Owner for each run instead.
class StoreTest : public kit::PeerTest, public Owner {};

constexpr std::string_view kAtFirst = "coin=100 wood=5 old@0";

// One successful trade: the changes it must ask of the bag, in order, and the holdings it must
// leave behind.
struct Trade {
  const char* name;
  bool (*run)(Owner&);
  Lines calls;
  const char* after;
};
// A purchase adds the goods before it takes the payment. A sale of goods takes them first and then
// pays, while a sale of an instance pays first. Amounts are multiplied before the bag is asked:
// two torches cost 2 * 10 coins and 2 * 2 wood in one call for each currency. A chest opens the
// kits inside it, 2 * 2 torches and 2 * 1 gems, and lines of 0 cause no call.
const Trade kTrades[] = {
    {"buy goods",
     [](Owner& o) { return o.store.BuyItem("torch", 2); },
     {"+2 torch", "-20 coin", "-4 wood"},
     "coin=80 torch=2 wood=1 old@0"},
    {"buy what is free", [](Owner& o) { return o.store.BuyItem("air", 3); }, {"+3 air"}, "air=3 coin=100 wood=5 old@0"},
    {"buy for life",
     [](Owner& o) { return o.store.BuyItem("crown", 1); },
     {"+1 crown", "-40 coin", "-1 wood"},
     "coin=60 crown=1 wood=4 old@0 crown!"},
    {"buy packs",
     [](Owner& o) { return o.store.BuyItem("kit", 5); },
     {"+10 torch", "+5 gem", "-100 coin"},
     "gem=5 torch=10 wood=5 old@0"},
    {"buy a pack of packs",
     [](Owner& o) { return o.store.BuyItem("chest", 1); },
     {"+1 crown", "+4 torch", "+2 gem", "-20 coin"},
     "coin=80 crown=1 gem=2 torch=4 wood=5 old@0 chest! crown!"},
    {"buy an instance",
     [](Owner& o) { return o.store.BuyItem("sword", o.bought); },
     {"+sword", "-60 coin", "-1 wood"},
     "coin=40 wood=4 new@0 old@0"},
    {"buy an instance for life",
     [](Owner& o) { return o.store.BuyItem("relic", o.bought); },
     {"+relic"},
     "coin=100 wood=5 new@0 old@0 relic!"},
    {"sell one",
     [](Owner& o) { return o.store.SellItem("wood"); },
     {"-1 wood", "+2 coin", "+1 gem"},
     "coin=102 gem=1 wood=4 old@0"},
    {"sell all",
     [](Owner& o) {
       // The price given here replaces the one in the catalogue: 5 * 2 coins, and nothing for the
       // line of 0 air.
       return o.store.SellItem("wood", 5, Costs({{"coin", 2}, {"air", 0}}).get());
     },
     {"-5 wood", "+10 coin"},
     "coin=110 old@0"},
    {"sell an instance",
     [](Owner& o) { return o.store.SellItemInstance("old"); },
     {"+7 coin", "+1 gem", "-old"},
     "coin=107 gem=1 wood=5"},
    {"upgrade",
     [](Owner& o) { return o.store.UpgradeInstance("old", "edge"); },
     {"-10 coin", "-2 wood"},
     "coin=90 wood=3 old@1"},
    {"give a pack",
     [](Owner& o) { return o.store.GiveItem("kit"); },
     {"+2 torch", "+1 gem"},
     "coin=100 gem=1 torch=2 wood=5 old@0"},
    {"give an instance",
     [](Owner& o) {
       // An instance can be given although its id is not in the catalogue.
       auto gift = Make<Weapon>("not in the catalogue");
       gift->iid = "gift";
       return o.store.GiveItemInstance(gift);
     },
     {"+not in the catalogue"},
     "coin=100 wood=5 gift@0 old@0"},
    {"take goods", [](Owner& o) { return o.store.TakeGood("wood", 2); }, {"-2 wood"}, "coin=100 wood=3 old@0"},
    {"take an instance", [](Owner& o) { return o.store.TakeGoodInstance("old"); }, {"-old"}, "coin=100 wood=5"},
};

TEST_F(StoreTest, TradeChangesStorageInFixedOrder) {
  for (const Trade& trade : kTrades) {
    SCOPED_TRACE(trade.name);
    Owner owner;
    EXPECT_TRUE(trade.run(owner));
    EXPECT_EQ(owner.bag->calls, trade.calls);
    EXPECT_EQ(owner.bag->holdings(), trade.after);
  }
  EXPECT_EQ(log.errors(), Lines{});
}

TEST_F(StoreTest, RefusedStepNeverLeavesTradeHalfDone) {
  for (const Trade& trade : kTrades) {
    for (std::size_t n = 1; n <= trade.calls.size(); ++n) {
      SCOPED_TRACE(fmt::format("{}, refusing {}", trade.name, trade.calls[n - 1]));
      Owner owner;
      // The calls that undo a trade have higher numbers than n, so they are not refused and the
      // bag can be restored in full.
      owner.bag->refusedCalls = {n};
      // The payment for an instance is offered once more, when the instance has left its slot.
      bool secondTry = trade.calls.back() == "-old" && n < trade.calls.size();
      // If the payment for "old" is refused at first, the store takes the sword out and then pays
      // again, so the sale still succeeds. Refusing "-old" itself ends the sale.
      EXPECT_EQ(trade.run(owner), secondTry);
      EXPECT_EQ(owner.bag->holdings(), secondTry ? trade.after : kAtFirst);
      // A purchase that was taken back must not report the ID of the instance it made.
      EXPECT_NE(owner.bought, "new");
    }
  }
  EXPECT_EQ(log.errors(), Lines{});
}

TEST_F(StoreTest, TradeIsAllOrNothingWhenSlotsAreFew) {
  for (const Trade& trade : kTrades) {
    // Three slots are full from the start. Six are enough for all trades: the chest leads to the
    // most entries, which are coin, crown, gem, torch, wood and the sword.
    for (std::size_t slots = 3; slots <= 6; ++slots) {
      Owner owner;
      owner.bag->slots = slots;
      bool done = trade.run(owner);
      EXPECT_EQ(owner.bag->holdings(), done ? trade.after : kAtFirst) << trade.name << " with " << slots;
      EXPECT_TRUE(done || slots < 6) << trade.name;
    }
  }
}

TEST_F(StoreTest, SellingFromFullBagWorksIfPaymentFitsFreedSlot) {
  auto price = Costs({{"gem", 2}});
  bag->slots = 3;
  // Selling 4 of 5 wood leaves wood in its slot, so there is no room for gems. Selling all 5 frees
  // the slot for 5 * 2 gems.
  EXPECT_FALSE(store.SellItem("wood", 4, price.get()));
  // The sword frees one slot, but the payment brings two new kinds.
  EXPECT_FALSE(store.SellItemInstance("old", Costs({{"gem", 1}, {"air", 1}}).get()));
  EXPECT_EQ(bag->holdings(), kAtFirst);
  EXPECT_TRUE(store.SellItem("wood", 5, price.get()));
  EXPECT_TRUE(store.SellItemInstance("old", Costs({{"air", 1}}).get()));
  EXPECT_EQ(bag->holdings(), "air=1 coin=100 gem=10");
}

TEST_F(StoreTest, PurchaseFailsIfOnlyPaymentWouldFreeSlot) {
  bag->goods = {{"coin", 30}};
  bag->slots = 2;
  // The 30 coins would be used up and free their slot, but the wood has to go in before the
  // payment is taken.
  EXPECT_FALSE(store.BuyItem("wood", 1));
  EXPECT_EQ(bag->holdings(), "coin=30 old@0");
}

TEST_F(StoreTest, SellingFailsIfItemCannotLeaveInventory) {
  bag->instances.clear();
  bag->worn = old;
  // The bag finds the worn sword but cannot remove it, so the coins and the gem already paid for
  // it must go back.
  EXPECT_FALSE(store.SellItemInstance("old"));
  EXPECT_EQ(bag->holdings(), "coin=100 wood=5");
}

TEST_F(StoreTest, FailedRollbackIsLogged) {
  // Call 3 takes the wood and is refused. Steps are undone last first, so call 4 gives back the
  // coins and is refused as well, and call 5 takes out the torch.
  bag->refusedCalls = {3, 4};
  EXPECT_FALSE(store.BuyItem("torch", 1));
  EXPECT_EQ(log.errors(), Lines{"<0> Store: unable to undo the change of coin"});
  EXPECT_EQ(store.GetGoodAmount("torch"), 0);  // the other steps are still taken back
}

TEST_F(StoreTest, InvalidRequestsNeverReachStorage) {
  auto price = Costs({{"coin", 2}});
  // INT_MIN has no positive counterpart in an int, so code that flips the sign would overflow.
  for (int amount : {0, -1, INT_MIN}) {
    for (const char* id : {"wood", "kit"}) {
      EXPECT_FALSE(store.CanBuyItem(id, amount));
      EXPECT_FALSE(store.BuyItem(id, amount));
      EXPECT_FALSE(store.SellItem(id, amount, price.get()));
      EXPECT_FALSE(store.GiveItem(id, amount));
      EXPECT_FALSE(store.TakeGood(id, amount));
    }
  }
  for (const char* id : {"", "unknown", "gem", "ticket"}) {  // the last two: no price, and none in goods
    EXPECT_FALSE(store.BuyItem(id, 1));
    EXPECT_FALSE(store.CanSellItem(id));
    EXPECT_FALSE(store.SellItemInstance(id, price.get()));
    EXPECT_FALSE(store.UpgradeInstance(id, "edge"));
  }
  // A sword exists only as an instance, so it cannot be bought or given by amount; wood, in turn,
  // cannot be bought as an instance.
  EXPECT_FALSE(store.BuyItem("sword", 1));
  EXPECT_FALSE(store.GiveItem("sword"));
  EXPECT_FALSE(store.BuyItem("wood", bought));
  // A failed purchase overwrites the ID with the invalid one and does not leave the old text.
  EXPECT_EQ(bought, Store::INVALID_INSTANCE_ID);
  EXPECT_FALSE(store.SellItem("wood", 6, price.get()));
  EXPECT_FALSE(store.SellItem("coin"));
  EXPECT_FALSE(store.SellItemInstance("old", nullptr));
  EXPECT_FALSE(store.UpgradeInstance("old", "colour"));
  // The bag also records refused calls, so an empty list proves that all these requests were
  // turned down before a change was tried.
  EXPECT_EQ(bag->calls, Lines{});
}

TEST_F(StoreTest, TradeFailsIfGoodsOrPaymentCannotBeDelivered) {
  // The pack contains a sword, which needs an instance, so the gem beside it is not delivered
  // either.
  EXPECT_FALSE(store.BuyItem("armoury", 1));
  EXPECT_FALSE(store.SellItem("wood", 1, Costs({{"coin", 1}, {"unknown", 1}}).get()));
  // Lines of the same currency have to be added up: 60 + 60 is more than the 100 coins held.
  woodPrice->lines = Price({{"coin", 60}, {"coin", 60}}).lines;  // each line alone could be paid
  EXPECT_FALSE(store.BuyItem("wood", 1));
  EXPECT_EQ(bag->holdings(), kAtFirst);
}

TEST_F(StoreTest, LargeAmountsDoNotOverflow) {
  EXPECT_FALSE(store.BuyItem("wood", 143165577));                              // times 30 is 14 in 32 bits
  EXPECT_FALSE(store.SellItem("wood", 5, Costs({{"gem", 858993460}}).get()));  // times 5 is 4
  // With the 100 coins held this would make INT_MAX + 1. The gift of INT_MAX - 100 below ends
  // exactly at INT_MAX and is accepted.
  EXPECT_FALSE(store.SellItem("wood", 1, Costs({{"coin", INT_MAX - 99}}).get()));
  EXPECT_FALSE(store.GiveItem("kit", INT_MAX));
  EXPECT_EQ(bag->holdings(), kAtFirst);
  EXPECT_TRUE(store.GiveItem("coin", INT_MAX - 100));
  EXPECT_EQ(store.GetCanBuyItemAmount("wood"), INT_MAX / 30);
}

TEST_F(StoreTest, AffordableAmountIsLimitedByScarcestCurrency) {
  // 100 coins pay for 3 wood at 30. For torches the coins would do for 10, but 5 wood at 2 each
  // only for 2. What costs nothing has no limit, shown as INT_MAX, and what cannot be bought gives
  // 0.
  const Amounts expected = {{"wood", 3}, {"torch", 2},  {"kit", 5},     {"air", INT_MAX}, {"relic", INT_MAX},
                            {"gem", 0},  {"ticket", 0}, {"unknown", 0}, {"", 0}};
  for (auto& [id, amount] : expected) EXPECT_EQ(store.GetCanBuyItemAmount(id), amount) << id;
  EXPECT_TRUE(store.CanBuyItem("wood", 3));
  EXPECT_FALSE(store.CanBuyItem("wood", 4));
  woodPrice->lines[0].SetAmount(101);  // another difficulty
  EXPECT_EQ(store.GetCanBuyItemAmount("wood"), 0);
}

TEST_F(StoreTest, UpgradesAdvanceOneByOneAndStopAtLast) {
  old->stuck = true;
  // The payment is taken and then given back, because the weapon refuses its new level.
  EXPECT_FALSE(store.UpgradeInstance("old", "edge"));
  EXPECT_EQ(bag->holdings(), kAtFirst);
  old->stuck = false;

  // After the first upgrade 49 coins are left, one short of the 50 for the second.
  bag->goods["coin"] = 59;
  EXPECT_TRUE(store.UpgradeInstance("old", "edge"));
  EXPECT_FALSE(store.CanUpgradeInstance("old", "edge"));
  bag->goods["coin"] = 500;
  EXPECT_TRUE(store.CanUpgradeInstance("old", "edge"));
  EXPECT_TRUE(store.UpgradeInstance("old", "edge"));
  EXPECT_FALSE(store.UpgradeInstance("old", "edge"));
  EXPECT_EQ(bag->holdings(), "coin=450 wood=3 old@2");
}

TEST_F(StoreTest, LifetimeGoodIsBoughtOnceAndCannotBeSold) {
  ASSERT_TRUE(store.GiveItem("crown"));
  ASSERT_TRUE(store.BuyItem("relic", bought));
  EXPECT_EQ(bought, "new");
  // Any good in the catalogue can be marked as owned for life, and the 5 wood can then be neither
  // bought nor taken. The unknown id leaves no mark, as the holdings show.
  store.SetLivetimeItem("wood");
  store.SetLivetimeItem("unknown");

  auto price = Costs({{"coin", 2}});
  EXPECT_FALSE(store.BuyItem("crown", 1));
  EXPECT_FALSE(store.BuyItem("wood", 1));
  EXPECT_FALSE(store.SellItem("crown", 1, price.get()));
  EXPECT_FALSE(store.TakeGood("crown", 1));
  EXPECT_FALSE(store.CanSellItemInstance("new", price.get()));
  EXPECT_FALSE(store.TakeGoodInstance("new"));
  EXPECT_FALSE(store.GiveItem("crown"));
  EXPECT_EQ(bag->holdings(), "coin=100 crown=1 wood=5 new@0 old@0 crown! relic! wood!");
  // Only the gift is logged; the refused purchases, sales and removals are silent.
  EXPECT_EQ(log.errors(), Lines{"<0> Store: unable to add lifetime good crown because already own it"});
}

TEST_F(StoreTest, CatalogueSkipsInvalidAndDuplicateGoods) {
  auto wood = Make("wood");
  auto twoEdges = Make<Weapon>("twin"), noTable = Make<Weapon>("bare");
  // Two tables with the same name make a good invalid, while an empty table entry does not: "bare"
  // is accepted. The rejected "twin" still occupies its id, so the plain good that follows counts
  // as a duplicate.
  twoEdges->tables.push_back(twoEdges->tables[0]);
  noTable->tables = {nullptr};
  auto pack = [](std::string id, std::string item) { return std::make_shared<Pack>(id, Amounts{{item, 1}}); };
  helpers::StoreItems items;
  // A pack may contain only what was accepted before it. "early" names a pack that comes later and
  // "self" names itself, so both are left out, and no pack can end up inside itself.
  items.Set({wood, Make("wood"), twoEdges, Make("twin"), noTable},
            {pack("early", "late"), pack("late", "wood"), pack("last", "late"), pack("self", "self"),
             pack("twins", "twin"), pack("bare", "wood")});

  Store fresh;
  EXPECT_FALSE(fresh.SellItemInstance("old"));  // it has no storage yet
  fresh.Init(items, bag, nullptr);
  // A second Init changes nothing: the first catalogue stays valid and the coins still come from
  // the first bag.
  fresh.Init(helpers::StoreItems(), std::make_shared<Bag>(), nullptr);

  for (const char* id : {"wood", "bare", "late", "last"}) EXPECT_TRUE(fresh.IsValidID(id)) << id;
  for (const char* id : {"twin", "early", "self", "twins", ""}) EXPECT_FALSE(fresh.IsValidID(id)) << id;
  // Of two goods with the same id, the first one stays.
  EXPECT_EQ(fresh.GetStoreItem<Good>("wood"), wood);
  EXPECT_EQ(fresh.GetStoreItem<IPack>("wood"), nullptr);
  EXPECT_EQ(fresh.GetGoodAmount("coin"), 100);
  EXPECT_EQ(log.errors(),
            (Lines{"<0> Store: duplicate id=wood", "<0> Store: duplicate id=twin", "<0> Store: duplicate id=bare"}));
}

TEST_F(StoreTest, PricesAddUpWithoutOverflow) {
  helpers::ItemPrice dear("coin", 10);
  // The sum stops at INT_MAX and does not wrap to a negative price.
  dear.Add(INT_MAX);
  EXPECT_EQ(dear.amount(), INT_MAX);

  helpers::ItemPrice line("coin", 10);
  // Only the 5 counts, as amounts of 0 or less are ignored: 10 + 5 = 15.
  for (int amount : {5, 0, -3}) line.Add(amount);
  EXPECT_EQ(line.amount(), 15);

  const IUpgradeParameter& edge = *old->tables[0];
  EXPECT_EQ(edge.GetUpgrade(-1), nullptr);
  EXPECT_EQ(edge.GetUpgrade(3), nullptr);
  ASSERT_EQ(edge.upgrades().size(), 3u);
  // The cast to a reference throws if the price is not made of goods, which fails the test.
  EXPECT_EQ(dynamic_cast<const IStorePrice&>(*edge.upgrades()[2]->price()).GetPrice(0).amount(), 50);
}

TEST_F(StoreTest, GoodsCanBeLoadedFromSavesOrTemplates) {
  std::vector<std::shared_ptr<Good>> saved{old}, loaded;
  const rt::Type& list = rt::TypeOf<decltype(saved)>();
  // The list is declared to hold Good, so the text has to name the actual type for a Weapon to
  // come back. Only the described fields, ii and iid, are checked here.
  rt::ReadRecord(list, &loaded, rt::WriteRecord(list, &saved, rt::TypeTags::Auto));
  auto instance = std::dynamic_pointer_cast<IGoodInstance>(loaded.at(0));
  ASSERT_TRUE(instance);
  EXPECT_EQ(instance->id() + " " + instance->instanceID(), "sword old");

  // A template names the component by its full type, and its keys fill the id, title and
  // description of the item.
  AddFile("sign.object.json", R"({"name": "sign",
      "vald.store.Item": {"_ID": "wood", "_Title": "Wood", "_Description": "Dry"}})");
  auto* item = rt::Resources::Load<Item>("sign");
  ASSERT_TRUE(item);
  EXPECT_EQ((Lines{item->id(), item->title(), item->description()}), (Lines{"wood", "Wood", "Dry"}));
}

}  // namespace
}  // namespace market
