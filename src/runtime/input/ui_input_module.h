#pragma once

#include "runtime/core/math.h"
#include "runtime/scene/component.h"

namespace rt {

class InputPlayer;
struct Pointing;

// How sure it has to be that a press is meant for what has just come up, and not for what was there before.
enum class Answer {
  Quick,       // the next page of a talk: some read fast, so only a double press is no answer
  Usual,       // nobody has read anything new within half a second of a press
  Deliberate,  // it may come up in the middle of a fight: whoever hammers has to rest for a moment
};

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
  void Expect(Answer answer);   // something new has come up under the players' fingers
  void IgnoreHeldDirections();  // until they are let go

 private:
  // What somebody presses with. Times are unscaled seconds.
  struct Hand {
    double lastPress = -1;
    double answersFrom = 0;  // what it presses before that says nothing
  };

  void NoteHands();
  void NotePresses();
  bool hasty() const;  // something that wants a deliberate answer has come up in the last few seconds
  bool Answers(const Hand& hand, double glance) const;  // to what came up at least so many seconds ago
  void RestAgain(Hand& hand) const;                     // it has pressed too early
  bool ClickAnswers(Vec2 position);
  void Point(const Pointing& event);
  void Navigate(InputPlayer& player);

  bool m_hasKeys = false;                 // at hand: the last that was used is no gamepad and no finger
  bool m_heldX = false, m_heldY = false;  // since before IgnoreHeldDirections
  std::vector<Hand> m_hands;              // by player
  Hand m_mouse;
  Vec2 m_lastClickAt;
  double m_deliberateSince = -10;  // when something last came up that wants a deliberate answer
  int m_horizontal = -1, m_vertical = -1, m_submit = -1, m_cancel = -1;
};

}  // namespace rt
