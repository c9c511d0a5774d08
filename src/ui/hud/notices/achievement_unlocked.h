#pragma once

#include "runtime/scene/component.h"

namespace rt {
class Image;
class Text;
}  // namespace rt

namespace rpg::ui {

// The pop-up UI/AchievementUnlocked. Its animation calls Finish at the end.
class AchievementUnlocked : public rt::Component {
  RT_CLASS(AchievementUnlocked, rt::Component)
 public:
  rt::Ref<rt::Image> _Icon;
  rt::Ref<rt::Text> _Title;

  void Init(std::string_view id);
  void Finish();
};

}  // namespace rpg::ui
