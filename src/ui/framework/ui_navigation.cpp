#include "ui/framework/ui_navigation.h"

#include "runtime/scene/scene_object.h"
#include "ui/framework/ui.h"

RT_DESCRIBE(rpg::ui::UINavigation) {
  RT_EDITOR(_NavigationMode);
  RT_CALL(BuildNavigation);
}

RT_DESCRIBE(rpg::ui::UINavigationFocus) {
  RT_CALL(Focus);
}

namespace rpg::ui {

void UINavigation::BuildNavigation() {
  NavigationBuilder::Create(&object()).BuildNavigation(_NavigationMode, 0).SelectFirst();
}

void UINavigationFocus::Focus() {
  UI::Select(&object());
}

}  // namespace rpg::ui
