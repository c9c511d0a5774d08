#pragma once

#include "game/hero/hero.h"

namespace rt {
class Button;
class Image;
}  // namespace rt

namespace rpg::ui {

// The button of a quick skill: the template UI/SkillSlot. It is covered and blocked during the skill's cooldown.
class UISkillSlot : public rt::Component {
  RT_CLASS(UISkillSlot, rt::Component)
 public:
  using SkillType = gameitem::Hero::SkillType;

  rt::Ref<rt::Image> _SkillIcon, _CooldownIndicator;
  rt::Ref<rt::Button> _Button;
  std::function<void(UISkillSlot&)> onPress;
  bool isForKeysOnly = false;  // the button never accepts clicks, also without a cooldown

  static rt::Sprite* LoadIcon(SkillType type);

  void SetSkillType(std::shared_ptr<gameitem::Hero::ISkill> skill);  // null empties the slot
  void SetEmpty();
  void HideCooldown(bool hide);  // for windows where a press assigns a skill, and doesn't use it

  bool empty() const { return !m_skill; }
  SkillType skillType() const { return m_skill ? m_skill->skillType() : SkillType::None; }

  void OnPress();
  void OnUpdate() override;

 private:
  void ShowCooldown(bool onCooldown);

  std::shared_ptr<gameitem::Hero::ISkill> m_skill;
  bool m_isOnCooldown = false, m_hideCooldown = false;
};

}  // namespace rpg::ui
