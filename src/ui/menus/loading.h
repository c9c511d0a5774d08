#pragma once

#include "runtime/scene/component.h"

namespace rt {
class Image;
class Text;
}  // namespace rt

namespace rpg::ui {

// The loading screen: UI/Loading, and one for each kind of place. It covers the change of scene, and so survives it.
class Loading : public rt::Component {
  RT_CLASS(Loading, rt::Component)
 public:
  rt::Ref<rt::SceneObject> _Secrets, _AllScecretsFound;
  rt::Ref<rt::Transform> _SecretsPanel, _GamepadMapParent;
  rt::Ref<rt::Image> _Picture;
  rt::Ref<rt::Text> _Title;

  void ShowPlace(std::string_view locationID);  // shows the picture of this location, if it has one
  // Replaces the title with the names of the players whom the party waits for. `leaveKey` is the name of the binding
  // that leaves the game, if there is one.
  void ShowWaitingFor(const std::vector<std::string>& names, std::string_view leaveKey = {});

  void OnCreate() override;

 private:
  bool ShowSecrets();  // false: there are none to show
};

}  // namespace rpg::ui
