#include "ui/worldmap/map.h"

RT_DESCRIBE(rpg::ui::Map) {}
