/*
 * Shows one price entry: Init takes the hero, the item and the amount, and UpdatePrice counts the
 * item in the hero's backpack and paints the result. Nothing here watches the backpack, so
 * UpdatePrice has to be called again after its content changes.
 */
#include "ui/hud/items/ui_item_price.h"

#include "engine/showing.h"
#include "game/hero/hero.h"
#include "runtime/ui/image.h"
#include "runtime/ui/rect.h"
#include "runtime/ui/text.h"

RT_DESCRIBE(rpg::ui::UIItemPrice) {
  RT_EDITOR(_Icon, _Amount, _EnoughColor, _InsufficientColor, _InsufficientMark);
}

namespace rpg::ui {

void UIItemPrice::Init(std::shared_ptr<gameitem::Hero> hero, std::shared_ptr<gameitem::GameItem> gameItem, int amount,
                       bool sellMode) {
  m_hero = std::move(hero);
  m_gameItem = std::move(gameItem);
  m_amount = amount;
  m_sellMode = sellMode;
  _Icon->_Sprite = m_gameItem ? m_gameItem->LoadIcon() : nullptr;
  UpdatePrice();
}

void UIItemPrice::UpdatePrice() {
  Show(_Amount, m_gameItem != nullptr);
  if (!m_gameItem) return;
  m_isAffordable = m_hero && m_hero->backpack().GetAmount(m_gameItem) >= m_amount;
  // Holding 3 of a price of 5, the hero lacks it when buying but not when selling, while enough()
  // is false in both cases.
  bool lacking = !m_isAffordable && !m_sellMode;
  _Amount->SetText(std::to_string(m_amount));
  _Amount->SetColor(lacking ? _InsufficientColor : _EnoughColor);
  Show(_InsufficientMark, lacking);
}

rt::Sprite* UIItemPrice::spriceIcon() const {
  return _Icon->_Sprite.get();
}

rt::Vec3 UIItemPrice::currencyPos() const {
  return _Icon->rect().position();
}

}  // namespace rpg::ui
