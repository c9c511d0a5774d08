#pragma once

#include "runtime/scene/component.h"

namespace rt {
class Image;
class Text;
}  // namespace rt

namespace rpg::ui {

// On a couch, shows which player controls the window on the screen, or owns it, in that player's colour.
// UI/Hud/Kit/whose has one.
class WhoseTurn : public rt::Component {
  RT_CLASS(WhoseTurn, rt::Component)
 public:
  rt::Ref<rt::SceneObject> _Sign;  // shown and hidden by this component, so it must be below it
  rt::Ref<rt::Image> _Background;
  rt::Ref<rt::Text> _Label;
  std::string _TextID;    // with {0} for the player's number
  bool _OfOwner = false;  // shows the window's owner, also while another player controls it
  std::vector<rt::Color> _Colors;

  void OnEnable() override { m_shownPlayer = -1; }
  void OnUpdate() override;

 private:
  int m_shownPlayer = -1;
};

}  // namespace rpg::ui
