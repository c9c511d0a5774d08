#pragma once

#include <array>
#include <functional>
#include <memory>

#include "ui/framework/window.h"
#include "ui/menus/pictures/hero_customisation_render.h"

namespace rt {
class Image;
class Texture;
}  // namespace rt

namespace rpg::ui {

class ListControl;

// UI/Menus/Customisation: the look of a new hero. It starts with the look that was chosen last.
class CustomisationWindow : public Window {
  RT_CLASS(CustomisationWindow, Window)
 public:
  using Look = gameitem::Hero::Customisation;

  rt::Ref<rt::Image> _HeroImage;
  rt::Ref<ListControl> _Hair, _Glasses, _Mask, _Body;

  // Both are cleared when the window closes.
  std::function<void(Look)> customisationComplete;
  std::function<void()> onCloseWindow;

  void SetLook(Look look) { m_customisation = look; }
  void Reset();
  void UI_FinishCustomisation();

 private:
  struct Choice {
    ListControl& selector;
    int& value;
    int count;
  };

  std::array<Choice, 4> choices();
  void OnCreateWindow() override;
  void OnOpenWindow() override;
  void AfterCloseWindow() override;
  void Redraw();

  Look m_customisation;
  std::unique_ptr<rt::Texture> m_picture;
};

}  // namespace rpg::ui
