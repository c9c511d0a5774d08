#include "ui/hud/hud_window.h"

#include "game/hero/hero.h"

RT_DESCRIBE(rpg::ui::HudWindow) {
  type.editor("_Key", &HudWindow::_Key)
      .editor("_OnUI", &HudWindow::_OnUI)
      .editor("_Tab", &HudWindow::_Tab)
      .editor("_Closable", &HudWindow::_Closable)
      .editor("_ForTheFallen", &HudWindow::_ForTheFallen);
}

namespace rpg::ui {

const std::string& HudWindow::heroID() const {
  static const std::string noHeroID;
  return m_hero ? m_hero->instanceID() : noHeroID;
}

void HudWindow::SetHero(std::shared_ptr<gameitem::Hero> hero) {
  m_hero = std::move(hero);
}

}  // namespace rpg::ui
