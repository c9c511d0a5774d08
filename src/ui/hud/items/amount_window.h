#pragma once

#include "ui/framework/window.h"

namespace rt {
class Animator;
class Image;
class Slider;
class Sprite;
class Text;
}  // namespace rt

namespace rpg::ui {

// Turns a held direction into steps: one at once, and after half a second more and larger ones.
class HeldStepper {
 public:
  static constexpr float FIRST_REPEAT_INTERVAL = 0.5f, REPEAT_INTERVAL = 0.15f;  // seconds

  int Update(bool held, float x, float dt);  // the change, with the sign of x

 private:
  float m_onChangeAmountTime = 0;
  int m_step = 0;  // 0: released; 1: waits for the first repeat; from 2 on, stages of ever larger steps
  int m_repeatCount = 0;
};

// Asks for an amount of a stack. The slider is for the pointer; left and right change the amount wherever the selection
// is.
class AmountWindow : public Window {
  RT_CLASS(AmountWindow, Window)
 public:
  rt::Ref<rt::Slider> _AmountSlider;
  rt::Ref<rt::Text> _Amount;
  rt::Ref<rt::Image> _ItemIcon;
  rt::Ref<rt::Animator> _Animator;

  int amount() const;
  void ManualUpdate(float dt) override;

 protected:
  void Reset(rt::Sprite* icon, int maxAmount, int value);
  virtual void UpdateValue(int value);

 private:
  void OnCreateWindow() override;
  void OnOpenWindow() override;
  void OnCloseWindow() override;

  HeldStepper m_stepper;
};

// Asks how many to drop. Starts with all.
class DropWindow : public AmountWindow {
  RT_CLASS(DropWindow, AmountWindow)
 public:
  std::function<void(int amount)> drop;

  void Reset(rt::Sprite* icon, int maxAmount) { AmountWindow::Reset(icon, maxAmount, maxAmount); }
  void UI_Drop();
};

// Asks how many to buy or sell, and shows the total price.
class ShopSelectAmountWindow : public AmountWindow {
  RT_CLASS(ShopSelectAmountWindow, AmountWindow)
 public:
  rt::Ref<rt::Text> _Cost;
  std::function<void(int amount)> onAmountSelected;

  void Reset(rt::Sprite* icon, int maxAmount, int value, int priceInCoins);
  void UI_SelectAmount();

 private:
  void UpdateValue(int value) override;

  int m_priceInCoins = 0;
};

}  // namespace rpg::ui
