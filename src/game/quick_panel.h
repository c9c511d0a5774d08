#pragma once

#include <span>

#include "runtime/core/type.h"

namespace rpg::game {

// The items that a player uses with one button, by entity id. No id is in two slots.
class QuickPanel {
  RT_STRUCT(QuickPanel)
  explicit QuickPanel(int slotCount = 0) : m_slots(slotCount) {}

  std::span<const std::string> slots() const { return m_slots; }
  int slotCount() const { return int(m_slots.size()); }
  std::string_view GetItem(int slotIndex) const;  // empty for an empty slot or an invalid index

  bool SetSlot(int slotIndex, std::string entityID);  // an empty id clears the slot; false for an invalid index
  void ClearSlot(int slotIndex) { SetSlot(slotIndex, {}); }

 private:
  bool IsValidIndex(int slotIndex) const { return slotIndex >= 0 && slotIndex < slotCount(); }

  std::vector<std::string> m_slots;
};

// Read-only, for everybody but the hero.
using IQuickPanel = const QuickPanel;

}  // namespace rpg::game
