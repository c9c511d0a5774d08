#pragma once

#include <deque>

#include "runtime/core/type.h"

namespace rpg::gameitem {
class GameItem;
}

namespace rpg::game {

// Slots, each empty or holding an amount of one item. Plain items stack; an item instance takes a slot for itself and
// is never held twice. An `entityID` is an item's instance id, which for a plain item is its item id.
//
// A function that returns false has changed nothing. Slots are identified by their index; pointers to them stay valid
// when the backpack grows.
class Backpack {
  RT_STRUCT(Backpack)
  using Item = std::shared_ptr<gameitem::GameItem>;

  class Slot {
    RT_STRUCT(Slot)
    const Item& item() const { return m_item; }
    int amount() const { return m_amount; }
    bool empty() const { return !m_item; }

   private:
    friend class Backpack;
    bool Holds(std::string_view entityID) const;
    bool Put(Item gi, int amount);
    bool Take(int amount);
    void Repair();

    Item m_item;  // null exactly when the amount is 0
    int m_amount = 0;
  };
  using Comparison = std::function<int(const Slot& s1, const Slot& s2)>;  // negative: s1 goes first

  explicit Backpack(int slotCount = 0) { IncreaseSlotCount(slotCount); }

  // --- slots; null or -1 if there is no such slot
  const std::deque<Slot>& slots() const { return m_slots; }
  int slotCount() const { return int(m_slots.size()); }
  const Slot* GetSlot(int slotIndex) const { return IsValidIndex(slotIndex) ? &m_slots[slotIndex] : nullptr; }
  const Slot* GetSlot(const Item& gi) const { return GetSlot(IdOf(gi)); }
  const Slot* GetSlot(std::string_view entityID) const { return GetSlot(GetSlotIndex(entityID)); }
  int GetSlotIndex(std::string_view entityID) const;  // the slot of the item's first stack
  bool HasEmptySlot() const { return GetEmptySlotIndex() >= 0; }
  int GetEmptySlotCount() const;
  int GetEmptySlotIndex() const;

  // --- items
  bool HasItem(const Item& gi) const { return HasItem(IdOf(gi)); }
  bool HasItem(std::string_view entityID) const { return GetSlotIndex(entityID) >= 0; }
  int GetAmount(const Item& gi) const { return GetAmount(IdOf(gi)); }
  int GetAmount(std::string_view entityID) const;  // in all stacks of the item
  bool CanPut(const Item& gi, int amount) const;   // also false if the total would be too large for an int
  // Like CanPut, but for an item that hasn't been created yet, as before a purchase.
  bool CanPutByItemID(std::string_view itemID, int amount) const;

  // --- changes. An item instance is put once, whatever the amount.
  bool Put(Item gi, int amount);  // onto the item's first stack, or into the first empty slot
  bool Put(Item gi, int amount, int slotIndex);
  bool Take(const Item& gi, int amount) { return Take(IdOf(gi), amount); }
  bool Take(std::string_view entityID, int amount);  // from the first stacks
  bool Take(const Item& gi, int amount, int slotIndex) { return Take(IdOf(gi), amount, slotIndex); }
  bool Take(std::string_view entityID, int amount, int slotIndex);
  bool SwapSlots(int slotIndex1, int slotIndex2);
  bool MergeSlots(int fromIndex, int toIndex);  // two stacks of one item
  bool ClearSlot(int slotIndex);
  void Sort(const Comparison& comparer);
  void Pack();                               // filled slots to the front, in their order
  void IncreaseSlotCount(int newSlotCount);  // the backpack never shrinks

 private:
  static std::string_view IdOf(const Item& gi);
  bool IsValidIndex(int slotIndex) const { return slotIndex >= 0 && slotIndex < slotCount(); }
  void Repair();

  std::deque<Slot> m_slots;  // a deque, since pointers to the slots must stay valid when it grows
};

// Read-only, for everybody but the hero.
using IBackpack = const Backpack;
using IBackpackSlot = const Backpack::Slot;

}  // namespace rpg::game
