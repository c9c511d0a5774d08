#include "game/game.h"
#include "shell/app.h"
#include "ui/hud/hud.h"
#include "ui/hud/sheets/characters_window.h"
#include "ui/hud/sheets/hero_tabs_window.h"
#include "ui/hud/sheets/journal_window.h"
#include "ui/hud/sheets/quests_window.h"
#include "ui/hud/sheets/ui_skills.h"

namespace rpg::ui {

using Tab = HeroTabsWindow::Tab;  // from Inventory on, in the order of m_inventoryWindows

void HUD::InitSheets() {
  const auto& journal = App::game()->journal();
  if (_Skills) _Skills->Init();
  if (_JournalWindow) _JournalWindow->Init(journal);
  if (_CharactersWindow) _CharactersWindow->Init(journal);
  if (_Quests) {
    _Quests->Init(journal);
    m_tasks.onChanged.Add(_Quests.get(), [this] { _Quests->tasks = m_tasks.all(); });
  }
  if (_HeroTabsWindow)
    _HeroTabsWindow->onTab.Add(this, [this](Tab tab, bool) { SwitchHeroWindow(m_inventoryWindows.at(int(tab) - 1)); });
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

void HUD::ShowHeroTab(const Ref<Window>& window, bool betterItem, bool newLevel) {
  auto found = std::ranges::find(m_inventoryWindows, window);
  if (!_HeroTabsWindow || found == m_inventoryWindows.end()) return;
  if (!_HeroTabsWindow->open() && betterItem) _HeroTabsWindow->SetBetterItem();
  if (!_HeroTabsWindow->open() && newLevel) _HeroTabsWindow->SetNewLevel();
  _HeroTabsWindow->SelectTab(Tab(found - m_inventoryWindows.begin() + 1));
  _HeroTabsWindow->OpenWindow();
}

// Not under another window, which a change of tab would close in place of the hero's.
void HUD::UpdateHeroTabs(float dt) {
  if (_HeroTabsWindow && _HeroTabsWindow->open() && std::ranges::count(m_inventoryWindows, Ref<Window>(topWindow())))
    _HeroTabsWindow->ManualUpdate(dt);
}

}  // namespace rpg::ui
