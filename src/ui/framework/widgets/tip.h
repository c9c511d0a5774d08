#pragma once

#include "runtime/scene/component.h"

namespace rt {
class Text;
}

namespace rpg::ui {

// Shows the next of the texts "tip_1", "tip_2", ... The game remembers the last, so all come in turn.
class Tip : public rt::Component {
  RT_CLASS(Tip, rt::Component)
 public:
  rt::Ref<rt::Text> _Text;

  static void Init();  // counts them, once
  void OnStart() override;
};

}  // namespace rpg::ui
