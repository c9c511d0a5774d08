#include "ui/hud/sheets/ui_hero_skill_slot.h"

#include "data/localization.h"
#include "engine/showing.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/image.h"
#include "runtime/ui/text.h"
#include "ui/hud/items/ui_skill_slot.h"

RT_DESCRIBE(rpg::ui::UIHeroSkillSlot) {
  RT_EDITOR(_SkillType, _InfoButton, _SkillIcon, _NotAvailableSkillColor, _SkillLevel, _NeededHeroLevel,
            _SkillLevelObject, _InQuickPanelObject, _ReadyToUpgradeObject, _AvailableSkillLineObject);
  RT_CALL(UI_OnClick);
}

namespace rpg::ui {

std::string UIHeroSkillSlot::LevelText(int heroLevel) {
  return Localization::GetUIText("Lv.") + std::to_string(heroLevel);
}

void UIHeroSkillSlot::OnCreate() {
  _SkillIcon->_Sprite = UISkillSlot::LoadIcon(_SkillType);
}

rt::Sprite* UIHeroSkillSlot::icon() const {
  return _SkillIcon->_Sprite.get();
}

void UIHeroSkillSlot::UpdateSlot(const gameitem::Hero& hero) {
  auto skill = hero.GetSkill(_SkillType);
  object().SetActive(skill != nullptr);
  if (!skill) return;

  const bool available = hero.IsSkillAvailable(_SkillType);
  Show(_AvailableSkillLineObject, available);
  _SkillIcon->_Color = available && skill->hasSkill() ? rt::Color{1, 1, 1, 1} : _NotAvailableSkillColor;
  const auto* next = skill->GetNextLevelParams();
  if (next) _NeededHeroLevel->SetText(LevelText(next->hero_level));
  // Shows the level that is needed, but only if the hero's level is too low: otherwise the previous skill is missing.
  Show(_NeededHeroLevel, !available && next && hero.level() < next->hero_level);
  _SkillLevel->SetText(std::to_string(skill->skillLevel()));
  Show(_SkillLevelObject, skill->hasSkill());
  Show(_InQuickPanelObject, hero.GetQuickSkillIndex(_SkillType) != -1);
  Show(_ReadyToUpgradeObject, hero.CanUpgradeSkill(_SkillType));
}

void UIHeroSkillSlot::UI_OnClick() {
  if (onClick) onClick(*this);
}

}  // namespace rpg::ui
