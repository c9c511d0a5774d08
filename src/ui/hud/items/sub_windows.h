#pragma once

#include "runtime/scene/world.h"
#include "ui/framework/window.h"

namespace rpg::ui {

// The small windows that another window, the host, opens on top of itself, one at a time: item details, an amount. They
// are based on UI/Hud/Kit/popup, and the host's layout ends with UI/Hud/Kit/backdrop. Whenever one closes, the backdrop
// is hidden, and the host gets its key hints and its selection back.
//
//   m_subWindows.Init(*this, _WindowsBack, _InventoryItemWindowPoint);
//   m_details = &m_subWindows.Add(*_InventoryItemWindow);
//   m_subWindows.Open(*m_details, slot);
class SubWindows {
 public:
  // This must be a member of `host`.
  void Init(Window& host, rt::Ref<rt::SceneObject> back, rt::Ref<rt::Transform> point);

  template <std::derived_from<Window> T>
  T& Add(const T& original) {  // a copy of a template
    T& copy = *rt::World::current().Copy(original, m_parent.get());
    Adopt(copy);
    return copy;
  }

  void Adopt(Window& window);  // for a window that is already in the host's layout

  void Open(Window& window, rt::Ref<rt::Component> selectAfter);
  void Close();   // the host's OnCloseWindow must call it, too
  bool Cancel();  // for the host's OnCancel; false when none is open
  Window* shown() const { return m_shownWindow.get(); }

 private:
  void OnClosed();

  rt::Ref<Window> m_host, m_shownWindow;
  rt::Ref<rt::SceneObject> m_backdrop;
  rt::Ref<rt::Transform> m_parent;
  rt::Ref<rt::Component> m_selectAfter;
};

}  // namespace rpg::ui
