#include "ui/hud/items/sub_windows.h"

#include "data/localization.h"
#include "engine/showing.h"

namespace rpg::ui {

void SubWindows::Init(Window& host, rt::Ref<rt::SceneObject> back, rt::Ref<rt::Transform> point) {
  m_host = &host;
  m_back = std::move(back);
  m_point = std::move(point);
}

void SubWindows::Adopt(Window& window) {
  Localization::LocalizeUI(&window.object());
  window.SetControlInfoPanel(m_host->controlInfoPanel);
  window.onClose.Add(m_host.get(), [this](Window&) { OnClosed(); });
}

void SubWindows::Open(Window& window, rt::Ref<rt::Component> selectAfter) {
  Close();
  m_shown = &window;
  m_selectAfter = std::move(selectAfter);
  UI::ClearSelection();
  Show(m_back, true);
  window.OpenWindow();
}

void SubWindows::Close() {
  if (m_shown) m_shown->CloseWindow();
}

bool SubWindows::Cancel() {
  if (!m_shown) return false;
  if (!m_shown->OnCancel()) Close();
  return true;
}

void SubWindows::OnClosed() {
  m_shown = nullptr;
  Show(m_back, false);
  m_host->UpdateControlInfoPanel();
  UI::Select(m_selectAfter);
}

}  // namespace rpg::ui
