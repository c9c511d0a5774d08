#include "data/global_params.h"
#include "game/game.h"
#include "shell/app.h"
#include "ui/hud/hud.h"
#include "ui/hud/players/player.h"
#include "ui/hud/sheets/characters_window.h"
#include "ui/hud/sheets/hero_tabs_window.h"
#include "ui/hud/sheets/journal_window.h"
#include "ui/hud/sheets/quests_window.h"
#include "ui/hud/sheets/ui_skills.h"

namespace rpg::ui {

using Tab = HeroTabsWindow::Tab;

void HUD::InitSheets() {
  const auto& journal = App::game()->journal();
  if (_Skills) _Skills->Init();
  if (_JournalWindow) _JournalWindow->Init(journal);
  if (_CharactersWindow) _CharactersWindow->Init(journal);
  if (_Quests) {
    _Quests->Init(journal);
    m_tasks.onChanged.Add(_Quests.get(), [this] { _Quests->tasks = m_tasks.all(); });
    _Quests->noTasksTextID = [this] {
      const game::Game& game = *App::game();
      if (game.currentLocationSurvival() || game.currentLocationCitadel()) return "sheets_look_around";
      if (m_tasks.GetTaskArrow()) return m_showTaskArrow ? "sheets_follow_arrow" : "sheets_look_around";
      const bool bothStoriesTold = game.gameVariables()->IsLevelOpen(GlobalParams::comingSoonSceneName);
      return bothStoriesTold ? "sheets_all_told" : "sheets_no_tasks";
    };
  }
  if (_HeroTabsWindow)
    _HeroTabsWindow->onTab.Add(this, [this](Tab tab, bool) {
      auto window = std::ranges::find(m_windows, tab, [](auto& each) { return each ? each->_Tab : Tab::None; });
      if (window != m_windows.end()) SwitchHeroWindow(*window);
    });
}

void HUD::UI_OpenSkillsWindow() {
  OpenForFirstHero(_Skills);
}

void HUD::UI_OpenQuestsWindow() {
  OpenForFirstHero(_Quests);
}

void HUD::UI_OpenJournalWindow() {
  OpenForFirstHero(_JournalWindow);
}

// Copies the signs for a new level and a better item from the hero's portrait to the tabs, where they stay until those
// have been opened.
void HUD::ShowHeroTab(const HudWindow& window) {
  auto isShown = [](const Element& mark) { return mark && mark->activeSelf(); };
  Player* player = GetPlayer(window.heroID());
  if (_HeroTabsWindow) {
    if (player && !_HeroTabsWindow->open()) {
      if (isShown(player->_BetterItemObject)) _HeroTabsWindow->SetBetterItem();
      if (isShown(player->_NewLevelObject)) _HeroTabsWindow->SetNewLevel();
    }
    _HeroTabsWindow->SelectTab(window._Tab);
    _HeroTabsWindow->OpenWindow();
  }
  if (player && (window._Tab == Tab::Inventory || window._Tab == Tab::Skills)) player->HideBadges();
}

// Doesn't switch tabs under another window: that would close the other window instead of the hero's.
void HUD::UpdateHeroTabs(float dt) {
  if (_HeroTabsWindow && _HeroTabsWindow->open() && topWindow() && topWindow()->hasTab() && !topWindow()->covered())
    _HeroTabsWindow->ManualUpdate(dt);
}

}  // namespace rpg::ui
