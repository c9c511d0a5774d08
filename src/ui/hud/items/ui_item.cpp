#include "ui/hud/items/ui_item.h"

#include "engine/showing.h"
#include "game/game.h"
#include "runtime/ui/canvas.h"
#include "runtime/ui/group.h"
#include "runtime/ui/image.h"
#include "runtime/ui/rect.h"
#include "runtime/ui/text.h"
#include "ui/hud/items/ui_slot.h"

RT_DESCRIBE(rpg::ui::UIItem) {
  RT_EDITOR(_Icon, _ZeroAmountAlpha, _Amount, _Damage, _Armor, _Block, _Upgrade, _DamageObject, _ArmorObject,
            _BlockObject, _UpgradeObject, _AmountColor, _BetterColor, _WorseColor, _ParameterColor, _CanvasGroup);
}

namespace rpg::ui {

using gameitem::GameItem;
using SlotType = UISlot::SlotType;

void UIItem::Init(rt::Transform* dragParent, std::shared_ptr<gameitem::Hero> hero, std::shared_ptr<GameItem> gameItem,
                  int amount) {
  m_dragParent = dragParent;
  m_hero = std::move(hero);
  m_gameItem = std::move(gameItem);
  _Icon->_Sprite = m_gameItem ? m_gameItem->LoadIcon() : nullptr;
  SetAmount(amount);
}

void UIItem::SetAmount(int amount) {
  m_amount = amount;
  UpdateItem();
}

void UIItem::SetSlot(UISlot* slot) {
  m_currentSlot = slot;
  SetDragMode(false);
  UpdateItem();
}

rt::Sprite* UIItem::icon() const {
  return _Icon->_Sprite.get();
}

void UIItem::UpdateItem() {
  Show(_Amount, false);
  for (const auto& holder : {_DamageObject, _ArmorObject, _BlockObject, _UpgradeObject}) Show(holder, false);
  if (!m_gameItem) return;

  const gameitem::UpgradableGameItem* upgradable = m_gameItem->asUpgradable();
  _Icon->_Color.a = upgradable || m_amount != 0 ? 1 : _ZeroAmountAlpha;
  if (!upgradable) {
    _Amount->SetText(std::to_string(m_amount));
    _Amount->SetColor(_AmountColor);
    return Show(_Amount, m_amount > 1);
  }
  if (!m_currentSlot) return;

  if (upgradable->upgradeIndex() > 0) {
    _Upgrade->SetText(std::to_string(upgradable->upgradeIndex() + 1));
    Show(_UpgradeObject, true);
  }
  const gameitem::Hero* hero = m_hero.get();
  if (auto* weapon = m_gameItem->asWeapon())
    ShowStat(weapon->damage(), hero && hero->weapon() ? hero->weapon()->damage() : 0, *_Damage, *_DamageObject);
  else if (auto* shield = m_gameItem->asShield())
    ShowStat(shield->block(), hero && hero->shield() ? hero->shield()->block() : 0, *_Block, *_BlockObject);
  else if (auto* hat = m_gameItem->asHat(); hat && (hat->armor() != 0 || m_currentSlot->slotType() != SlotType::Hat))
    ShowStat(hat->armor(), hero && hero->hat() ? hero->hat()->armor() : 0, *_Armor, *_ArmorObject);
  else if (m_gameItem->gameItemType() == GameItem::Type::Hero)  // the size of backpack or chest
    ShowStat(upgradable->GetUpgradeIndex(m_gameItem->itemID()) + 1, 0, *_Upgrade, *_UpgradeObject);
}

void UIItem::ShowStat(int value, int worn, rt::Text& label, rt::SceneObject& holder) {
  if (m_currentSlot->stored()) {
    label.SetText(fmt::format("{:+}", value - worn));
    label.SetColor(value > worn ? _BetterColor : _WorseColor);
    holder.SetActive(value != worn);
  } else if (m_currentSlot->isWorn() || m_currentSlot->slotType() == SlotType::Shop) {
    label.SetText(std::to_string(value));
    label.SetColor(_ParameterColor);
    holder.SetActive(true);
  }
}

// --- dragging

bool UIItem::draggable() const {
  if (!m_currentSlot) return false;
  if (m_currentSlot->slotType() != SlotType::Weapon) return m_currentSlot->isWorn() || m_currentSlot->stored();
  return m_gameItem && m_hero && !GameItem::Same(m_gameItem, m_hero->defaultWeapon());
}

void UIItem::SetDragMode(bool drag) {
  m_isDragged = drag;
  _CanvasGroup->_TakesPointer = !drag;  // so that the slot under it gets the drop
  if (!m_currentSlot) return;
  rt::Rect& rect = _CanvasGroup->rect();
  if (drag) rect.SetSize(rect.size());
  else rect._Width = rect._Height = rt::Length::Fill;
  rect.SetPlace(drag ? rt::Spot::Free : rt::Spot::Center);
  transform().SetParent(drag ? m_dragParent.get() : &m_currentSlot->transform(), false);
}

void UIItem::OnBeginDrag(const rt::PointerEvent&) {
  if (draggable() && m_dragParent) SetDragMode(true);
}

void UIItem::OnDrag(const rt::PointerEvent& event) {
  if (m_isDragged) transform().SetPosition(_CanvasGroup->rect().canvas()->ScreenToWorld(event.position));
}

}  // namespace rpg::ui
