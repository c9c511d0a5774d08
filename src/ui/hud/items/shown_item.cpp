#include "ui/hud/items/shown_item.h"

#include "game/game.h"
#include "shell/app.h"
#include "ui/hud/items/ui_slot.h"

namespace rpg::ui {

rt::SceneObject* ShowItem(const std::shared_ptr<gameitem::GameItem>& item, int amount, rt::Transform& parent) {
  UISlot& slot = UISlot::Create(UISlot::SlotType::NonInteractable, parent);
  slot.ShowItem(item, amount, App::game()->firstHero());
  return &slot.object();
}

}  // namespace rpg::ui
