#pragma once

#include "runtime/core/type.h"

namespace vald::ui {

// One thing that a finger did. On the desktop the mouse is finger 0.
struct Touch {
  enum class Phase { None, Begin, Move, End, Abort };
  RT_NESTED_ENUM(Phase, None, Begin, Move, End, Abort)
  static constexpr int MAX_ID = 8;  // how many fingers are tracked

  int id = 0;
  rt::Vec2 pos;  // pixels, from the lower left corner
  float deltaTime = 0;
  Phase phase = Phase::None;

  bool valid() const { return id >= 0 && id < MAX_ID && phase >= Phase::Begin && phase <= Phase::Abort; }
};

}  // namespace vald::ui
