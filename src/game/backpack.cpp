/*
 * Keeps items in a row of slots and changes them by index or by id. The backpack's functions check
 * indexes and totals over all slots, then leave the change to the slot, which keeps its item and
 * amount in step. Stored data may break these rules, so the slot and the backpack each register a
 * Repair that runs after reading.
 */
#include "game/backpack.h"

#include <climits>

#include "data/game_item.h"
#include "foundation/log.h"

// The slots are stored as a list.
template <>
struct rt::TypeMaker<std::deque<rpg::game::Backpack::Slot>> {
  using Slots = std::deque<rpg::game::Backpack::Slot>;
  // Each function casts the pointer back, so it must point to exactly this deque type. The append
  // function returns the address of a new empty slot for its caller to fill.
  static constexpr ListAccess kAccess{
      .size = [](const void* slots) { return static_cast<const Slots*>(slots)->size(); },
      .at = [](void* slots, std::size_t i) -> void* { return &(*static_cast<Slots*>(slots))[i]; },
      .append = [](void* slots) -> void* { return &static_cast<Slots*>(slots)->emplace_back(); },
      .clear = [](void* slots) { static_cast<Slots*>(slots)->clear(); },
  };
  static Type Make() {
    Type type = PlainType<Slots>(Kind::List, "list");
    type.element = &TypeOf<Slots::value_type>;
    type.list = &kAccess;
    return type;
  }
};

RT_DESCRIBE(rpg::game::Backpack) {
  type.stored("m_slots", &Backpack::m_slots).afterRead(&Backpack::Repair);
}

RT_DESCRIBE_NESTED(rpg::game::Backpack, Slot) {
  type.stored("item", &Slot::m_item).stored("amount", &Slot::m_amount).afterRead(&Slot::Repair);
}

namespace rpg::game {

constexpr int kMaxSlots = 1000;  // far more than any upgrade gives

// One slot

bool Backpack::Slot::Holds(std::string_view entityID) const {
  return m_item && !entityID.empty() && m_item->instanceID() == entityID;
}

bool Backpack::Slot::Put(Item gi, int amount) {
  if (empty()) {
    m_amount = gi->instance() ? 1 : amount;
    m_item = std::move(gi);
    return true;
  }
  // Compares the items by value, so two objects that are equal share a stack. The amount is tested
  // by subtraction, as the sum could overflow.
  if (m_item->instance() || *m_item != *gi || m_amount > INT_MAX - amount) return false;
  m_amount += amount;
  return true;
}

bool Backpack::Slot::Take(int amount) {
  if (amount < 1 || amount > m_amount) return false;
  m_amount -= amount;
  if (m_amount == 0) m_item = nullptr;
  return true;
}

void Backpack::Slot::Repair() {
  // An item whose asHero is not null gets 0, which empties its slot. An instance with amount 5 is
  // set to 1, and a plain item with amount -3 is removed.
  int possible = m_item && !m_item->asHero() ? std::clamp(m_amount, 0, m_item->instance() ? 1 : INT_MAX) : 0;
  if (m_item && m_amount != possible)
    vald::LOG::ErrorF("Backpack: a slot can't hold {0} of {1}", m_amount, m_item->itemID());
  m_amount = possible;
  if (m_amount == 0) m_item = nullptr;
}

// Reading

void Backpack::Repair() {
  if (slotCount() <= kMaxSlots) return;
  vald::LOG::ErrorF("Backpack: there can't be {0} slots", slotCount());
  // Packing first lets the cut fall on empty slots: of 1200 slots with 300 filled, all 300
  // survive. Filled slots are lost only beyond kMaxSlots.
  Pack();
  m_slots.resize(kMaxSlots);
}

std::string_view Backpack::IdOf(const Item& gi) {
  return gi ? std::string_view(gi->instanceID()) : std::string_view();
}

int Backpack::GetSlotIndex(std::string_view entityID) const {
  for (int i = 0; i < slotCount(); ++i)
    if (m_slots[i].Holds(entityID)) return i;
  return -1;
}

int Backpack::GetEmptySlotCount() const {
  return int(std::ranges::count_if(m_slots, &Slot::empty));
}

int Backpack::GetEmptySlotIndex() const {
  for (int i = 0; i < slotCount(); ++i)
    if (m_slots[i].empty()) return i;
  return -1;
}

int Backpack::GetAmount(std::string_view entityID) const {
  int total = 0;
  for (const Slot& slot : m_slots)
    // Limited, since a loaded backpack may hold more.
    if (slot.Holds(entityID)) total += std::min(slot.m_amount, INT_MAX - total);
  return total;
}

bool Backpack::CanPut(const Item& gi, int amount) const {
  if (!gi || amount < 1) return false;
  int held = GetAmount(gi);
  // An item not held yet needs an empty slot. A plain item already held needs only room in the
  // total, and an instance already held is refused.
  return held == 0 ? HasEmptySlot() : !gi->instance() && held <= INT_MAX - amount;
}

bool Backpack::CanPutByItemID(std::string_view itemID, int amount) const {
  if (itemID.empty() || amount < 1) return false;
  const Slot* stack = GetSlot(itemID);
  // An empty slot will do for either kind of item. Without one, only an existing stack of a plain
  // item can take more.
  return HasEmptySlot() || (stack && !stack->m_item->instance());
}

// Changing

bool Backpack::Put(Item gi, int amount) {
  // Looked up in a statement of its own, because the next one moves `gi` away. With neither a
  // stack nor an empty slot the index is -1, which the other Put refuses.
  int stack = GetSlotIndex(IdOf(gi));
  return Put(std::move(gi), amount, stack >= 0 ? stack : GetEmptySlotIndex());
}

bool Backpack::Put(Item gi, int amount, int slotIndex) {
  // CanPut judges the whole backpack, the slot only its own contents. A plain item held elsewhere
  // can thus start a second stack in an empty slot.
  return IsValidIndex(slotIndex) && CanPut(gi, amount) && m_slots[slotIndex].Put(std::move(gi), amount);
}

bool Backpack::Take(std::string_view entityID, int amount) {
  if (amount < 1 || GetAmount(entityID) < amount) return false;
  Item taken = GetSlot(entityID)->m_item;  // keeps the item alive: the caller's id may be part of it
  // With stacks of 5 and 4, taking 7 empties the first and leaves 2 in the second. Once `amount`
  // is 0, the slot refuses a part of 0, so further stacks stay untouched.
  for (Slot& slot : m_slots) {
    int part = std::min(slot.m_amount, amount);
    if (slot.Holds(taken->instanceID()) && slot.Take(part)) amount -= part;
  }
  return true;
}

bool Backpack::Take(std::string_view entityID, int amount, int slotIndex) {
  return IsValidIndex(slotIndex) && m_slots[slotIndex].Holds(entityID) && m_slots[slotIndex].Take(amount);
}

bool Backpack::SwapSlots(int slotIndex1, int slotIndex2) {
  if (!IsValidIndex(slotIndex1) || !IsValidIndex(slotIndex2)) return false;
  std::swap(m_slots[slotIndex1], m_slots[slotIndex2]);
  return true;
}

bool Backpack::MergeSlots(int fromIndex, int toIndex) {
  if (!IsValidIndex(fromIndex) || !IsValidIndex(toIndex) || fromIndex == toIndex) return false;
  const Slot& from = m_slots[fromIndex];
  // The source is cleared only after the target has accepted the whole amount. An empty target
  // accepts too, which moves the stack.
  return !from.empty() && m_slots[toIndex].Put(from.m_item, from.m_amount) && ClearSlot(fromIndex);
}

bool Backpack::ClearSlot(int slotIndex) {
  if (!IsValidIndex(slotIndex) || m_slots[slotIndex].empty()) return false;
  m_slots[slotIndex] = {};
  return true;
}

// Also joins the stacks of each item.
void Backpack::Sort(const Comparison& comparer) {
  if (!comparer) return;
  // Offers each filled slot to the filled ones before it; empty ones are skipped, since MergeSlots
  // would move the stack there. Stacks of 5, 3 and 4 of one item become 12 and two empty slots.
  for (int i = 1; i < slotCount(); ++i)
    for (int stack = 0; stack < i && !m_slots[i].empty(); ++stack)
      if (!m_slots[stack].empty()) MergeSlots(i, stack);
  // The comparer is given empty slots as well, so it must be able to rank a null item.
  std::ranges::stable_sort(m_slots, [&](const Slot& s1, const Slot& s2) { return comparer(s1, s2) < 0; });
}

void Backpack::Pack() {
  std::ranges::stable_partition(m_slots, std::not_fn(&Slot::empty));
}

void Backpack::IncreaseSlotCount(int newSlotCount) {
  if (newSlotCount > slotCount()) m_slots.resize(std::min(newSlotCount, kMaxSlots));
}

}  // namespace rpg::game
