#pragma once

#include "runtime/scene/component.h"

namespace rt {
class Control;
class Skin;
}  // namespace rt

namespace rpg::gameitem {
class Hero;
}

namespace rpg::ui {

class UISkillSlot;
class UISlot;

// Shows a hero's four quick items and three quick skills. UI/Hud/QuickPanel has both, UI/Hud/QuickSkills only the
// skills. Other classes handle the keys of these slots.
class QuickPanel : public rt::Component {
  RT_CLASS(QuickPanel, rt::Component)
 public:
  // One point for each slot, or one parent for all. With neither, there are no slots of that kind.
  std::vector<rt::Ref<rt::Transform>> _SlotPoints, _SkillSlotPoints;
  rt::Ref<rt::Transform> _Slots, _SkillSlots;
  rt::Ref<rt::Transform> _DragParent;
  rt::Ref<rt::Skin> _SlotSkin;
  bool _DontAllowSlotsSelection = false, _NotInteractable = false;

  std::function<void(UISlot&)> onPressItem;  // null: a press uses the item
  std::function<void(int index)> onPressSkill;

  void Init();  // only the first call counts
  void SetHero(std::shared_ptr<gameitem::Hero> hero);
  void UpdateSlots() { m_updateSlots = true; }  // in the panel's next update

  const std::vector<rt::Ref<UISlot>>& slots() const { return m_slots; }
  const std::vector<rt::Ref<UISkillSlot>>& skillSlots() const { return m_skillSlots; }
  rt::Transform* root() const;                 // the parent of _Slots
  int GetSlotIndex(const UISlot& slot) const;  // -1 if the slot isn't in this panel

  void OnUpdate() override;

 private:
  void Place(rt::Control& button, rt::Transform& parent, bool atPoint) const;
  void DoUpdateSlots();
  void LetClicksThrough() const;
  void OnSlotSetItem(UISlot& slot);
  void OnPressItem(UISlot& slot);

  std::shared_ptr<gameitem::Hero> m_hero;
  std::vector<rt::Ref<UISlot>> m_slots;
  std::vector<rt::Ref<UISkillSlot>> m_skillSlots;
  bool m_updateSlots = false, m_initialized = false;
};

}  // namespace rpg::ui
