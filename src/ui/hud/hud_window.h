#pragma once

#include "input/control_type.h"
#include "shell/on_ui_type.h"
#include "ui/hud/sheets/hero_tabs_window.h"

namespace rpg::gameitem {
class Hero;
}

namespace rpg::ui {

// A window over a level. One player controls it while the game is paused. The HUD finds it among its children, and
// manages the stack of windows and the pause. Everything special about a window is set in its template, like
//
//   "rpg.ui.UIMap": {"_Key": "Map", "_OnUI": "OnMap"}
//
// or in its class, which overrides SetHero and the steps of opening and closing (window.h).
class HudWindow : public Window {
  RT_CLASS(HudWindow, Window)
 public:
  ControlType _Key = ControlType::None;                  // the key that opens the window, and closes it again
  OnUIType _OnUI = OnUIType::OnUI;                       // the icon that other players see over the hero meanwhile
  HeroTabsWindow::Tab _Tab = HeroTabsWindow::Tab::None;  // windows with a tab replace each other
  bool _Closable = true;                                 // the cancel key closes it, and so does the hero's death
  bool _ForTheFallen = false;  // a dead hero may open it, and it stays open when the hero dies

  bool hasTab() const { return _Tab != HeroTabsWindow::Tab::None; }
  const std::string& heroID() const;                           // the hero whom the window was opened for
  virtual void SetHero(std::shared_ptr<gameitem::Hero> hero);  // called before every opening

 protected:
  std::shared_ptr<gameitem::Hero> m_hero;
};

}  // namespace rpg::ui
