#include "ui/menus/start/difficulty_window.h"

#include "runtime/scene/scene_object.h"
#include "ui/framework/widgets/list_control.h"

RT_DESCRIBE(rpg::ui::DifficultyWindow) {
  RT_EDITOR(_SelectDifficulty, _Difficulties);
  RT_CALL(UI_OnSelected);
}

namespace rpg::ui {

using game::GameDifficulty;

static constexpr GameDifficulty GAME_DIFFICULTIES[] = {GameDifficulty::Easy, GameDifficulty::Normal,
                                                       GameDifficulty::Hard};

void DifficultyWindow::OnCreateWindow() {
  ListControl::InitAsDifficulty(_SelectDifficulty, GameDifficulty::None);
  _SelectDifficulty->onSelectedIndexChanged.Add(this, [this](int index) { UpdateDifficulties(index); });
}

void DifficultyWindow::OnOpenWindow() {
  _SelectDifficulty->SetSelectedIndex(1);
  UpdateDifficulties(1);
}

void DifficultyWindow::UpdateDifficulties(int index) {
  for (int i = 0; i < std::ssize(_Difficulties); ++i) _Difficulties[i]->SetActive(i == index);
}

void DifficultyWindow::UI_OnSelected() {
  if (auto select = selectDifficulty) select(GAME_DIFFICULTIES[_SelectDifficulty->selectedIndex()]);
}

}  // namespace rpg::ui
