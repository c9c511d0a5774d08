#pragma once

#include "ui/framework/window.h"

namespace rpg::ui {

// The open windows of one screen, the top one last. Which of them may be cancelled or updated is the screen's to say:
//
//   UI::Update();
//   if (UI::input() && UI::input()->cancel().down() && m_windows.top() != m_death.get()) m_windows.CancelTop();
//   m_windows.UpdateAll(dt);
class WindowList : public rt::Object {
 public:
  // Once for each window, before it is first opened. Handlers that the screen adds afterwards find the list current.
  void Hook(Window& window, const rt::Ref<ControlInfoPanel>& panel = {});

  std::vector<rt::Ref<Window>> all() const;  // without those that have been destroyed
  Window* top() const;
  bool empty() const { return !top(); }

  void CancelTop();          // closes it, unless it deals with the key itself
  void UpdateAll(float dt);  // from the top down
  void CloseAll();           // the same; gives up on windows that open each other

 private:
  std::vector<rt::Ref<Window>> m_open;
};

}  // namespace rpg::ui
