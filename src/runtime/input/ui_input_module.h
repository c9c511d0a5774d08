#pragma once

#include "runtime/input/prompt_guard.h"
#include "runtime/scene/component.h"

namespace rt {

class InputPlayer;
struct PointerInput;

// Passes input on to the interface's Focus at the start of each frame, before any update: pointers and typed text from
// everybody; moves, submits and cancels from the listed players only.
class UiInputModule : public Component {
  RT_CLASS(UiInputModule, Component)
 public:
  std::string _Horizontal, _Vertical, _Submit, _Cancel;  // names of actions

  std::vector<int> players;  // by id
  bool allowMouseInput = true, allowTouchInput = true;

  void OnEnable() override;
  void FeedFocus();
  // Call it when a prompt comes up: ignores presses that were meant for what was there before.
  void IgnoreEarlyPresses(PromptDelay answer);
  void IgnoreHeldDirections();  // until they are released
  // Ignores what is pressed in this frame. Call it before FeedFocus.
  void IgnorePresses();
  bool AcceptsKeys(int player) { return m_prompts.AcceptsKeys(player); }

 private:
  void TrackDevices();
  bool ignoresPresses() const;
  void SendPointer(const PointerInput& event);
  void Navigate(InputPlayer& player);

  bool m_usesKeys = false;  // the device used last was the keyboard or the mouse, not a gamepad or a finger
  bool m_ignoresX = false, m_ignoresY = false;  // held since before IgnoreHeldDirections, so it is ignored
  int m_ignoredFrame = -1;                      // the frame of the last call of IgnorePresses
  PromptGuard m_prompts;
  int m_horizontalAction = -1, m_verticalAction = -1, m_submitAction = -1, m_cancelAction = -1;
};

}  // namespace rt
