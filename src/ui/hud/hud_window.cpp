#include "ui/hud/hud_window.h"

RT_DESCRIBE(rpg::ui::HudWindow) {
  type.editor("_Key", &HudWindow::_Key)
      .editor("_OnUI", &HudWindow::_OnUI)
      .editor("_Tab", &HudWindow::_Tab)
      .editor("_Closable", &HudWindow::_Closable)
      .editor("_ForTheFallen", &HudWindow::_ForTheFallen);
}

namespace rpg::ui {

void HudWindow::SetHero(std::shared_ptr<gameitem::Hero> hero) {
  m_hero = std::move(hero);
}

}  // namespace rpg::ui
