#pragma once

#include "data/kinds.h"
#include "ui/hud/hud_window.h"
#include "ui/hud/items/sub_windows.h"

namespace rt {
class AudioClip;
class Button;
class Grid;
}  // namespace rt

namespace rpg::game {
class IEvent;
}

namespace rpg::ui {

class DropWindow;
class InventoryItemWindow;
class UIItem;
class UISlot;

// The base of the inventory and the chest: grids of slots, an item's details, dropping and sorting. They never change
// the hero: they send requests to the model, and repaint everything when it answers.
class BackpackWindow : public HudWindow {
  RT_CLASS(BackpackWindow, HudWindow)
 public:
  rt::Ref<rt::Grid> _BackpackSlots;
  rt::Ref<rt::Button> _BackpackSortButton;
  rt::Ref<rt::Transform> _SlotDragParent, _InventoryItemWindowPoint;
  rt::Ref<rt::SceneObject> _WindowsBack;
  rt::Ref<InventoryItemWindow> _InventoryItemWindow;  // a template, like the next one
  rt::Ref<DropWindow> _DropWindow;
  rt::Ref<rt::AudioClip> _ItemSlotDropSound;

  void Init();  // only the first call counts
  void UI_HideWindows() { m_subWindows.Close(); }

  bool OnCancel() override { return m_subWindows.Cancel(); }
  void ManualUpdate(float dt) override;

 protected:
  using BackpackType = gameitem::HeroKinds::BackpackType;

  // The slots of one of the hero's two backpacks.
  struct Side {
    BackpackType type;
    rt::Ref<rt::Grid> grid;
    std::vector<rt::Ref<UISlot>> slots;
    int sortingIndex = -1;

    int columns() const;
    int IndexOf(const UISlot* slot) const;         // -1 if the slot isn't on this side
    rt::Ref<rt::Control> button(int index) const;  // null outside the grid
  };

  virtual void OnInit() = 0;
  virtual void UpdateWindow() = 0;  // from the model
  virtual void ProcessInput(const IInputActions& input) = 0;
  virtual void OnSwapItems(UISlot& to, UISlot& from) = 0;
  virtual void OnItemUsed(std::string_view entityID) = 0;
  virtual const Side* SideOf(const UISlot& slot) const;  // null for worn equipment
  virtual void Use();
  void OnCloseWindow() override;

  void ConnectSlot(UISlot& slot);
  void UpdateSlots(Side& side);
  void OpenSide(Side& side, const rt::Ref<rt::Button>& sortButton);  // links its controls, and resets the sorting order
  void Sort(Side& side);
  void SendSwap(const UISlot& from, BackpackType type, int index);
  void HideInventoryItemWindow();
  bool IsTakenInHand() const;  // using the item puts it into the hero's hands: a bomb or a trap
  UIItem* currentItem() const;
  const std::string& heroID() const;

  Side m_backpack{BackpackType::Backpack};
  rt::Ref<UISlot> m_currentSlot;  // the slot whose item the details show; doesn't change when they close
  rt::Ref<InventoryItemWindow> m_inventoryItemWindow;

 private:
  void ShowInventoryItemWindow(UISlot& slot);
  void Drop();
  void DropAmount(int amount);
  void OnGameEvent(const game::IEvent& e);

  SubWindows m_subWindows;
  std::string m_chosenID;  // of the item that m_subWindows are about
  rt::Ref<DropWindow> m_dropWindow;
  // The frame of the last drop on a slot. The model may refuse that without an answer, so the window repaints one frame
  // later.
  std::optional<int> m_swapFrame;
};

}  // namespace rpg::ui
