#include "ui/framework/window.h"

#include "engine/showing.h"
#include "input/game_input.h"
#include "runtime/input/ui_input_module.h"
#include "runtime/render/graphics.h"
#include "runtime/scene/scene_object.h"
#include "runtime/ui/controls/control.h"
#include "runtime/ui/scroll_view.h"

RT_DESCRIBE(rpg::ui::Window) {
  RT_EDITOR(_SelectOnOpen, _Deliberate, _OpenActions, _CloseActions, _ControlInfos, _VerticalScroll, _AutoScroll,
            _AutoScrollUp, _AutoScrollDown);
  RT_CALL(OpenWindow, CloseWindow);
}

namespace rpg::ui {

void Window::EnsureCreated() {
  if (std::exchange(m_isCreated, true)) return;
  for (Window* inner : object().GetAllInChildren<Window>()) inner->EnsureCreated();
  m_controlInfos = _ControlInfos;
  if (_AutoScroll) m_autoscroll.emplace().Init(_AutoScroll, _AutoScrollUp, _AutoScrollDown, true);
  OnCreateWindow();
}

void Window::OpenWindow() {
  if (m_open) return;
  rt::Graphics::Dissolve();
  EnsureCreated();
  GameInput::IgnoreEarlyPresses(_Deliberate ? rt::PromptDelay::Deliberate : rt::PromptDelay::Usual);
  for (const auto& view : {_VerticalScroll, _AutoScroll})
    if (view) view->SetVerticalPosition(1);
  m_prevSelection = UI::selectedOrDealyedGameObject();
  if (_SelectOnOpen) UI::Select(_SelectOnOpen);
  UpdateControlInfoPanel();

  OnOpenWindow();
  _OpenActions.Invoke();
  AfterOpenWindow();
  m_open = true;
  onOpen(*this);
}

void Window::CloseWindow() {
  if (!m_open) return;
  rt::Graphics::Dissolve();
  Show(controlInfoPanel, false);
  OnCloseWindow();
  m_open = false;
  _CloseActions.Invoke();

  lastSelected = UI::selectedGameObject();
  UI::Deselect(transform(), m_prevSelection);
  onClose(*this);
  AfterCloseWindow();
}

void Window::ManualUpdate(float dt) {
  if (!m_open) return;
  if (m_autoscroll) m_autoscroll->Update(dt);
  UI::UpdateScroll_Vertical(_VerticalScroll, dt);
}

void Window::SetControlInfoPanel(const rt::Ref<ControlInfoPanel>& panel) {
  EnsureCreated();
  controlInfoPanel = panel;
}

void Window::SetControlInfos(std::vector<ControlInfo::ControlType> types) {
  EnsureCreated();
  m_controlInfos = std::move(types);
}

void Window::UpdateControlInfoPanel() {
  if (controlInfoPanel) controlInfoPanel->UpdateInfos(m_controlInfos);
}

}  // namespace rpg::ui
