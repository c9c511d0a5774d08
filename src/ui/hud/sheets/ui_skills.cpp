#include "ui/hud/sheets/ui_skills.h"

#include "data/localization.h"
#include "engine/effects/auto_effect.h"
#include "engine/showing.h"
#include "engine/sound/sound.h"
#include "game/events/game_events.h"
#include "game/events/heroes.h"
#include "game/game_utils.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/controls/slider.h"
#include "runtime/ui/image.h"
#include "runtime/ui/text.h"
#include "ui/framework/text_format.h"
#include "ui/hud/hero_stats.h"
#include "ui/hud/items/ui_slot.h"
#include "ui/hud/sheets/skill_window.h"
#include "ui/hud/sheets/ui_hero_skill_slot.h"
#include "ui/menus/hero_customisation_textures.h"

RT_DESCRIBE_NESTED(rpg::ui::UISkills, CharacterParameter) {
  RT_EDITOR(_Button, _ButtonAlternative, _CurrentValue, _AddAmount, _SelectedImage);
}

RT_DESCRIBE(rpg::ui::UISkills) {
  RT_EDITOR(_HeroIcon, _HeroLevel, _Experience, _ExperienceProgress, _WeaponSlot, _HatSlot, _ShieldSlot, _BlockIcon);
  RT_EDITOR(_CharacterParameters, _ParameterColor, _ParameterBuffColor, _ParameterSelectedColor,
            _CharacterParameterDescription, _PointsLeft, _UnusedPoints, _FirstUsePointButton, _UpgradeEffect,
            _UpgradeSound);
  RT_EDITOR(_Skills, _FirstSkillButton, _SkillWindow, _SkillWindowBack);
  RT_CALL(UsePoint_Health, UsePoint_Damage, UsePoint_Armor, UsePoint_Block, UI_CharacterParamPointerEnter,
          UI_CharacterParamPointerExit, UI_HideSkillWindow);
}

namespace rpg::ui {

using gameitem::Hero;

namespace {

// In the order of PointType
constexpr struct {
  std::string_view descriptionID;
  int gain;
} kParameters[] = {
    {"character_param_health_desc", Hero::HEALTH_POINT_COST},
    {"character_param_damage_desc", Hero::DAMAGE_POINT_COST},
    {"character_param_armor_desc", Hero::ARMOR_POINT_COST},
    {"character_param_block_desc", Hero::BLOCK_POINT_COST},
};
constexpr int kRows = std::size(kParameters);

}  // namespace

void UISkills::Init() {
  for (int row = 0; row < kRows; ++row)
    _CharacterParameters.at(row)._AddAmount->SetText(std::to_string(kParameters[row].gain));
  for (UIHeroSkillSlot* slot : _Skills->GetAllInChildren<UIHeroSkillSlot>()) {
    slot->onClick = std::bind_front(&UISkills::ShowSkillWindow, this);
    m_skills.emplace_back(slot);
  }
  _HatSlot->SetSlotType(UISlot::SlotType::Hat);
  _ShieldSlot->SetSlotType(UISlot::SlotType::Shield);
  _WeaponSlot->SetSlotType(UISlot::SlotType::Weapon);

  m_subWindows.Init(*this, _SkillWindowBack, nullptr);
  m_subWindows.Adopt(*_SkillWindow);
  _SkillWindow->onClose.Add(this, [this](Window&) { UpdateWindow(); });
  game::GameEvents::Subscribe<&UISkills::OnPointUsed, &UISkills::OnSkillUpgraded>(this);
}

void UISkills::SetHero(std::shared_ptr<Hero> hero) {
  HudWindow::SetHero(std::move(hero));
  _SkillWindow->SetHero(m_hero);
  if (m_hero) _HeroIcon->_Sprite = HeroCustomisationTextures::GetFullSprite(m_hero->instanceID());
}

void UISkills::OnOpenWindow() {
  if (!lastSelected) lastSelected = &_FirstSkillButton->object();
  m_hoverCharacterParam = nullptr;
  const bool newLevel = m_hero && m_hero->newLevel;
  UpdateWindow();
  UI::Select(newLevel ? _FirstUsePointButton : m_skills.front()->_InfoButton);
}

void UISkills::OnCloseWindow() {
  UI_HideSkillWindow();
  EndEffects(object());
}

void UISkills::ManualUpdate(float dt) {
  Window::ManualUpdate(dt);
  if (Window* shown = m_subWindows.shown()) return shown->ManualUpdate(dt);
  UpdateCharacterParams(m_hoverCharacterParam ? m_hoverCharacterParam.get() : UI::selected());
}

// --- updating

void UISkills::UpdateWindow() {
  if (!m_hero) return;
  m_hero->DropNewLevelFlag();
  m_hero->DropNewSkillUpgradeFlag();

  ShowExperience(*m_hero, *_HeroLevel, *_ExperienceProgress, *_Experience);

  _HatSlot->ShowItem(m_hero->equippedHat(), 1, m_hero);
  _ShieldSlot->ShowItem(m_hero->equippedShield(), 1, m_hero);
  _WeaponSlot->ShowItem(m_hero->weapon(), 1, m_hero);
  Show(_BlockIcon, !m_hero->equippedShield());

  for (int row = 0; row < kRows; ++row) UpdateParam(PointType(row));
  UpdatePoints();
  UpdateSkills();
}

void UISkills::UpdateParam(PointType type) {
  rt::Text& label = *_CharacterParameters[int(type)]._CurrentValue;
  auto show = [&](float figure, float powerUp) {
    ShowStat(label, figure, powerUp, _ParameterColor, _ParameterBuffColor);
  };
  switch (type) {
    case PointType::Health: return label.SetText(std::to_string(m_hero->maxHealth()));
    case PointType::Damage: return show(m_hero->fullDamage(), m_hero->GetDamagePowerUpValue());
    case PointType::Armor: return show(m_hero->fullArmor(), m_hero->GetArmorPowerUpValue());
    case PointType::Block: return label.SetText(BlockText(*m_hero));
  }
}

void UISkills::UpdatePoints() {
  _PointsLeft->SetText(std::to_string(m_hero->unusedPoints()));
  Show(_UnusedPoints, m_hero->unusedPoints() > 0);
  for (const CharacterParameter& row : _CharacterParameters) row._Button->SetInteractable(m_hero->unusedPoints() > 0);
}

void UISkills::UpdateSkills() {
  for (const auto& slot : m_skills) slot->UpdateSlot(*m_hero);
}

void UISkills::UpdateCharacterParams(rt::Control* selection) {
  std::string description;
  for (int i = 0; i < kRows; ++i) {
    const CharacterParameter& row = _CharacterParameters[i];
    if (selection && row._ButtonAlternative == selection) {
      selection = row._Button.get();
      UI::Select(row._Button);
    }
    const bool chosen = row._Button == selection;
    row._SelectedImage->_Color = chosen ? _ParameterSelectedColor : rt::Color{1, 1, 1, 1};
    if (chosen && m_hero) description = Describe(PointType(i));
    if (chosen && m_hero && m_hero->unusedPoints() == 0)
      description += " " + Localization::GetUIText("sheets_no_points");
  }
  _CharacterParameterDescription->SetText(std::move(description));
}

std::string UISkills::Describe(PointType type) const {
  const std::string& text = Localization::GetUIText(kParameters[int(type)].descriptionID);
  if (type == PointType::Armor)
    return FormatText(text, 100 - int(game::GameUtils::CalculateDamage(100, m_hero->fullArmor(), 1)));
  return type == PointType::Block ? FormatText(text, BlockText(*m_hero)) : text;
}

// --- points

void UISkills::UI_CharacterParamPointerEnter(int row) {
  m_hoverCharacterParam = _CharacterParameters.at(row)._Button;
  UpdateCharacterParams(m_hoverCharacterParam.get());
}

void UISkills::UsePoint(PointType type) {
  if (!m_hero || m_hero->unusedPoints() == 0) return;
  game::TQEvents::SendS2S_UseHeroPoint(m_hero->instanceID(), type);
  AutoEffect::CreateParented(_UpgradeEffect, &_CharacterParameters[int(type)]._SelectedImage->transform());
  Sound::Play2DSound(_UpgradeSound.get());
}

void UISkills::OnPointUsed(const ev::S2S_HeroPointUsed& e) {
  if (!m_hero || e.receiver() != m_hero->instanceID()) return;
  UpdateParam(e.data());
  UpdatePoints();
}

// --- skills

void UISkills::ShowSkillWindow(UIHeroSkillSlot& slot) {
  if (!m_hero) return;
  if (UI::selectedGameObject()) lastSelected = UI::selectedGameObject();
  _SkillWindow->SetSkill(slot);
  m_subWindows.Open(*_SkillWindow, &lastSelected->transform());
}

void UISkills::OnSkillUpgraded(const ev::S2S_HeroSkillUpgraded& e) {
  if (open() && m_hero && e.receiver() == m_hero->instanceID()) UpdateSkills();
}

}  // namespace rpg::ui
