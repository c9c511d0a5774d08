#pragma once

#include "game/hero/hero.h"
#include "ui/framework/window.h"

namespace rpg::ev {
struct S2S_HeroSkillUpgraded;
}

class AutoEffect;
namespace rt {
class Animator;
class AudioClip;
class Button;
class Image;
class Text;
}  // namespace rt

namespace rpg::ui {

class QuickPanel;
class UIHeroSkillSlot;

// Destroys the effects of a window: if they were hidden half-way, they would play again when the window reopens.
void EndEffects(rt::SceneObject& window);

// The details of a skill: what it does, what its next level does and costs, and its quick slot. The template
// UI/Hud/SkillDetails, on top of the hero's sheet.
class SkillWindow : public Window {
  RT_CLASS(SkillWindow, Window)
 public:
  struct Price {
    RT_STRUCT(Price)
    std::string _Item;
    rt::Ref<rt::Image> _Icon;
    rt::Ref<rt::Text> _Amount;
  };

  rt::Ref<rt::Text> _SkillName, _SkillLevel, _SkillParams, _SkillParamsNext, _HeroLevel;
  rt::Ref<rt::Image> _SkillIcon, _UnavailableSkillIcon;
  rt::Ref<rt::SceneObject> _SkillLevelObject, _ReadyToUpgradeObject;
  std::vector<Price> _Prices;  // one for each currency that a skill may cost
  rt::Color _EnoughColor, _NoEnoughColor;
  rt::Ref<rt::Button> _UpgradeButton;
  rt::Ref<QuickPanel> _QuickPanel;

  rt::Ref<rt::AudioClip> _OpenSound, _CloseSound, _SetSkillSound;
  rt::Ref<AutoEffect> _UpgradeEffectPrefab;
  rt::Ref<rt::Transform> _UpgradeEffectPoint;
  rt::Ref<rt::Animator> _Animator;

  void SetHero(std::shared_ptr<gameitem::Hero> hero);
  void SetSkill(UIHeroSkillSlot& slot);  // a skill that the hero can learn or has learnt
  bool active() const;                   // the window's opening animation is over
  void UI_UpgradeSkill();
  void OnQuickPanelSlot(int index);
  void ManualUpdate(float dt) override;

 private:
  using Skill = gameitem::Hero::Skill;

  void OnCreateWindow() override;
  void OnOpenWindow() override;
  void OnCloseWindow() override;
  void OnSkillUpgraded(const ev::S2S_HeroSkillUpgraded& e);

  std::string UpgradeRequirementText(gameitem::Hero::SkillType type, int heroLevel) const;
  void ShowPrices(const Skill::LevelParams* next);
  void ShowValues(const Skill& skill);

  std::shared_ptr<gameitem::Hero> m_hero;
  rt::Ref<UIHeroSkillSlot> m_skill;
};

}  // namespace rpg::ui
