#pragma once

#include "runtime/scene/component.h"

namespace rt {
class Text;
}

namespace rpg {

// Shows one of App::Notify's texts over everything else, for long enough to read it, whatever becomes of the scene.
class NoticeBoard : public rt::Component {
  RT_CLASS(NoticeBoard, rt::Component)
 public:
  rt::Ref<rt::Text> _Text;
  float _Seconds = 10;

  static void ShowNext();  // once a frame; nothing while one is up

 private:
  rt::Routine Show(std::string textID);
};

}  // namespace rpg
