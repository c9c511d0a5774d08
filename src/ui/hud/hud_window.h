#pragma once

#include "input/control_type.h"
#include "shell/on_ui_type.h"
#include "ui/hud/sheets/hero_tabs_window.h"

namespace rpg::gameitem {
class Hero;
}

namespace rpg::ui {

// A window over a level, worked by one player while the game stands still. The HUD finds it among its children, keeps
// the stack and the pause, and knows nothing else of it: what is peculiar to a window stands in its template, like
//
//   "rpg.ui.UIMap": {"_Key": "Map", "_OnUI": "OnMap"}
//
// or in its class, which overrides SetHero and the steps of its life (window.h).
class HudWindow : public Window {
  RT_CLASS(HudWindow, Window)
 public:
  ControlType _Key = ControlType::None;                  // opens it, and closes it again
  OnUIType _OnUI = OnUIType::OnUI;                       // what the other players see over the hero meanwhile
  HeroTabsWindow::Tab _Tab = HeroTabsWindow::Tab::None;  // those on the bar of tabs take each other's place
  bool _Closable = true;                                 // by the cancel key, and by the hero's death
  bool _ForTheFallen = false;                            // a dead hero may open it, and a death leaves it open

  bool hasTab() const { return _Tab != HeroTabsWindow::Tab::None; }
  const std::string& heroID() const;                           // whose it was opened for
  virtual void SetHero(std::shared_ptr<gameitem::Hero> hero);  // whose it is from now on; before every opening

 protected:
  std::shared_ptr<gameitem::Hero> m_hero;
};

}  // namespace rpg::ui
