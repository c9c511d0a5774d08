#include "ui/hud/hud_window.h"

#include "game/hero/hero.h"

RT_DESCRIBE(rpg::ui::HudWindow) {
  RT_EDITOR(_Key, _OnUI, _Tab, _Closable, _ForTheFallen);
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
