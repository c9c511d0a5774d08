#pragma once

#include <functional>
#include <vector>

#include "data/kinds.h"
#include "ui/framework/window.h"

namespace rpg::ui {

class ListControl;

// UI/Menus/Difficulty: of a new game.
class DifficultyWindow : public Window {
  RT_CLASS(DifficultyWindow, Window)
 public:
  rt::Ref<ListControl> _SelectDifficulty;
  std::vector<rt::Ref<rt::SceneObject>> _Difficulties;  // what each means, from the easiest

  std::function<void(game::GameDifficulty)> selectDifficulty;

  void UI_OnSelected();

 private:
  void OnCreateWindow() override;
  void OnOpenWindow() override;
  void UpdateDifficulties(int index);
};

}  // namespace rpg::ui
