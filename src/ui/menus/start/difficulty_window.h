#pragma once

#include <functional>
#include <vector>

#include "data/kinds.h"
#include "ui/framework/window.h"

namespace rpg::ui {

class ListControl;

// UI/Menus/Difficulty: asks for the difficulty of a new game.
class DifficultyWindow : public Window {
  RT_CLASS(DifficultyWindow, Window)
 public:
  rt::Ref<ListControl> _SelectDifficulty;
  std::vector<rt::Ref<rt::SceneObject>> _Difficulties;  // the description of each difficulty, easiest first

  std::function<void(game::GameDifficulty)> selectDifficulty;

  void UI_OnSelected();

 private:
  void OnCreateWindow() override;
  void OnOpenWindow() override;
  void UpdateDifficulties(int index);
};

}  // namespace rpg::ui
