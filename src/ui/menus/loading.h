#pragma once

#include "runtime/scene/component.h"

namespace rpg::ui {

// Covers the screen while the scene changes, and so outlives it. To be written: its pictures and tips.
class Loading : public rt::Component {
  RT_CLASS(Loading, rt::Component)
 public:
  void OnCreate() override;
};

}  // namespace rpg::ui
