#pragma once

#include "runtime/scene/component.h"

namespace rt {
class Text;
}

namespace rpg::ui {

// Shows the next of the texts "tip_1", "tip_2", ... The game stores the last number, so that all tips come in turn.
class Tip : public rt::Component {
  RT_CLASS(Tip, rt::Component)
 public:
  rt::Ref<rt::Text> _Text;

  static void Init();  // counts the tips, once
  void OnStart() override;
};

}  // namespace rpg::ui
