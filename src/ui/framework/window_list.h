#pragma once

#include "ui/framework/window.h"

namespace rpg::ui {

// The open windows of one screen, the top one last. The screen decides which of them it cancels and updates:
//
//   UI::Update();
//   if (UI::input() && UI::input()->cancel().down() && m_windows.top() != m_death.get()) m_windows.CancelTop();
//   m_windows.UpdateAll(dt);
class WindowList : public rt::Object {
 public:
  // Call it once for each window, before that opens. Handlers of onOpen and onClose that are added later see the
  // updated list.
  void AddWindow(Window& window, const rt::Ref<ControlInfoPanel>& panel = {});

  std::vector<rt::Ref<Window>> all() const;  // without those that have been destroyed
  Window* top() const;
  bool empty() const { return !top(); }

  void CancelTop();          // closes the top window, unless it handles the key itself
  void UpdateAll(float dt);  // from the top down
  void CloseAll();           // from the top down; gives up if windows keep opening each other

 private:
  std::vector<rt::Ref<Window>> m_open;
};

}  // namespace rpg::ui
