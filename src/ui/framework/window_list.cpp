#include "ui/framework/window_list.h"

namespace rpg::ui {

void WindowList::AddWindow(Window& window, const rt::Ref<ControlInfoPanel>& panel) {
  window.onOpen.Add(this, [this](Window& opened) {
    if (!std::ranges::count(m_open, rt::Ref(&opened))) m_open.emplace_back(&opened);
  });
  window.onClose.Add(this, [this](Window& closed) {
    std::erase_if(m_open, [&](const auto& listed) { return !listed || listed == &closed; });
  });
  window.SetControlInfoPanel(panel);
}

std::vector<rt::Ref<Window>> WindowList::all() const {
  auto alive = m_open;
  std::erase(alive, nullptr);
  return alive;
}

Window* WindowList::top() const {
  for (auto window = m_open.rbegin(); window != m_open.rend(); ++window)
    if (*window) return window->get();
  return nullptr;
}

void WindowList::CancelTop() {
  if (Window* window = top(); window && !window->OnCancel()) window->CloseWindow();
}

void WindowList::UpdateAll(float dt) {
  auto windows = m_open;  // an update may open and close others
  for (auto window = windows.rbegin(); window != windows.rend(); ++window)
    if (*window && (*window)->open()) (*window)->ManualUpdate(dt);
}

void WindowList::CloseAll() {
  constexpr int kMaxCloseAttempts = 10;
  for (int i = 0; i < kMaxCloseAttempts && top(); ++i) top()->CloseWindow();
}

}  // namespace rpg::ui
