#pragma once

#include "runtime/scene/component.h"

namespace rt {
class Image;
}

namespace rpg::ui {

// Covers the screen while the scene changes, and so outlives it: UI/Loading, and one for each kind of place.
class Loading : public rt::Component {
  RT_CLASS(Loading, rt::Component)
 public:
  rt::Ref<rt::SceneObject> _Secrets, _AllScecretsFound;
  rt::Ref<rt::Transform> _SecretsPanel, _GamepadMapParent;
  rt::Ref<rt::Image> _Picture;

  void ShowPlace(std::string_view locationID);  // if there is a picture of its own

  void OnCreate() override;

 private:
  bool ShowSecrets();  // false: there are none to tell of
};

}  // namespace rpg::ui
