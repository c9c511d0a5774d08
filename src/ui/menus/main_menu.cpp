#include "ui/menus/main_menu.h"

RT_DESCRIBE(rpg::ui::MainMenu) {}
