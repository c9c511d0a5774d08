#pragma once

#include "runtime/scene/component.h"

namespace rt {
class Text;
}

namespace rpg {

// Shows one of App::Notify's texts over everything else, for long enough to read it, even if the scene changes.
class NoticeBoard : public rt::Component {
  RT_CLASS(NoticeBoard, rt::Component)
 public:
  rt::Ref<rt::Text> _Text;
  float _Seconds = 10;

  static void ShowNext();  // call it once a frame; does nothing while a text is shown

 private:
  rt::Routine Show(std::string textID);
};

}  // namespace rpg
