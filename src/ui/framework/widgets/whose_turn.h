#pragma once

#include "runtime/scene/component.h"

namespace rt {
class Image;
class Text;
}  // namespace rt

namespace rpg::ui {

// Says on a couch which of the friends works what is on the screen, or whose it is, in that one's colour.
// UI/Hud/Kit/whose is one.
class WhoseTurn : public rt::Component {
  RT_CLASS(WhoseTurn, rt::Component)
 public:
  rt::Ref<rt::SceneObject> _Sign;  // below it
  rt::Ref<rt::Image> _Background;
  rt::Ref<rt::Text> _Label;
  std::string _TextID;    // with {0} for the player's number
  bool _OfOwner = false;  // says whose window it is, also while a friend works it
  std::vector<rt::Color> _Colors;

  void OnEnable() override { m_shown = -1; }
  void OnUpdate() override;

 private:
  int m_shown = -1;
};

}  // namespace rpg::ui
