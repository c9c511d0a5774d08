#include "ui/menus/start/customisation_window.h"

#include "data/global_params.h"
#include "runtime/render/texture.h"
#include "runtime/scene/scene_object.h"
#include "runtime/ui/image.h"
#include "ui/framework/ui.h"
#include "ui/framework/widgets/list_control.h"

RT_DESCRIBE(rpg::ui::CustomisationWindow) {
  RT_EDITOR(_HeroImage, _Hair, _Glasses, _Mask, _Body);
  RT_CALL(UI_FinishCustomisation);
}

namespace rpg::ui {

std::array<CustomisationWindow::Choice, 4> CustomisationWindow::choices() {
  const auto& shop = GlobalParams::shop();
  return {{{*_Hair, m_customisation.hair, shop.hairCount},
           {*_Glasses, m_customisation.glasses, shop.glassesCount},
           {*_Mask, m_customisation.mask, shop.maskCount},
           {*_Body, m_customisation.body, shop.bodyCount}}};
}

void CustomisationWindow::OnCreateWindow() {
  for (Choice choice : choices()) {
    std::vector<std::string> values;
    for (int i = 1; i <= choice.count; ++i) values.push_back(fmt::format("{} / {}", i, choice.count));
    choice.selector.SetValues(std::move(values));
    choice.selector.onSelectedIndexChanged.Add(this, [this, choice](int index) {
      choice.value = index;
      Redraw();
    });
  }
}

void CustomisationWindow::Reset() {
  EnsureCreated();
  for (Choice choice : choices()) choice.selector.SetSelectedIndex(choice.value);
}

void CustomisationWindow::OnOpenWindow() {
  UI::Select(&_Hair->selectable()->object());
  Redraw();
}

void CustomisationWindow::AfterCloseWindow() {
  customisationComplete = {};
  if (auto closed = std::exchange(onCloseWindow, {})) closed();
}

void CustomisationWindow::Redraw() {
  m_picture = HeroCustomisationRender::Render(m_customisation, HeroCustomisationRender::kLargePixels);
  _HeroImage->_Texture = m_picture.get();
}

void CustomisationWindow::UI_FinishCustomisation() {
  if (auto complete = customisationComplete) complete(m_customisation);
}

}  // namespace rpg::ui
