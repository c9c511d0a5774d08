#include "ui/hud/sheets/skill_window.h"

#include "data/localization.h"
#include "engine/effects/auto_effect.h"
#include "engine/showing.h"
#include "engine/sound/sound.h"
#include "game/events/game_events.h"
#include "game/events/heroes.h"
#include "game/game_utils.h"
#include "input/game_input.h"
#include "input/input_actions.h"
#include "runtime/anim/animator.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/input/ui_input_module.h"
#include "runtime/scene/world.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/image.h"
#include "runtime/ui/text.h"
#include "ui/framework/text_format.h"
#include "ui/hud/items/quick_panel.h"
#include "ui/hud/items/ui_skill_slot.h"
#include "ui/hud/sheets/ui_hero_skill_slot.h"

RT_DESCRIBE_NESTED(rpg::ui::SkillWindow, Price) {
  RT_EDITOR(_Item, _Icon, _Amount);
}

RT_DESCRIBE(rpg::ui::SkillWindow) {
  RT_EDITOR(_SkillName, _SkillLevel, _SkillParams, _SkillParamsNext, _HeroLevel, _SkillIcon, _UnavailableSkillIcon,
            _SkillLevelObject, _ReadyToUpgradeObject, _Prices, _EnoughColor, _NoEnoughColor, _UpgradeButton,
            _QuickPanel);
  RT_EDITOR(_OpenSound, _CloseSound, _SetSkillSound, _UpgradeEffectPrefab, _UpgradeEffectPoint, _Animator);
  RT_CALL(UI_UpgradeSkill);
}

namespace rpg::ui {

namespace TQEvents = game::TQEvents;
using SkillType = gameitem::Hero::SkillType;

namespace {

bool IsGloamfenItem(std::string_view itemID) {
  return itemID.find("_gf_") != itemID.npos;
}

std::string RoundedText(float value) {
  return std::to_string(std::lround(value));
}

// The value of a skill level that the skill's description shows.
std::string MainValueText(SkillType type, float value, float duration) {
  using enum SkillType;
  if (type == Aura || type == PowerUpArmor) return RoundedText(100 - game::GameUtils::CalculateDamage(100, value, 1));
  return RoundedText(type == Freeze || type == Speed || type == Invisible ? duration : value);
}

bool HasSecondValue(const gameitem::Hero::Skill& skill) {
  using enum SkillType;
  constexpr SkillType kSkillsWithoutSecondValue[] = {Aura, PowerUpArmor, Freeze, Speed, Invisible};
  return skill.value2() > 0 && !std::ranges::count(kSkillsWithoutSecondValue, skill.skillType());
}

}  // namespace

void EndEffects(rt::SceneObject& window) {
  for (AutoEffect* effect : window.GetAllInChildren<AutoEffect>()) rt::Destroy(&effect->object());
}

void SkillWindow::OnCreateWindow() {
  _QuickPanel->onPressSkill = std::bind_front(&SkillWindow::OnQuickPanelSlot, this);
  _QuickPanel->Init();

  rt::Ref<rt::Control> left;
  _UpgradeButton->_Links = {.mode = rt::Links::Mode::Explicit};
  for (const auto& slot : _QuickPanel->skillSlots()) {
    slot->HideCooldown(true);
    slot->_Button->_Links = {.mode = rt::Links::Mode::Explicit, .up = _UpgradeButton, .left = left};
    (left ? left->_Links.right : _UpgradeButton->_Links.down) = slot->_Button;
    left = slot->_Button;
  }
  game::GameEvents::Subscribe<&SkillWindow::OnSkillUpgraded>(this);
}

void SkillWindow::OnOpenWindow() {
  _Animator->SetBool("display", true);
  Sound::Play2DSound(_OpenSound.get());
  UI::Select(_UpgradeButton);
}

void SkillWindow::OnCloseWindow() {
  EndEffects(object());
  _Animator->SetBool("display", false);
  Sound::Play2DSound(_CloseSound.get());
}

bool SkillWindow::active() const {
  return _Animator->state().IsName("On");
}

void SkillWindow::SetHero(std::shared_ptr<gameitem::Hero> hero) {
  m_hero = hero;
  _QuickPanel->SetHero(std::move(hero));
}

void SkillWindow::SetSkill(UIHeroSkillSlot& slot) {
  m_skill = &slot;
  const SkillType type = slot._SkillType;
  const Skill& skill = *m_hero->GetSkill(type);
  _SkillName->SetText(Localization::GetSubstitution(rt::EnumName(type)));
  _SkillIcon->_Sprite = _UnavailableSkillIcon->_Sprite = slot.icon();
  _SkillLevel->SetText(std::to_string(skill.skillLevel()));
  Show(_UnavailableSkillIcon, !skill.hasSkill());
  Show(_SkillLevelObject, skill.hasSkill());

  const Skill::LevelParams* next = skill.GetNextLevelParams();
  ShowPrices(next);
  if (next) _HeroLevel->SetText(UpgradeRequirementText(type, next->hero_level));
  Show(_HeroLevel, next && !m_hero->IsSkillAvailable(type) && !skill.hasSkill());

  const bool ready = m_hero->CanUpgradeSkill(type);
  _UpgradeButton->SetInteractable(ready);
  Show(_ReadyToUpgradeObject, ready);
  ShowValues(skill);
  _QuickPanel->UpdateSlots();
}

std::string SkillWindow::UpgradeRequirementText(SkillType type, int heroLevel) const {
  if (m_hero->level() < heroLevel) return UIHeroSkillSlot::LevelText(heroLevel);
  return FormatText(Localization::GetUIText("sheets_learn_first"),
                    Localization::GetSubstitution(rt::EnumName(gameitem::Hero::PrerequisiteOf(type))));
}

// Currencies that aren't needed are dimmed. If the price contains one of Gloamfen's, they are hidden instead.
void SkillWindow::ShowPrices(const Skill::LevelParams* next) {
  const bool costsGF =
      next && std::ranges::any_of(next->upgradeCost, [](const auto& cost) { return IsGloamfenItem(cost.first); });
  for (const Price& price : _Prices) {
    const int* cost = next ? next->upgradeCost.Get(price._Item) : nullptr;
    const int need = cost ? *cost : 0;
    Show(price._Icon, need != 0 || (next && !costsGF && !IsGloamfenItem(price._Item)));
    price._Icon->_Color.a = need != 0 ? 1 : 0.3f;
    Show(price._Amount, need != 0);
    if (need == 0) continue;
    const int have = m_hero->backpack().GetAmount(price._Item);
    price._Amount->SetText(fmt::format("{}/{}", have, need));
    price._Amount->SetColor(have < need ? _NoEnoughColor : _EnoughColor);
  }
}

void SkillWindow::ShowValues(const Skill& skill) {
  const SkillType type = skill.skillType();
  const std::string name = rt::EnumName(type);
  const bool second = HasSecondValue(skill);
  _SkillParams->SetText(FormatText(Localization::GetSubstitution(name + "_desc"),
                                   MainValueText(type, skill.value(), skill.duration()),
                                   second ? RoundedText(skill.value2()) : ""));

  const Skill::LevelParams* next = skill.GetNextLevelParams();
  if (!next || !skill.hasSkill()) return _SkillParamsNext->SetText({});
  std::string figures =
      Localization::GetUIText("next_upgrade") + " " + MainValueText(type, next->value, next->duration);
  if (second) figures += "/" + RoundedText(next->value2);
  _SkillParamsNext->SetText(FormatText(Localization::GetSubstitution(name + "_next"), figures));
}

// The model checks the price, and only answers when the skill has been upgraded.
void SkillWindow::UI_UpgradeSkill() {
  if (m_hero && m_skill) TQEvents::SendS2S_UpgradeHeroSkill(m_hero->instanceID(), m_skill->_SkillType);
}

void SkillWindow::OnSkillUpgraded(const ev::S2S_HeroSkillUpgraded& e) {
  if (!open() || !m_hero || e.receiver() != m_hero->instanceID()) return;
  AutoEffect::CreateParented(_UpgradeEffectPrefab, _UpgradeEffectPoint);
  SetSkill(*m_skill);
  UI::Select(_UpgradeButton);
  GameInput::IgnoreEarlyPresses(rt::PromptDelay::Details);  // a double press must not pay for two levels
}

// Reads the keys that the quick slots show. On a gamepad one of them is also the cancel key, which closes the window
// instead.
void SkillWindow::ManualUpdate(float dt) {
  Window::ManualUpdate(dt);
  const IInputActions* input = UI::input();
  if (!input || !active() || input->cancel().down()) return;
  for (int slot = 0; const IInputAction* key : {&input->skill1(), &input->skill2(), &input->skill3()}) {
    // Skips the key of the slot that has the skill already: pressing it must not remove a newly learnt skill.
    if (key->down() && m_skill && m_hero->GetQuickSkill(slot) != m_skill->_SkillType) OnQuickPanelSlot(slot);
    ++slot;
  }
}

void SkillWindow::OnQuickPanelSlot(int index) {
  if (!m_skill || !m_hero->GetSkill(m_skill->_SkillType)->hasSkill()) return;
  const SkillType type = m_skill->_SkillType;
  TQEvents::SendS2S_SetQuickPanelSkill(
      m_hero->instanceID(),
      {.slot = index, .skillType = m_hero->GetQuickSkill(index) == type ? SkillType::None : type});
  Sound::Play2DSound(_SetSkillSound.get());
  GameInput::IgnoreEarlyPresses(rt::PromptDelay::Details);  // a double press must not take it out again
}

}  // namespace rpg::ui
