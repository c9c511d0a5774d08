#include "ui/hud/hud.h"

RT_DESCRIBE(rpg::ui::HUD) {}
