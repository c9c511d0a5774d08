/*
 * Keeps accounts of a party's items and reports any change that the events don't explain. Check
 * runs after each frame: it feeds new events from each machine through Read and Enter, which turn
 * them into expected ranges per item, and now and then compares these with the goods counted by
 * GoodsOf. When the two agree and nothing has moved between two looks, Begin takes the present
 * goods as the new balance. A changed party, or goods still moving after such a change, also
 * starts the books anew.
 */
#include "kit/books.h"

#include "data/game_item_manager.h"
#include "data/plain_items.h"
#include "game/events/all_events.h"
#include "game/game.h"
#include "game/location/location.h"
#include "game/location/markers.h"
#include "shell/app.h"

namespace kit {

using rpg::game::IEvent;
using rpg::game::TQEventType;
using rpg::gameitem::GameItemManager;
using rpg::gameitem::Item;
namespace TQEvents = rpg::game::TQEvents;

namespace {

constexpr int kFramesBetweenLooks = 10, kFramesOnTheWay = 150;  // a line may be slow, and a heap falls piece by piece
constexpr int kFramesToSettle = 60;                             // without a change: nothing is on its way

bool IsMoney(std::string_view itemID) {
  return itemID == "item_sc" || itemID == "item_hc";
}

bool IsAboutGoods(std::string_view event) {
  return std::ranges::any_of(std::array{"Backpack", "Hand", "Item", "Drop"},
                             [&](std::string_view word) { return event.find(word) != event.npos; });
}

// What has been set up, as it was in the backpack; none for anything else.
std::string TrapOf(std::string_view itemID) {
  // Leads from the thing that is set up back to the item it came from, by the trap's itemSValue.
  // The result is empty when no trap matches.
  for (const auto& any : GameItemManager::GetAllGameItems())
    if (const Item* item = any->asItem();
        item && item->itemType() == Item::ItemType::Trap && item->itemSValue() == itemID)
      return std::string(item->itemID());
  return {};
}

}  // namespace

Goods GoodsOf(rpg::gameitem::Hero& hero) {
  Goods goods;
  auto add = [&](const auto& item, int amount = 1) {
    if (item) goods[std::string(item->itemID())] += amount;
  };
  for (auto type : {rpg::gameitem::Hero::BackpackType::Backpack, rpg::gameitem::Hero::BackpackType::CampChest})
    for (const auto& slot : hero.GetBackpack(type)->slots()) add(slot.item(), slot.amount());
  add(hero.defaultWeapon());
  add(hero.equippedWeapon());
  add(hero.hat());
  add(hero.shield());
  return goods;
}

Goods GoodsOf(const std::vector<Player*>& party, bool lying) {
  Goods goods;
  for (const Player* player : party)
    for (const auto& [item, amount] : player->Do([&] { return GoodsOf(player->hero()); })) goods[item] += amount;
  // Quest items, hands and the ground are read only at the first player's, since reading them on
  // each machine would count them several times.
  party.front()->Do([&] {
    for (const std::string& item : App::game()->questGameItems()) ++goods[item];
    for (const Player* player : party)
      if (const std::string trap = TrapOf(App::game()->InHand(player->heroID())); !trap.empty()) ++goods[trap];
    if (!lying || !App::game()->onLocation()) return;
    for (auto* object : App::game()->location()->GetAllLocationObjects())
      if (auto* drop = object->behaviorAs<rpg::location::Drop>(); drop && drop->dropItem)
        goods[std::string(drop->dropItem->itemID())] += drop->dropAmount;
  });
  return goods;
}

std::string Books::Check(const std::vector<Player*>& party) {
  std::string present = party.front()->locationID();
  for (const Player* player : party) {
    // Players on the first machine must have the master there, and those on others must not.
    // Otherwise the party is forgotten, and the books begin again once it is whole.
    const bool decides = &player->machine() == &party.front()->machine();  // else it has begun a game of its own
    if (!player->isPlaying() || player->Do(&App::isMaster) != decides) return m_party.clear(), "";
    present += " " + player->heroID();
  }
  if (present != m_party) {
    m_party = present;
    // Skips the events from before this party, which would explain changes that its first balance
    // already contains.
    for (const Player* player : party) m_read[&player->machine()] = player->machine().eventCount();
    m_framesToSettle = kFramesToSettle;
  }
  for (auto& [machine, read] : m_read) Read(*machine, machine == &party.front()->machine());
  if (m_framesToSettle > 0) {
    // The goods must stay the same for 60 frames in a row, and a change starts the count again.
    // Begin runs on each of these frames, so the comparison is with the frame before.
    m_framesToSettle = GoodsOf(party) == m_goods ? m_framesToSettle - 1 : kFramesToSettle;
    return Begin(party), "";
  }
  // A gift for a guest with a full backpack drops to the ground only when the dialogue has ended.
  if (party.front()->Do([] { return App::game()->onDialog(); })) return m_frames = 0, "";
  if (++m_frames % kFramesBetweenLooks) return "";
  const Goods now = GoodsOf(party);
  // Nothing is on its way. The goods alone don't tell: one apple may be eaten while another drops.
  const std::pair seen(now, m_expected);
  // Compares with the previous look and stores this one in the same step. Both the goods and the
  // expected changes must be the same.
  const bool isCalm = seen == std::exchange(m_lastSeen, seen);
  std::string differences = Differences(now);
  // Books that balance are closed at the first calm look, but a difference gets until frame 150 to
  // clear up.
  if (!isCalm || (!differences.empty() && m_frames < kFramesOnTheWay)) return "";
  if (!differences.empty()) differences += ", after\n" + m_entries;
  // Comes after the entries were added to the report, because it clears them. It also makes the
  // present goods the new balance, so a difference is reported once.
  Begin(party);
  return differences;
}

void Books::Begin(const std::vector<Player*>& party) {
  m_goods = GoodsOf(party);
  m_expected.clear();
  m_entries.clear();
  m_paid = m_earned = false;
  m_frames = 0;
}

// Ranges add up. A gift of exactly 3 and a price of up to 2 give 1 to 3, and any change within
// that balances.
void Books::Expect(std::string_view itemID, int least, int most) {
  Change& change = m_expected[std::string(itemID)];
  change.least += least;
  change.most += most;
}

// What one machine alone knows is read there, and what all hear at the master's.
void Books::Read(Machine& machine, bool master) {
  rt::Peer::Scope scope(machine.peer());
  // Marks the events as read while fetching them, so none is entered twice. The key is already in
  // the map, so the loop over m_read in Check isn't disturbed.
  for (const IEvent& e : machine.EventsSince(std::exchange(m_read[&machine], machine.eventCount()))) {
    Enter(e, master);
    if (const std::string text = e.ToString(); IsAboutGoods(text)) m_entries += "  " + text + "\n";
  }
}

// Each event may be heard by several machines but must be entered once: by the machine of the hero
// concerned, or by the master's.
void Books::Enter(const IEvent& e, bool master) {
  auto isLocal = [](const IEvent& e) { return App::game()->IsLocalHero(e.receiver()); };
  switch (e.eventType()) {
    using enum TQEventType;
    // Found
    case M2M_Drop: m_spills.push_back(e.As<TQEvents::DropParams>()->position); break;
    case S2S_ItemDropped: {
      const auto* drop = App::game()->location()->GetBehavior<rpg::location::Drop>(e.receiver());
      // Goods on the ground are counted, so dropping something from a backpack changes no total.
      // Only what falls at the place of a spill is new.
      const bool spilled = std::ranges::count(m_spills, e.As<TQEvents::DropItemParams>()->position);
      if (master && drop && drop->dropItem && spilled)
        Expect(drop->dropItem->itemID(), drop->dropAmount, drop->dropAmount);
      break;
    }
    // Given and taken
    case M2P_PutToBackpack: {
      const auto* gift = e.As<TQEvents::PutToBackpackParams>();
      const auto item = gift->gameItem ? gift->gameItem : GameItemManager::CreateGameItem(gift->itemID);
      const bool fromTheHand = item->asItem() && item->asItem()->itemType() == Item::ItemType::Trap;
      // A trap in the hand is already among the goods, so putting it back may add nothing.
      if (isLocal(e)) Expect(item->itemID(), fromTheHand ? 0 : gift->amount, gift->amount);
      break;
    }
    case M2P_TakeFromBackpack: {
      const auto* price = e.As<TQEvents::TakeFromBackpackParams>();
      if (isLocal(e)) Expect(price->entityID, -price->amount, 0);
      break;
    }
    case M2A_GiveQuestItem:
      if (master) Expect(e.asString(), 0, 1);
      break;
    case M2A_TakeQuestItem:
      if (master) Expect(e.asString(), -1, 0);
      break;
    case A2A_ItemLoosed: {
      const auto* lost = e.As<TQEvents::ItemLoosedParams>();
      if (master) Expect(lost->itemID, -lost->amount, -lost->amount);
      break;
    }
    // Used up: eaten, drunk, or set up
    case S2S_TakenFromBackpack: {
      const auto* taken = e.As<TQEvents::TakeFromBackpackParams>();
      const auto item =
          taken->entityID.starts_with("item_") ? GameItemManager::CreateGameItem<Item>(taken->entityID) : nullptr;
      // A trap taken from the backpack is still counted in the hand; its loss is entered when it
      // has been set up.
      if (item && item->itemType() != Item::ItemType::Unknown && item->itemType() != Item::ItemType::Trap &&
          item->itemType() != Item::ItemType::Explosion)
        Expect(taken->entityID, -taken->amount, 0);
      break;
    }
    case M2A_GameItemAdded:
      if (master) Expect(TrapOf(e.As<TQEvents::GameItemAddedParams>()->itemID), -1, 0);
      break;
    // Traded
    case S2S_ItemBought: {
      const auto* ware = e.As<TQEvents::ItemBoughtParams>();
      const std::string_view itemID = ware->gameItem ? std::string_view(ware->gameItem->itemID()) : ware->entityID;
      Expect(itemID, ware->amount, ware->amount);
      // The price isn't worked out. Until the books begin anew, no loss of any item is reported.
      m_paid = true;
      break;
    }
    // The ware goes and money comes, so both checks are relaxed, the one for gains only for money.
    case S2S_ItemSold: m_paid = m_earned = true; break;
    case A2A_ItemUpgraded:
    case S2S_HeroSkillUpgraded: m_paid = true; break;
    default: break;
  }
}

std::string Books::Differences(const Goods& now) const {
  std::map<std::string, int> changes;
  for (const auto& [item, amount] : now) changes[item] += amount;
  for (const auto& [item, amount] : m_goods) changes[item] -= amount;
  // Adds a change of 0 for items that were expected but never moved. A gift of 2 that didn't
  // arrive is then reported as 2 lost.
  for (const auto& [item, change] : m_expected) changes[item];
  std::string differences;
  for (const auto& [item, change] : changes) {
    const auto found = m_expected.find(item);
    // Without an entry the range is 0 to 0, so any change at all counts.
    const Change expected = found == m_expected.end() ? Change() : found->second;
    if (change < expected.least && !m_paid) differences += fmt::format(" {} {} lost", expected.least - change, item);
    if (change > expected.most && !(m_earned && IsMoney(item)))
      differences += fmt::format(" {} {} made", change - expected.most, item);
  }
  return differences;
}

}  // namespace kit
