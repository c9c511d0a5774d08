#include "game/quick_panel.h"

RT_DESCRIBE(rpg::game::QuickPanel) {
  type.stored("m_slots", &QuickPanel::m_slots);
}

namespace rpg::game {

std::string_view QuickPanel::GetItem(int slotIndex) const {
  return IsValidIndex(slotIndex) ? std::string_view(m_slots[slotIndex]) : std::string_view();
}

bool QuickPanel::SetSlot(int slotIndex, std::string entityID) {
  if (!IsValidIndex(slotIndex)) return false;
  std::ranges::replace(m_slots, entityID, std::string());
  m_slots[slotIndex] = std::move(entityID);
  return true;
}

}  // namespace rpg::game
