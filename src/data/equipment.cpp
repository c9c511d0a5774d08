#include "data/equipment.h"

RT_DESCRIBE(rpg::gameitem::Weapon) {}
RT_DESCRIBE(rpg::gameitem::Hat) {}
RT_DESCRIBE(rpg::gameitem::Shield) {}
