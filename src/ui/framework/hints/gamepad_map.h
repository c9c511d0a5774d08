#pragma once

#include "runtime/scene/component.h"

namespace rpg::ui {

// Marks a picture of the gamepad and what its buttons do.
class GamepadMap : public rt::Component {
  RT_CLASS(GamepadMap, rt::Component)
};

}  // namespace rpg::ui
