#pragma once

#include "data/kinds.h"
#include "ui/hud/hud_window.h"
#include "ui/hud/items/sub_windows.h"

namespace rpg::ev {
struct S2S_HeroPointUsed;
struct S2S_HeroSkillUpgraded;
}  // namespace rpg::ev

class AutoEffect;
namespace rt {
class AudioClip;
class Button;
class Image;
class Slider;
class Text;
}  // namespace rt

namespace rpg::ui {

class SkillWindow;
class UIHeroSkillSlot;
class UISlot;

// A hero's sheet: level, equipment, the four values that can be raised by points, and the skill tree. It asks the model
// for every change, and updates when that answers. The template UI/Hud/Skills.
class UISkills : public HudWindow {
  RT_CLASS(UISkills, HudWindow)
 public:
  using PointType = gameitem::HeroKinds::PointType;

  struct CharacterParameter {
    RT_STRUCT(CharacterParameter)
    rt::Ref<rt::Control> _Button;
    rt::Ref<rt::Control> _ButtonAlternative;  // forwards the selection to _Button
    rt::Ref<rt::Text> _CurrentValue, _AddAmount;
    rt::Ref<rt::Image> _SelectedImage;
  };

  rt::Ref<rt::Image> _HeroIcon;
  rt::Ref<rt::Text> _HeroLevel, _Experience;
  rt::Ref<rt::Slider> _ExperienceProgress;
  rt::Ref<UISlot> _WeaponSlot, _HatSlot, _ShieldSlot;
  rt::Ref<rt::SceneObject> _BlockIcon;  // shown without a shield

  std::vector<CharacterParameter> _CharacterParameters;  // in the order of PointType
  rt::Color _ParameterColor, _ParameterBuffColor, _ParameterSelectedColor;
  rt::Ref<rt::Text> _CharacterParameterDescription, _PointsLeft;
  rt::Ref<rt::SceneObject> _UnusedPoints;
  rt::Ref<rt::Button> _FirstUsePointButton;
  rt::Ref<AutoEffect> _UpgradeEffect;
  rt::Ref<rt::AudioClip> _UpgradeSound;

  rt::Ref<rt::SceneObject> _Skills;
  rt::Ref<rt::Button> _FirstSkillButton;
  rt::Ref<SkillWindow> _SkillWindow;
  rt::Ref<rt::SceneObject> _SkillWindowBack;

  void Init();
  void SetHero(std::shared_ptr<gameitem::Hero> hero) override;

  void UsePoint(PointType type);
  void UsePoint_Health() { UsePoint(PointType::Health); }
  void UsePoint_Damage() { UsePoint(PointType::Damage); }
  void UsePoint_Armor() { UsePoint(PointType::Armor); }
  void UsePoint_Block() { UsePoint(PointType::Block); }
  void UI_CharacterParamPointerEnter(int row);
  void UI_CharacterParamPointerExit() { m_hoverCharacterParam = nullptr; }

  void ShowSkillWindow(UIHeroSkillSlot& slot);
  void UI_HideSkillWindow() { m_subWindows.Close(); }

  bool OnCancel() override { return m_subWindows.Cancel(); }
  bool covered() const override { return m_subWindows.shown(); }
  void ManualUpdate(float dt) override;

 private:
  void OnOpenWindow() override;
  void OnCloseWindow() override;
  void OnPointUsed(const ev::S2S_HeroPointUsed& e);
  void OnSkillUpgraded(const ev::S2S_HeroSkillUpgraded& e);

  void UpdateWindow();
  void UpdateParam(PointType type);
  void UpdatePoints();
  void UpdateSkills();
  void UpdateCharacterParams(rt::Control* selection);
  std::string Describe(PointType type) const;

  std::vector<rt::Ref<UIHeroSkillSlot>> m_skills;
  rt::Ref<rt::Control> m_hoverCharacterParam;
  SubWindows m_subWindows;
};

}  // namespace rpg::ui
