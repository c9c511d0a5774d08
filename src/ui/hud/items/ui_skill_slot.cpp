/*
 * Mirrors a skill onto a button by polling: OnUpdate asks the skill for its cooldown, and
 * ShowCooldown carries a change over to the cover and the button. A press only reaches the onPress
 * callback, so the owner decides what it does.
 */
#include "ui/hud/items/ui_skill_slot.h"

#include "engine/resource_helper.h"
#include "engine/showing.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/image.h"

RT_DESCRIBE(rpg::ui::UISkillSlot) {
  RT_EDITOR(_SkillIcon, _CooldownIndicator, _Button);
  RT_CALL(OnPress);
}

namespace rpg::ui {

rt::Sprite* UISkillSlot::LoadIcon(SkillType type) {
  return vald::engine::ResourceHelper::Load<rt::Sprite>("Icons/Skills/" + rt::EnumName(type));
}

void UISkillSlot::SetSkillType(std::shared_ptr<gameitem::Hero::ISkill> skill) {
  if (!skill) return SetEmpty();
  m_skill = std::move(skill);
  _SkillIcon->_Sprite = LoadIcon(skillType());
  Show(_SkillIcon, true);
}

void UISkillSlot::SetEmpty() {
  m_skill = nullptr;
  Show(_SkillIcon, false);
  ShowCooldown(false);
}

void UISkillSlot::HideCooldown(bool hide) {
  m_hideCooldown = hide;
  if (!hide) return;
  ShowCooldown(false);
  _Button->SetInteractable(true);
}

void UISkillSlot::OnPress() {
  if (onPress) onPress(*this);
}

void UISkillSlot::OnUpdate() {
  if (!m_skill || m_hideCooldown) return;
  ShowCooldown(m_skill->onCooldown());
  if (m_isOnCooldown) _CooldownIndicator->_Amount = m_skill->cooldownNormalized();
}

void UISkillSlot::ShowCooldown(bool onCooldown) {
  // The exchange stores the new state and returns the old one, so the cover and the button are
  // touched only when a cooldown starts or ends.
  if (std::exchange(m_isOnCooldown, onCooldown) == onCooldown) return;
  Show(_CooldownIndicator, onCooldown);
  _Button->SetInteractable(!onCooldown && !isForKeysOnly);
}

}  // namespace rpg::ui
