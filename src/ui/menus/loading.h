#pragma once

#include "runtime/scene/component.h"

namespace rt {
class Image;
class Text;
}  // namespace rt

namespace rpg::ui {

// Covers the screen while the scene changes, and so outlives it: UI/Loading, and one for each kind of place.
class Loading : public rt::Component {
  RT_CLASS(Loading, rt::Component)
 public:
  rt::Ref<rt::SceneObject> _Secrets, _AllScecretsFound;
  rt::Ref<rt::Transform> _SecretsPanel, _GamepadMapParent;
  rt::Ref<rt::Image> _Picture;
  rt::Ref<rt::Text> _Title;

  void ShowPlace(std::string_view locationID);          // if there is a picture of its own
  void WaitFor(const std::vector<std::string>& names);  // says so in place of the title

  void OnCreate() override;

 private:
  bool ShowSecrets();  // false: there are none to tell of
};

}  // namespace rpg::ui
