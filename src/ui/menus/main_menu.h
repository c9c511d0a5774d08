#pragma once

#include "runtime/scene/component.h"

namespace rpg::ui {

// In the scene "MainMenu". To be written: only what the scene flow calls is here.
class MainMenu : public rt::Component {
  RT_CLASS(MainMenu, rt::Component)
 public:
  void Init();  // in its first frame
};

}  // namespace rpg::ui
