#include "ui/hud/items/inventory_item_window.h"

#include "data/plain_items.h"
#include "engine/effects/auto_effect.h"
#include "engine/showing.h"
#include "engine/sound/sound.h"
#include "game/events/items.h"
#include "game/game.h"
#include "input/game_input.h"
#include "input/input_actions.h"
#include "runtime/anim/animator.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/input/ui_input_module.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/controls/slider.h"
#include "runtime/ui/image.h"
#include "runtime/ui/rect.h"
#include "runtime/ui/text.h"
#include "ui/hud/items/quick_panel.h"
#include "ui/hud/items/ui_item.h"
#include "ui/hud/items/ui_slot.h"

RT_DESCRIBE(rpg::ui::InventoryItemWindow) {
  RT_EDITOR(_ItemIcon, _ArmorIcon, _BlockIcon, _DamageIcon, _ItemName, _ItemAmount, _Description, _ArmorValue,
            _DamageValue, _UseValue, _HealthValue, _Heal, _HealthBar, _EquipButton, _UnequipButton, _ToChestButton,
            _ToInventoryButton, _UseButton, _DropButton, _Buttons, _QuickPanel, _HealEffectPrefab, _OpenSound,
            _CloseSound, _SetItemSound, _Animator);
  RT_CALL(UI_Drop, UI_Use, UI_ToChest, UI_ToInventory, UI_Equip, UI_Unequip);
}

namespace rpg::ui {

using gameitem::GameItem;
using gameitem::Hero;
using ItemType = gameitem::Item::ItemType;
using SlotType = UISlot::SlotType;

namespace {

using Row = std::vector<rt::Ref<rt::Button>>;

void Link(const Row& row, const Row& above, const Row& below) {
  auto at = [](const Row& of, std::size_t i) { return i < of.size() ? of[i] : nullptr; };
  for (std::size_t i = 0; i < row.size(); ++i)
    row[i]->_Links = {rt::Links::Mode::Explicit, at(above, 0), at(below, 0), at(row, i - 1), at(row, i + 1)};
}

}  // namespace

void InventoryItemWindow::OnCreateWindow() {
  _QuickPanel->Init();
  _QuickPanel->onPressItem = std::bind_front(&InventoryItemWindow::OnQuickPanelSlot, this);
}

void InventoryItemWindow::SetItem(const UIItem& view, std::shared_ptr<Hero> hero) {
  m_item = view.gameItem();
  m_hero = std::move(hero);
  _ItemIcon->_Sprite = view.icon();
  _ItemName->SetText(m_item->title());
  _Description->SetText(m_item->description());
  _ItemAmount->SetText(std::to_string(view.amount()));
  Show(_ItemAmount, view.amount() > 1);
  ShowStat();
  ShowButtons(*view.slot(), view.amount());
  ShowUse(m_item->asItem());

  bool quick = _UseButton->object().activeSelf() && view.slot()->slotType() == SlotType::Inventory;
  _QuickPanel->SetHero(m_hero);
  Show(_QuickPanel, quick);
  LinkButtons();

  using enum ControlInfo::ControlType;
  SetControlInfos(quick ? std::vector{QuickSlots, Apply, Close} : std::vector{Apply, Close});
}

void InventoryItemWindow::ShowStat() {
  auto* weapon = m_item->asWeapon();
  auto* hat = m_item->asHat();
  auto* shield = m_item->asShield();
  Show(_DamageIcon, weapon);
  Show(_DamageValue, weapon);
  Show(_ArmorIcon, hat);
  Show(_BlockIcon, shield);
  Show(_ArmorValue, hat || shield);
  if (weapon) _DamageValue->SetText(std::to_string(weapon->damage()));
  if (hat || shield) _ArmorValue->SetText(std::to_string(hat ? hat->armor() : shield->block()));
}

void InventoryItemWindow::ShowButtons(const UISlot& slot, int amount) {
  auto is = [this](const auto& other) { return GameItem::Same(m_item, other); };
  bool lastWeapon = slot.isWorn() && is(m_hero->defaultWeapon());
  bool inUse = is(m_hero->weapon()) || is(m_hero->hat()) || is(m_hero->shield());
  bool wearable =
      (m_item->asWeapon() || m_item->asHat() || m_item->asShield()) && slot.slotType() == SlotType::Inventory && !chest;
  Show(_EquipButton, wearable && !inUse);
  Show(_UnequipButton, slot.isWorn() ? !lastWeapon : wearable && inUse);
  Show(_DropButton, !game::Game::IsQuestItem(m_item) && !lastWeapon);

  bool inChest = slot.slotType() == SlotType::Chest;
  Show(_ToInventoryButton, chest && inChest && m_hero->backpack().CanPut(m_item, amount));
  Show(_ToChestButton, chest && !inChest && m_hero->GetBackpack(Hero::BackpackType::CampChest)->CanPut(m_item, amount));
}

void InventoryItemWindow::ShowUse(const gameitem::Item* item) {
  ItemType type = item ? item->itemType() : ItemType::Unknown;
  m_useType = type == ItemType::Explosion ? UseType::Explosion : type == ItemType::Trap ? UseType::Trap : UseType::None;
  Show(_UseButton, type != ItemType::Unknown);
  Show(_UseValue, false);
  Show(_Heal, false);
  if (type == ItemType::Heal) ShowHeal(item->itemValue());
}

void InventoryItemWindow::ShowHeal(int healValue) {
  constexpr int kHealsCompletely = 1000;
  m_useType = healValue > 0 ? UseType::Heal : UseType::Poison;
  _UseValue->SetText(std::to_string(healValue));
  Show(_UseValue, std::abs(healValue) < kHealsCompletely);
  Show(_Heal, healValue >= 0);
  _HealthBar->SetRange(0, float(m_hero->maxHealth()));
  _HealthBar->SetValue(float(m_hero->uiHealth()));
  _HealthValue->SetText(std::to_string(m_hero->uiHealth()));
}

void InventoryItemWindow::LinkButtons() {
  Row buttons, quickSlots;
  for (const auto& button : _Buttons)
    if (button->object().activeSelf() && button->interactable()) buttons.push_back(button);
  if (_QuickPanel->object().activeSelf())
    for (const auto& slot : _QuickPanel->slots()) quickSlots.push_back(slot->_Button);
  Link(buttons, {}, quickSlots);
  Link(quickSlots, buttons, {});
}

void InventoryItemWindow::OnOpenWindow() {
  _Animator->SetBool("display", true);
  Sound::Play2DSound(_OpenSound.get());
  m_selection = nullptr;
  for (const auto& button : {_EquipButton, _UnequipButton, _ToChestButton, _ToInventoryButton, _UseButton, _DropButton})
    if (button->object().activeSelf()) return UI::Select(button);
  UI::ClearSelection();
}

void InventoryItemWindow::OnCloseWindow() {
  _Animator->SetBool("display", false);
  Sound::Play2DSound(_CloseSound.get());
}

// The effect is a child of the whole screen, so it plays on when the window has closed.
void InventoryItemWindow::OnUse() {
  if (m_useType != UseType::Heal) return;
  AutoEffect::Create(_HealEffectPrefab, _ItemIcon->rect().position(), {}, &transform().root());
}

bool InventoryItemWindow::active() const {
  return _Animator->state().IsName("On");
}

void InventoryItemWindow::ManualUpdate(float) {
  const IInputActions* input = UI::input();
  if (!input || !_QuickPanel->isRunning() || !active()) return;
  const IInputAction* keys[] = {&input->quickPanel1(), &input->quickPanel2(), &input->quickPanel3(),
                                &input->quickPanel4()};
  for (std::size_t i = 0; i < std::size(keys); ++i)
    if (keys[i]->down()) _QuickPanel->slots()[i]->PressButton();

  // Restores the selection: on a gamepad these keys are the D-pad, which has moved it, too. In this window only the
  // stick moves the selection.
  if (std::ranges::none_of(keys, &IInputAction::pressed)) m_selection = UI::selectedGameObject();
  else if (m_selection && m_selection != UI::selectedGameObject()) rt::Focus::Select(m_selection.get());
}

void InventoryItemWindow::OnQuickPanelSlot(UISlot& slot) {
  if (!m_hero) return;
  Sound::Play2DSound(_SetItemSound.get());
  int index = _QuickPanel->GetSlotIndex(slot);
  bool there = m_hero->quickPanel().GetItem(index) == m_item->instanceID();
  game::TQEvents::SendS2S_SetQuickPanelItem(m_hero->instanceID(),
                                            {.slot = index, .enityID = there ? "" : m_item->instanceID()});
  GameInput::IgnoreEarlyPresses(rt::PromptDelay::Details);  // a double press must not take it out again
}

}  // namespace rpg::ui
