#pragma once

#include "input/control_type.h"
#include "runtime/ui/controls/button.h"

namespace rt {
class Text;
}

namespace rpg::ui {

// A row in the list of key bindings, UI/ControlSlot: a control with its key, mouse button and gamepad button. Pressing
// one of these three waits for a new one.
class ControlSlot : public rt::Component {
  RT_CLASS(ControlSlot, rt::Component)
 public:
  using Neighbour = rt::Ref<rt::Control>;

  rt::Ref<rt::Text> _ControlName;
  rt::Ref<rt::Text> _TextControl1, _TextControl2, _TextControl3;
  rt::Ref<rt::Button> _ButtonControl1, _ButtonControl2, _ButtonControl3;
  rt::Ref<rt::Rect> _ListenWindow;  // asks for the new key; the owner may move it elsewhere meanwhile
  rt::Ref<rt::Text> _ListenBindingText, _CancelText;
  rt::Actions _ListenDoneActions;

  std::function<void(bool listening, rt::Rect* listenWindow)> onListening;
  std::function<void()> playButtonSound;

  void Init(ControlType control);
  void UpdateSlot();

  rt::Button* control1() const { return _ButtonControl1.get(); }
  rt::Button* control2() const { return _ButtonControl2.get(); }
  rt::Button* control3() const { return _ButtonControl3.get(); }
  rt::Button* selectable() const;  // the first visible one
  void SetUpNeighbours(const Neighbour& s1, const Neighbour& s2, const Neighbour& s3);
  void SetDownNeighbours(const Neighbour& s1, const Neighbour& s2, const Neighbour& s3);

  void UI_ListenForBiniding(InputType inputType);
  void UI_PlayButtonSound();

  void OnUpdate() override;

 private:
  void ShowBinding(const rt::Ref<rt::Text>& text, InputType inputType) const;
  void NotifyListening(bool listening) const;

  ControlType m_controlType = ControlType::None;
  bool m_onListening = false;
  InputType m_listeningIndex = InputType::None;
};

}  // namespace rpg::ui
