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

// Counts along a held direction: one at once, and after half a second ever faster.
class HeldStepper {
 public:
  static constexpr float FIRST_REPEAT_INTERVAL = 0.5f, REPEAT_INTERVAL = 0.15f;

  int Update(bool held, float x, float dt);  // by how much, with the sign of x

 private:
  float m_onChangeAmountTime = 0;
  int m_step = 0;  // 0: let go; 1: waiting for the first repeat; from 2 on, the stages
  int m_repeatCount = 0;
};

// Asks how many of a stack. The slider is for the pointer; left and right move it wherever the selection is.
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

// How many to drop; at first all.
class DropWindow : public AmountWindow {
  RT_CLASS(DropWindow, AmountWindow)
 public:
  std::function<void(int amount)> drop;

  void Reset(rt::Sprite* icon, int maxAmount) { AmountWindow::Reset(icon, maxAmount, maxAmount); }
  void UI_Drop();
};

// How many to buy or sell, and what that comes to.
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
