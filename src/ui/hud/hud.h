#pragma once

#include "runtime/scene/component.h"
#include "shell/on_ui_type.h"

namespace rpg {
class Gameplay;
class LevelBase;
}  // namespace rpg

namespace rpg::ui {

// All that a player sees over a level. To be written: only what the scene flow calls is here.
class HUD : public rt::Component {
  RT_CLASS(HUD, rt::Component)
 public:
  OnUIType onUI = OnUIType::None;

  void Init(Gameplay& /*gameplay*/, LevelBase& /*level*/) {}
  void ManualUpdate(float /*dt*/) {}
  void Save(std::string_view /*locationID*/) {}  // into the variables of that level
};

}  // namespace rpg::ui
