#pragma once

#include "runtime/core/math.h"
#include "runtime/scene/component.h"

namespace rt {

class InputPlayer;
struct PointerInput;

// Debounce for prompts: how long a player must have pressed nothing before a press can answer what has just come up. An
// earlier press was meant for what was there before.
enum class PromptDelay {
  Quick,    // only ignores the second half of a double press: some read and trade fast
  Details,  // like Quick, but also ignores the second half of a slow double click: nobody hurries in details
  Usual,    // half a second: nobody has read anything new any sooner
  Costly,   // longer, since a second press at the same thing would spend much, and hardly anybody wants two
  // For what may come up below the pointer, while the player still clicks there: keys are treated as by Usual, but no
  // click counts until it has been visible for half a second. Fast clicks at a control don't count after that,
  // either, since they might choose an answer; at a ClickArea they do.
  UnderPointer,
  // For what may come up in the middle of a fight: an early press restarts the delay, so a player who hammers has to
  // pause.
  Deliberate,
};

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

 private:
  // Debounce state of one player, or of the mouse. Times are unscaled seconds.
  struct PressHistory {
    double lastPress = -1;
    double acceptedFrom = 0;  // earlier presses are ignored
  };

  void TrackDevices();
  void TrackPresses();
  bool hadDeliberatePrompt() const;  // a Deliberate prompt has come up in the last few seconds
  // Whether a press counts now; `minViewTime`: how many seconds a Deliberate prompt must have been visible.
  bool Accepts(const PressHistory& history, double minViewTime) const;
  void RestartDelay(PressHistory& history) const;  // after a press that came too early
  bool AcceptsClick(Vec2 position);
  void SendPointer(const PointerInput& event);
  void Navigate(InputPlayer& player);

  bool m_usesKeys = false;  // the device used last was the keyboard or the mouse, not a gamepad or a finger
  bool m_ignoresX = false, m_ignoresY = false;  // held since before IgnoreHeldDirections, so it is ignored
  std::vector<PressHistory> m_histories;        // by player
  PressHistory m_mouse;
  Vec2 m_lastClickAt;
  double m_deliberateSince = -10;    // when the last Deliberate prompt came up
  double m_underPointerSince = -10;  // the same for UnderPointer; -10 again once a click has counted
  int m_horizontalAction = -1, m_verticalAction = -1, m_submitAction = -1, m_cancelAction = -1;
};

}  // namespace rt
