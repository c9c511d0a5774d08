#pragma once

#include "runtime/scene/world.h"
#include "ui/framework/window.h"

namespace rpg::ui {

// The small windows that another shows over itself, one at a time: details, an amount. They are made of
// UI/Hud/Kit/popup, and the host's layout ends with UI/Hud/Kit/backdrop. However one closes, the backdrop goes, and the
// host has its hints and its selection again.
//
//   m_subWindows.Init(*this, _WindowsBack, _InventoryItemWindowPoint);
//   m_details = &m_subWindows.Add(*_InventoryItemWindow);
//   m_subWindows.Open(*m_details, slot);
class SubWindows {
 public:
  void Init(Window& host, rt::Ref<rt::SceneObject> back, rt::Ref<rt::Transform> point);  // of which it is a member

  template <std::derived_from<Window> T>
  T& Add(const T& original) {  // a copy of a template
    T& copy = *rt::World::current().Copy(original, m_point.get());
    Adopt(copy);
    return copy;
  }

  void Adopt(Window& window);  // one that the host's layout holds

  void Open(Window& window, rt::Ref<rt::Component> selectAfter);
  void Close();   // the host's OnCloseWindow calls it too
  bool Cancel();  // the host's OnCancel: false when none is open
  Window* shown() const { return m_shown.get(); }

 private:
  void OnClosed();

  rt::Ref<Window> m_host, m_shown;
  rt::Ref<rt::SceneObject> m_back;
  rt::Ref<rt::Transform> m_point;
  rt::Ref<rt::Component> m_selectAfter;
};

}  // namespace rpg::ui
