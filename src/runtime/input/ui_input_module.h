#pragma once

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

 private:
  void Point(const Pointing& event) const;
  void Navigate(InputPlayer& player) const;

  int m_horizontal = -1, m_vertical = -1, m_submit = -1, m_cancel = -1;
};

}  // namespace rt
