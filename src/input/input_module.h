#pragma once

#include "runtime/input/ui_input_module.h"

namespace rpg {

class IInputActions;

// Lets one player at a time control the windows. It outlives scenes.
class InputModule_InputMap : public rt::Component {
  RT_CLASS(InputModule_InputMap, rt::Component)
 public:
  rt::Ref<rt::UiInputModule> _InputModule;

  void OnCreate() override;
  // The player who controls the windows from now on; null: nobody does.
  void SetInputActions(const IInputActions* actions);
  void IgnoreEarlyPresses(rt::PromptDelay answer) { _InputModule->IgnoreEarlyPresses(answer); }
  void IgnorePresses() { _InputModule->IgnorePresses(); }
  bool AcceptsKeys(int player) { return _InputModule->AcceptsKeys(player); }
  void ClearInputState() { _InputModule->IgnoreHeldDirections(); }
  void SetAllowMouseInput(bool allow) { _InputModule->allowMouseInput = allow; }
  void SetAllowTouchInput(bool allow) { _InputModule->allowTouchInput = allow; }
};

}  // namespace rpg
