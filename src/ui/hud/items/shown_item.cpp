#include "ui/hud/items/shown_item.h"

#include "data/game_item.h"
#include "engine/resource_helper.h"
#include "runtime/render/texture.h"
#include "runtime/ui/image.h"
#include "runtime/ui/text.h"

namespace rpg::ui {

rt::SceneObject* ShowItem(const std::shared_ptr<gameitem::GameItem>& item, int amount, rt::Transform& parent) {
  rt::SceneObject* slot = vald::engine::ResourceHelper::Create("UI/Hud/ShownItem", &parent);
  if (!slot) return nullptr;
  slot->Find("Icon")->Get<rt::Image>()->_Sprite = item->LoadIcon();
  slot->Find("Amount")->Get<rt::Text>()->SetText(amount > 1 ? std::to_string(amount) : "");
  return slot;
}

}  // namespace rpg::ui
