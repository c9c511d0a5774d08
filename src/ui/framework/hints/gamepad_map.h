#pragma once

#include "runtime/scene/component.h"

namespace rpg::ui {

// Marks the picture that explains the gamepad's buttons.
class GamepadMap : public rt::Component {
  RT_CLASS(GamepadMap, rt::Component)
};

}  // namespace rpg::ui
