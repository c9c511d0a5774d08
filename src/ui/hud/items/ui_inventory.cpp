#include "ui/hud/items/ui_inventory.h"

#include "data/plain_items.h"
#include "engine/showing.h"
#include "engine/sound/sound.h"
#include "game/events/items.h"
#include "game/hero/hero.h"
#include "input/input_actions.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/controls/slider.h"
#include "runtime/ui/image.h"
#include "runtime/ui/text.h"
#include "ui/framework/navigation_builder.h"
#include "ui/hud/hero_stats.h"
#include "ui/hud/items/ui_item.h"
#include "ui/hud/items/ui_slot.h"
#include "ui/menus/hero_customisation_textures.h"

RT_DESCRIBE(rpg::ui::UIInventory) {
  RT_EDITOR(_HeroIcon, _Health, _Damage, _Armor, _Block, _Experience, _HeroLevel, _ParamColor, _BuffParamColor,
            _ExperienceProgress, _HatSlot, _ShieldSlot, _WeaponSlot, _HatIcon, _BlockIcon);
  RT_CALL(UI_SortInventory);
}

namespace rpg::ui {

namespace TQEvents = game::TQEvents;
using gameitem::Hero;

void UIInventory::OnInit() {
  using enum UISlot::SlotType;
  for (auto [slot, type] : {std::pair{_HatSlot, Hat}, {_ShieldSlot, Shield}, {_WeaponSlot, Weapon}}) {
    slot->Init(type);
    ConnectSlot(*slot);
  }
}

void UIInventory::SetHero(std::shared_ptr<Hero> hero) {
  _HeroIcon->_Sprite = hero ? HeroCustomisationTextures::GetFullSprite(hero->instanceID()) : nullptr;
  HudWindow::SetHero(std::move(hero));
}

void UIInventory::OnOpenWindow() {
  UpdateWindow();
  OpenSide(m_backpack, _BackpackSortButton);
  UI::Select(m_backpack.button(0));

  const rt::Ref<UISlot> besideRow[] = {_HatSlot, _ShieldSlot, _WeaponSlot, _WeaponSlot};
  for (int row = 0; row < std::ssize(besideRow); ++row) {
    auto first = m_backpack.button(row * m_backpack.columns());
    NavigationBuilder::SetLeft(first, besideRow[row]->_Button);
    if (row < 3) NavigationBuilder::SetRight(besideRow[row]->_Button, first);
  }
}

void UIInventory::UpdateWindow() {
  if (!m_hero) return;
  m_hero->DropBetterItemFlag();
  UpdateStats();
  _HatSlot->ShowItem(m_hero->hat(), 1, m_hero, _SlotDragParent.get());
  _ShieldSlot->ShowItem(m_hero->shield(), 1, m_hero, _SlotDragParent.get());
  _WeaponSlot->ShowItem(m_hero->weapon(), 1, m_hero, _SlotDragParent.get());
  Show(_HatIcon, !m_hero->hat());
  Show(_BlockIcon, !m_hero->shield());

  UpdateSlots(m_backpack);
  for (const auto& slot : m_backpack.slots) {
    auto is = [&](const auto& worn) { return !slot->empty() && Hero::Same(slot->item()->gameItem(), worn); };
    slot->SetEquipped(is(m_hero->weapon()) || is(m_hero->hat()) || is(m_hero->shield()));
  }
}

void UIInventory::UpdateStats() {
  Hero& hero = *m_hero;
  _Health->SetText(std::to_string(hero.maxHealth()));
  _Block->SetText(BlockText(hero));
  ShowStat(*_Damage, hero.fullDamage(), hero.GetDamagePowerUpValue(), _ParamColor, _BuffParamColor);
  ShowStat(*_Armor, hero.fullArmor(), hero.GetArmorPowerUpValue(), _ParamColor, _BuffParamColor);

  ShowExperience(hero, *_HeroLevel, *_ExperienceProgress, *_Experience);
}

void UIInventory::ProcessInput(const IInputActions& input) {
  if (input.uiAction2().down()) UI_SortInventory();
}

void UIInventory::OnSwapItems(UISlot& to, UISlot& from) {
  if (to.isWorn() && from.isWorn()) return;
  const std::string& moved = to.item()->gameItem()->instanceID();
  if (to.isWorn()) TQEvents::SendS2S_EquipItem(heroID(), moved);
  else if (from.isWorn()) TQEvents::SendS2S_EquipFromBackpack(heroID(), {m_backpack.IndexOf(&to), moved});
  else SendSwap(from, m_backpack.type, m_backpack.IndexOf(&to));
  Sound::Play2DSound(_ItemSlotDropSound.get());
}

// Closes the window for a potion: the hero drinks in the level, which must not be paused for that.
void UIInventory::Use() {
  BackpackWindow::Use();
  if (auto* item = currentItem()->gameItem()->asItem(); item && item->isPotion()) CloseWindow();
}

void UIInventory::OnItemUsed(std::string_view entityID) {
  if (!m_hero->backpack().HasItem(entityID)) HideInventoryItemWindow();
  else if (IsTakenInHand()) CloseWindow();
}

}  // namespace rpg::ui
