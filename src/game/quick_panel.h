#pragma once

#include <span>

#include "runtime/core/type.h"

namespace rpg::game {

// The items that a player uses with one button, by entity id. No id stands in two slots.
class QuickPanel {
  RT_STRUCT(QuickPanel)
  explicit QuickPanel(int slotCount = 0) : m_slots(slotCount) {}

  std::span<const std::string> slots() const { return m_slots; }
  int slotCount() const { return int(m_slots.size()); }
  std::string_view GetItem(int slotIndex) const;  // none for an empty slot, and outside

  bool SetSlot(int slotIndex, std::string entityID);  // none empties the slot; false outside
  void ClearSlot(int slotIndex) { SetSlot(slotIndex, {}); }

 private:
  bool IsValidIndex(int slotIndex) const { return slotIndex >= 0 && slotIndex < slotCount(); }

  std::vector<std::string> m_slots;
};

// As everybody but the hero sees it.
using IQuickPanel = const QuickPanel;

}  // namespace rpg::game
