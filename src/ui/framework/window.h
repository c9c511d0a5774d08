#pragma once

#include "runtime/core/signal.h"
#include "runtime/scene/actions.h"
#include "ui/framework/auto_scroll.h"
#include "ui/framework/hints/control_info.h"
#include "ui/framework/ui.h"

namespace rpg::ui {

// The base of every window. It neither shows nor updates itself: its layout's calls show it (UI/Kit/dialog brings
// them), and the screen that owns it hands it frames and the cancel key (window_list.h).
//
//   OpenWindow    select, hints, OnOpenWindow, _OpenActions, AfterOpenWindow, open = true, onOpen
//   CloseWindow   hints, OnCloseWindow, open = false, _CloseActions, the selection returns, onClose, AfterCloseWindow
class Window : public rt::Component {
  RT_CLASS(Window, rt::Component)
 public:
  rt::Ref<rt::Control> _SelectOnOpen;  // none: the selection stays
  bool _Deliberate = false;            // it comes up by itself: blows that were meant for a fight are no answer
  rt::Actions _OpenActions, _CloseActions;
  std::vector<ControlInfo::ControlType> _ControlInfos;
  rt::Ref<rt::ScrollView> _VerticalScroll;             // moved by the scroll stick
  rt::Ref<rt::ScrollView> _AutoScroll;                 // follows the selection
  float _AutoScrollUp = 0.2f, _AutoScrollDown = 0.8f;  // between these shares of its height, from the top

  rt::Signal<Window&> onOpen, onClose;
  rt::Ref<rt::SceneObject> lastSelected;  // when it last closed
  rt::Ref<ControlInfoPanel> controlInfoPanel;

  bool open() const { return m_open; }
  void OpenWindow();
  void CloseWindow();

  virtual bool OnCancel() { return false; }       // true: it has dealt with the key, and stays open
  virtual void ManualUpdate(float dt);            // scrolls, so an override calls it
  virtual bool covered() const { return false; }  // by a small window of its own, which has the keys

  virtual void SetControlInfoPanel(const rt::Ref<ControlInfoPanel>& panel);
  void SetControlInfos(std::vector<ControlInfo::ControlType> types);  // shown by the next update of the panel
  void UpdateControlInfoPanel();

  // Runs OnCreateWindow unless that has run, for the windows inside it first. Opening it or giving it its panel does so
  // too: a window is whole before its first use, however long it stays hidden.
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
  bool m_open = false, m_whole = false;
};

}  // namespace rpg::ui
