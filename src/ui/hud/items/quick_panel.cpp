#include "ui/hud/items/quick_panel.h"

#include "data/game_item_manager.h"
#include "game/events/game_events.h"
#include "game/events/heroes.h"
#include "game/events/items.h"
#include "game/events/tq_event_names.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/image.h"
#include "shell/app.h"
#include "shell/on_ui_type.h"
#include "stage/object_creator.h"
#include "ui/hud/items/ui_item.h"
#include "ui/hud/items/ui_skill_slot.h"
#include "ui/hud/items/ui_slot.h"

RT_DESCRIBE(rpg::ui::QuickPanel) {
  RT_EDITOR(_SlotPoints, _SkillSlotPoints, _Slots, _SkillSlots, _DragParent, _SlotSkin, _DontAllowSlotsSelection,
            _NotInteractable);
}

namespace rpg::ui {

namespace TQEvents = game::TQEvents;
using gameitem::Hero;

void QuickPanel::Init() {
  if (std::exchange(m_initialized, true)) return;

  bool atPoints = std::ssize(_SlotPoints) >= Hero::QUICK_SLOT_COUNT;
  for (int i = 0; i < Hero::QUICK_SLOT_COUNT && (atPoints || _Slots); ++i) {
    rt::Transform& parent = atPoints ? *_SlotPoints[i] : *_Slots;
    UISlot& slot = UISlot::Create(UISlot::SlotType::QuickPanel, parent);
    slot.object().SetName("QuickItem" + std::to_string(i));
    slot.onSetItem = std::bind_front(&QuickPanel::OnSlotSetItem, this);
    slot.onPressItem = std::bind_front(&QuickPanel::OnPressItem, this);
    if (_SlotSkin) slot._Background->_Skin = _SlotSkin;
    Place(*slot._Button, parent, atPoints);
    m_slots.emplace_back(&slot);
  }

  atPoints = std::ssize(_SkillSlotPoints) >= Hero::QUICK_SKILL_SLOT_COUNT;
  for (int i = 0; i < Hero::QUICK_SKILL_SLOT_COUNT && (atPoints || _SkillSlots); ++i) {
    UISkillSlot& slot = *m_skillSlots.emplace_back(ObjectCreator::CreateSkillSlot<UISkillSlot>());
    slot.object().SetName("QuickSkill" + std::to_string(i));
    slot.isForKeysOnly = _NotInteractable;
    slot.onPress = [this, i](UISkillSlot&) {
      if (onPressSkill) onPressSkill(i);
    };
    Place(*slot._Button, atPoints ? *_SkillSlotPoints[i] : *_SkillSlots, atPoints);
  }

  using enum game::TQEventType;
  game::GameEvents::SubscribeForEvent(
      {S2S_QuickPanelItemSet, S2S_QuickPanelSkillSet, S2S_OnPutToBackpack, S2S_TakenFromBackpack}, this,
      [](QuickPanel& me, const game::IEvent& e) {
        if (me.m_hero && e.receiver() == me.m_hero->instanceID()) me.UpdateSlots();
      });
}

void QuickPanel::Place(rt::Control& button, rt::Transform& parent, bool atPoint) const {
  button.transform().SetParent(&parent, false);
  if (atPoint) button.transform().SetSiblingIndex(0);  // drawn behind the name of its key
  if (_DontAllowSlotsSelection) button._Links.mode = rt::Links::Mode::None;
  if (!_NotInteractable) return;
  button._Greys = false;  // not greyed out: its keys still work
  button.SetInteractable(false);
}

void QuickPanel::SetHero(std::shared_ptr<Hero> hero) {
  m_hero = std::move(hero);
  UpdateSlots();
}

rt::Transform* QuickPanel::root() const {
  return _Slots ? _Slots->parent() : nullptr;
}

int QuickPanel::GetSlotIndex(const UISlot& slot) const {
  for (int i = 0; i < std::ssize(m_slots); ++i)
    if (m_slots[i] == &slot) return i;
  return -1;
}

void QuickPanel::OnUpdate() {
  if (std::exchange(m_updateSlots, false) && m_hero) DoUpdateSlots();
  if (_DontAllowSlotsSelection) LetClicksThrough();
}

// A slot without a usable item lets clicks through to the ground: a player who flees from an attack may click there.
void QuickPanel::LetClicksThrough() const {
  const bool isPlaying = App::onUI() == rpg::OnUIType::None;
  auto take = [&](rt::Button& slot, bool isUsable) { slot.Get<rt::Image>()->_TakesPointer = isUsable || !isPlaying; };
  for (const auto& slot : m_slots) take(*slot->_Button, !slot->empty() && slot->item()->amount() > 0);
  for (const auto& slot : m_skillSlots) take(*slot->_Button, !slot->empty());
}

void QuickPanel::DoUpdateSlots() {
  for (int i = 0; i < std::ssize(m_slots); ++i) {
    std::string_view id = m_hero->quickPanel().GetItem(i);
    m_slots[i]->ShowItem(gameitem::GameItemManager::CreateGameItem(id), m_hero->backpack().GetAmount(id), m_hero,
                         _DragParent.get());
  }
  for (int i = 0; i < std::ssize(m_skillSlots); ++i)
    m_skillSlots[i]->SetSkillType(m_hero->GetSkill(m_hero->GetQuickSkill(i)));
}

// Does nothing for an item that has been used up: it keeps its slot, but the model would refuse to set it again.
void QuickPanel::OnSlotSetItem(UISlot& slot) {
  if (slot.empty() || slot.item()->amount() == 0) return;
  TQEvents::SendS2S_SetQuickPanelItem(m_hero->instanceID(),
                                      {.slot = GetSlotIndex(slot), .enityID = slot.item()->gameItem()->instanceID()});
}

void QuickPanel::OnPressItem(UISlot& slot) {
  if (onPressItem) onPressItem(slot);
  else if (!slot.empty())
    TQEvents::SendS2S_UseItem(m_hero->instanceID(), {.slot = GetSlotIndex(slot), .quickPanel = true});
}

}  // namespace rpg::ui
