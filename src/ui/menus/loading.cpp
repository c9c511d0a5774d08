#include "ui/menus/loading.h"

#include "data/localization.h"
#include "runtime/scene/world.h"

RT_DESCRIBE(rpg::ui::Loading) {}

namespace rpg::ui {

void Loading::OnCreate() {
  rt::World::current().KeepAlive(object());
  Localization::LocalizeUI(&object());
}

}  // namespace rpg::ui
