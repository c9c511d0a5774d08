#pragma once

#include "data/kinds.h"
#include "runtime/scene/component.h"

namespace rt {
class Button;
class Image;
class Sprite;
class Text;
}  // namespace rt

namespace rpg::gameitem {
class Hero;
}

namespace rpg::ui {

// A skill in the skill tree of the hero's sheet: the template UI/Hud/Kit/skill.
class UIHeroSkillSlot : public rt::Component {
  RT_CLASS(UIHeroSkillSlot, rt::Component)
 public:
  gameitem::HeroKinds::SkillType _SkillType{};
  rt::Ref<rt::Button> _InfoButton;
  rt::Ref<rt::Image> _SkillIcon;
  rt::Color _NotAvailableSkillColor;
  rt::Ref<rt::Text> _SkillLevel, _NeededHeroLevel;
  rt::Ref<rt::SceneObject> _SkillLevelObject, _InQuickPanelObject, _ReadyToUpgradeObject;
  rt::Ref<rt::SceneObject> _AvailableSkillLineObject;  // the line from the previous skill

  std::function<void(UIHeroSkillSlot&)> onClick;

  static std::string LevelText(int heroLevel);  // "Lv.5"

  rt::Sprite* icon() const;
  void UpdateSlot(const gameitem::Hero& hero);
  void UI_OnClick();
  void OnCreate() override;
};

}  // namespace rpg::ui
