#include "ui/hud/items/sub_windows.h"

#include "data/localization.h"
#include "engine/showing.h"
#include "input/game_input.h"
#include "runtime/input/ui_input_module.h"

namespace rpg::ui {

void SubWindows::Init(Window& host, rt::Ref<rt::SceneObject> back, rt::Ref<rt::Transform> point) {
  m_host = &host;
  m_backdrop = std::move(back);
  m_parent = std::move(point);
}

void SubWindows::Adopt(Window& window) {
  Localization::LocalizeUI(&window.object());
  window.SetControlInfoPanel(m_host->controlInfoPanel);
  window.onClose.Add(m_host.get(), [this](Window&) { OnClosed(); });
}

void SubWindows::Open(Window& window, rt::Ref<rt::Component> selectAfter) {
  Close();
  m_shownWindow = &window;
  m_selectAfter = std::move(selectAfter);
  UI::ClearSelection();
  Show(m_backdrop, true);
  window.OpenWindow();
}

void SubWindows::Close() {
  if (m_shownWindow) m_shownWindow->CloseWindow();
}

bool SubWindows::Cancel() {
  if (!m_shownWindow) return false;
  if (!m_shownWindow->OnCancel()) Close();
  return true;
}

void SubWindows::OnClosed() {
  m_shownWindow = nullptr;
  Show(m_backdrop, false);
  m_host->UpdateControlInfoPanel();
  UI::Select(m_selectAfter);
  GameInput::IgnoreEarlyPresses(rt::PromptDelay::Details);  // a double press must not open what lies below
}

}  // namespace rpg::ui
