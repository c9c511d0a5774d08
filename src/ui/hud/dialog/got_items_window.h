#pragma once

#include "ui/hud/dialog/dialog.h"

namespace rpg::ui {

// The box of a speech that comes with gifts.
class GotItemsWindow : public Dialog {
  RT_CLASS(GotItemsWindow, Dialog)
 public:
  rt::Ref<rt::Transform> _Slots;

  void AddItem(const std::shared_ptr<gameitem::GameItem>& gameItem, int amount);
};

}  // namespace rpg::ui
