#include "ui/hud/items/amount_window.h"

#include "input/input_actions.h"
#include "runtime/anim/animator.h"
#include "runtime/ui/controls/slider.h"
#include "runtime/ui/image.h"
#include "runtime/ui/text.h"

RT_DESCRIBE(rpg::ui::AmountWindow) {
  RT_EDITOR(_AmountSlider, _Amount, _ItemIcon, _Animator);
}

RT_DESCRIBE(rpg::ui::DropWindow) {
  RT_CALL(UI_Drop);
}

RT_DESCRIBE(rpg::ui::ShopSelectAmountWindow) {
  RT_EDITOR(_Cost);
  RT_CALL(UI_SelectAmount);
}

namespace rpg::ui {

int HeldStepper::Update(bool held, float x, float dt) {
  constexpr int kChanges[] = {1, 5, 25, 100}, kRepeatsInStage = 6;
  if (!held) *this = {};
  if (!held || std::abs(x) < 0.1f) return 0;
  int sign = x < 0 ? -1 : 1;
  if (m_step == 0) {
    m_step = 1;
    return sign;
  }
  m_onChangeAmountTime += dt;
  if (m_step == 1) {
    if (m_onChangeAmountTime < FIRST_REPEAT_INTERVAL) return 0;
    m_onChangeAmountTime = REPEAT_INTERVAL;
    m_step = 2;
  }
  int repeats = int(m_onChangeAmountTime / REPEAT_INTERVAL);
  m_onChangeAmountTime -= float(repeats) * REPEAT_INTERVAL;
  m_repeatCount += repeats;
  if (m_repeatCount >= kRepeatsInStage) {
    ++m_step;
    m_repeatCount = 0;
  }
  return sign * repeats * kChanges[std::min(m_step - 2, 3)];
}

void AmountWindow::OnCreateWindow() {
  _AmountSlider->onChange.Add(this, [this](float value) { UpdateValue(int(value)); });
}

void AmountWindow::Reset(rt::Sprite* icon, int maxAmount, int value) {
  _ItemIcon->_Sprite = icon;
  _AmountSlider->SetRange(1, float(std::max(maxAmount, 1)));
  _AmountSlider->SetValue(float(value));
  UpdateValue(amount());
}

int AmountWindow::amount() const {
  return int(_AmountSlider->value());
}

void AmountWindow::UpdateValue(int value) {
  _Amount->SetText(std::to_string(value));
}

void AmountWindow::OnOpenWindow() {
  _Animator->SetBool("display", true);
}

void AmountWindow::OnCloseWindow() {
  _Animator->SetBool("display", false);
}

void AmountWindow::ManualUpdate(float dt) {
  Window::ManualUpdate(dt);
  if (!open() || !UI::input()) return;
  const ITwoAxisInputAction& navigation = UI::input()->uiNavigation();
  if (int change = m_stepper.Update(navigation.pressed(), navigation.axes().x, dt))
    _AmountSlider->SetValue(_AmountSlider->value() + float(change));
}

void DropWindow::UI_Drop() {
  if (drop) drop(amount());
}

void ShopSelectAmountWindow::Reset(rt::Sprite* icon, int maxAmount, int value, int priceInCoins) {
  m_priceInCoins = priceInCoins;
  AmountWindow::Reset(icon, maxAmount, value);
}

void ShopSelectAmountWindow::UpdateValue(int value) {
  AmountWindow::UpdateValue(value);
  _Cost->SetText(std::to_string(std::int64_t(m_priceInCoins) * value));
}

void ShopSelectAmountWindow::UI_SelectAmount() {
  if (onAmountSelected) onAmountSelected(amount());
}

}  // namespace rpg::ui
