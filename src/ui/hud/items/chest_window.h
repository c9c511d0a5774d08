#pragma once

#include "ui/hud/items/backpack_window.h"

namespace rpg::ui {

// The camp chest on the left, the backpack on the right: the template UI/Hud/Chest.
class ChestWindow : public BackpackWindow {
  RT_CLASS(ChestWindow, BackpackWindow)
 public:
  rt::Ref<rt::Grid> _ChestSlots;
  rt::Ref<rt::Button> _ChestSortButton;

  void UI_SortChest() { Sort(m_chest); }
  void UI_SortBackpack() { Sort(m_backpack); }

 private:
  void OnInit() override;
  void OnOpenWindow() override;
  void OnCloseWindow() override;
  void UpdateWindow() override;
  void BuildNavigation();
  void ProcessInput(const IInputActions& input) override;
  void OnSwapItems(UISlot& to, UISlot& from) override;
  void OnItemUsed(std::string_view entityID) override;
  const Side* SideOf(const UISlot& slot) const override;
  void MoveToOtherSide();

  Side m_chest{BackpackType::CampChest};
  Side* m_lastViewedSide = &m_backpack;  // the side that the player looked at last
};

}  // namespace rpg::ui
