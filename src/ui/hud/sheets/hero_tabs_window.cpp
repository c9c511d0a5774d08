#include "ui/hud/sheets/hero_tabs_window.h"

#include "engine/showing.h"
#include "foundation/math.h"
#include "input/input_actions.h"
#include "runtime/ui/controls/toggle.h"

RT_DESCRIBE(rpg::ui::HeroTabsWindow) {
  RT_EDITOR(_ToggleInventory, _ToggleSkills, _ToggleQuests, _ToggleJournal, _ToggleCharacters, _ObjectBetterItem,
            _ObjectNewLevel);
}

namespace rpg::ui {

void HeroTabsWindow::OnCreateWindow() {
  m_toggles = {_ToggleInventory, _ToggleSkills, _ToggleQuests, _ToggleJournal, _ToggleCharacters};
  for (int i = 0; i < std::ssize(m_toggles); ++i)
    m_toggles[i]->onChange.Add(this, std::bind_front(&HeroTabsWindow::OnToggleValueChanged, this, Tab(i + 1)));
}

void HeroTabsWindow::OnCloseWindow() {
  Show(_ObjectBetterItem, false);
  Show(_ObjectNewLevel, false);
}

void HeroTabsWindow::SetBetterItem() {
  Show(_ObjectBetterItem, true);
}

void HeroTabsWindow::SetNewLevel() {
  Show(_ObjectNewLevel, true);
}

void HeroTabsWindow::SelectTab(Tab tab) {
  if (tab == Tab::None) return;
  EnsureCreated();
  m_onSelect = true;
  m_toggles[int(tab) - 1]->SetOn(true);
  m_onSelect = false;
  OnTab(tab);
}

// Two toggles change, and the one that is switched off reports first. Its tab is still the current one, so that report
// is ignored.
void HeroTabsWindow::OnToggleValueChanged(Tab tab, bool isOn) {
  if (open()) OnTab(tab);
  if (tab == m_currentTab) return;
  if (!m_onSelect) onTab(tab, isOn);
  m_currentTab = tab;
}

void HeroTabsWindow::OnTab(Tab tab) {
  if (tab == Tab::Inventory) Show(_ObjectBetterItem, false);
  if (tab == Tab::Skills) Show(_ObjectNewLevel, false);
}

void HeroTabsWindow::ManualUpdate(float dt) {
  Window::ManualUpdate(dt);
  if (UI::input() && UI::input()->tabLeft().down()) SwitchTab(-1);
  if (UI::input() && UI::input()->tabRight().down()) SwitchTab(1);
}

void HeroTabsWindow::SwitchTab(int by) {
  m_toggles[vald::math::Math::Repeat(int(m_currentTab) - 1 + by, int(m_toggles.size()))]->SetOn(true);
}

}  // namespace rpg::ui
