#pragma once

#include "runtime/core/signal.h"
#include "runtime/scene/actions.h"
#include "ui/framework/auto_scroll.h"
#include "ui/framework/hints/control_info.h"
#include "ui/framework/ui.h"

namespace rpg::ui {

// The base of every window. It doesn't show or update itself: the actions in its layout show it (UI/Kit/dialog has
// them), and the screen that owns it passes on updates and the cancel key (window_list.h). The picture dissolves when a
// window opens or closes.
//
//   OpenWindow    select, hints, OnOpenWindow, _OpenActions, AfterOpenWindow, open = true, onOpen
//   CloseWindow   hints, OnCloseWindow, open = false, _CloseActions, the selection returns, onClose, AfterCloseWindow
class Window : public rt::Component {
  RT_CLASS(Window, rt::Component)
 public:
  rt::Ref<rt::Control> _SelectOnOpen;  // null: the selection doesn't change
  bool _Deliberate = false;  // for a window that opens by itself: attack presses from the fight don't answer it
  rt::Actions _OpenActions, _CloseActions;
  std::vector<ControlInfo::ControlType> _ControlInfos;
  rt::Ref<rt::ScrollView> _VerticalScroll;  // moved by the scroll stick
  rt::Ref<rt::ScrollView> _AutoScroll;      // follows the selection
  // The selection stays between these fractions of the view's height, from the top.
  float _AutoScrollUp = 0.2f, _AutoScrollDown = 0.8f;

  rt::Signal<Window&> onOpen, onClose;
  rt::Ref<rt::SceneObject> lastSelected;  // what was selected when the window last closed
  rt::Ref<ControlInfoPanel> controlInfoPanel;

  bool open() const { return m_open; }
  void OpenWindow();
  void CloseWindow();

  virtual bool OnCancel() { return false; }       // true: the window has handled the key, and stays open
  virtual void ManualUpdate(float dt);            // scrolls; an override must call it
  virtual bool covered() const { return false; }  // true while a small window on top of it has the keys

  virtual void SetControlInfoPanel(const rt::Ref<ControlInfoPanel>& panel);
  void SetControlInfos(std::vector<ControlInfo::ControlType> types);  // visible after the next update of the panel
  void UpdateControlInfoPanel();

  // Runs OnCreateWindow once, after those of the windows inside it. OpenWindow and SetControlInfoPanel call this, too:
  // OnCreate doesn't run while a window is hidden.
  void EnsureCreated();
  void OnCreate() final { EnsureCreated(); }

 protected:
  virtual void OnCreateWindow() {}
  virtual void OnOpenWindow() {}
  virtual void AfterOpenWindow() {}
  virtual void OnCloseWindow() {}
  virtual void AfterCloseWindow() {}

  std::vector<ControlInfo::ControlType> m_controlInfos;
  std::optional<AutoScroll> m_autoscroll;

 private:
  rt::Ref<rt::SceneObject> m_prevSelection;
  bool m_open = false, m_isCreated = false;
};

}  // namespace rpg::ui
