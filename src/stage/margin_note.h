#pragma once

#include "runtime/scene/component.h"

namespace rpg {

// What somebody has written by the wayside, as one reads it: in the margin of the screen, where it hides nothing. On
// the screen that an AutoBanner shows. There is one at a time, the last that a hero has come to.
class MarginNote : public rt::Component {
  RT_CLASS(MarginNote, rt::Component)
 public:
  void OnCreate() override;
  void OnEnable() override;
};

}  // namespace rpg
