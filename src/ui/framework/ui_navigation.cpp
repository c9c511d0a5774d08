#include "ui/framework/ui_navigation.h"

#include "runtime/scene/scene_object.h"
#include "ui/framework/ui.h"

RT_DESCRIBE(rpg::ui::UINavigation) {
  type.editor("_NavigationMode", &UINavigation::_NavigationMode)
      .call("BuildNavigation", &UINavigation::BuildNavigation);
}

RT_DESCRIBE(rpg::ui::UINavigationFocus) {
  type.call("Focus", &UINavigationFocus::Focus);
}

namespace rpg::ui {

void UINavigation::BuildNavigation() {
  NavigationBuilder::Create(&object()).BuildNavigation(_NavigationMode, 0).SelectFirst();
}

void UINavigationFocus::Focus() {
  UI::Select(&object());
}

}  // namespace rpg::ui
