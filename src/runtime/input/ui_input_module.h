#pragma once

#include "runtime/core/math.h"
#include "runtime/scene/component.h"

namespace rt {

class InputPlayer;
struct Pointing;

// Feeds the interface's Focus at the start of each frame, before any update: with pointers and typed text whoever
// plays, and with the moves, submits and cancels of the listed players.
class UiInputModule : public Component {
  RT_CLASS(UiInputModule, Component)
 public:
  std::string _Horizontal, _Vertical, _Submit, _Cancel;  // names of actions

  std::vector<int> players;  // by id
  bool allowMouseInput = true, allowTouchInput = true;

  void OnEnable() override;
  void Feed();
  // When something new has come up under the player's fingers:
  void IgnoreHeldDirections();  // until they are let go
  void IgnoreEcho();            // of a press that was meant for what was there before: people press twice
  void IgnoreHaste();           // until nothing has been pressed for a moment: it has come up in the middle of a fight
  void IgnoreHammering();       // the same, but only if somebody is at it
  void IgnoreDoublePress();     // only a quick one: who turns pages may be a fast reader

 private:
  void NoteHands();
  bool IsSubmitted(const InputPlayer& player);
  bool IsEcho(double last) const;
  bool IsHasty();  // and so is what comes next
  bool IsSecondClick(Vec2 position);
  void Point(const Pointing& event);
  void Navigate(InputPlayer& player);

  bool m_hasKeys = false;                 // at hand: the last that was used is no gamepad and no finger
  bool m_heldX = false, m_heldY = false;  // since before IgnoreHeldDirections
  std::vector<double> m_lastSubmits;      // by player: when it last pressed
  double m_lastClick = -1, m_echoSince = -1, m_doubleSince = -1, m_hasteSince = -1;
  Vec2 m_lastClickAt;
  int m_horizontal = -1, m_vertical = -1, m_submit = -1, m_cancel = -1;
};

}  // namespace rt
