#pragma once

#include "runtime/core/math.h"

namespace rt {
class Text;
}

namespace rpg::ui {

// A hero's damage or armour, in the second colour and with the power-up added while one of 1 or more runs.
void ShowFigure(rt::Text& label, float figure, float powerUp, rt::Color plain, rt::Color raised);

}  // namespace rpg::ui
