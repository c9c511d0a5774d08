#include "ui/hud/dialog/got_items_window.h"

#include "runtime/scene/scene_object.h"
#include "ui/hud/items/shown_item.h"

RT_DESCRIBE(rpg::ui::GotItemsWindow) {
  RT_EDITOR(_Slots);
}

namespace rpg::ui {

void GotItemsWindow::AddItem(const std::shared_ptr<gameitem::GameItem>& gameItem, int amount) {
  m_toDestroy.emplace_back(ShowItem(gameItem, amount, *_Slots));
}

}  // namespace rpg::ui
