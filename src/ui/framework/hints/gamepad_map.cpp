#include "ui/framework/hints/gamepad_map.h"

RT_DESCRIBE(rpg::ui::GamepadMap) {}
