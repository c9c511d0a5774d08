#pragma once

#include <array>

#include "ui/framework/window.h"

namespace rt {
class Toggle;
}

namespace rpg::ui {

// The tab bar above the hero's five windows: the template UI/Hud/HeroTabs. It only reports which tab the player has
// chosen.
class HeroTabsWindow : public Window {
  RT_CLASS(HeroTabsWindow, Window)
 public:
  enum class Tab { None, Inventory, Skills, Quests, Journal, Characters };
  RT_NESTED_ENUM(Tab, None, Inventory, Skills, Quests, Journal, Characters)

  // In one toggle group.
  rt::Ref<rt::Toggle> _ToggleInventory, _ToggleSkills, _ToggleQuests, _ToggleJournal, _ToggleCharacters;
  // Hidden at first. SetBetterItem and SetNewLevel show them, until their tabs are opened.
  rt::Ref<rt::SceneObject> _ObjectBetterItem, _ObjectNewLevel;

  rt::Signal<Tab, bool> onTab;

  Tab currentTab() const { return m_currentTab; }
  void SelectTab(Tab tab);  // without calling onTab
  void SetBetterItem();
  void SetNewLevel();
  void ManualUpdate(float dt) override;

 private:
  void OnCreateWindow() override;
  void OnCloseWindow() override;
  void OnToggleValueChanged(Tab tab, bool isOn);
  void OnTab(Tab tab);
  void SwitchTab(int by);

  std::array<rt::Ref<rt::Toggle>, 5> m_toggles;  // in the order of Tab, from Inventory on
  Tab m_currentTab = Tab::Inventory;
  bool m_onSelect = false;
};

}  // namespace rpg::ui
