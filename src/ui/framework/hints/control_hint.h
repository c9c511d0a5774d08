#pragma once

#include "input/control_type.h"
#include "runtime/scene/component.h"

namespace rt {
class Image;
class Text;
}  // namespace rt

namespace rpg {
class IInputActions;
}

namespace rpg::ui {

// Shows what works a control: the gamepad's button as a picture, or else the name of the key. UI/Kit/hint is one.
class ControlHint : public rt::Component {
  RT_CLASS(ControlHint, rt::Component)
 public:
  enum class Input { UI, Player1, Player2, Player3, Player4, SinglePlayer };
  RT_NESTED_ENUM(Input, UI, Player1, Player2, Player3, Player4, SinglePlayer)

  ControlType _ControlType = ControlType::None;  // none hides it
  rt::Ref<rt::SceneObject> _ControlNameObject;
  rt::Ref<rt::Text> _ControlName;
  rt::Ref<rt::Image> _ControlIcon;
  rt::Ref<rt::Text> _Text;  // a text id that it localises itself: not for a window that is localised as a whole
  bool _ControllerOnlyPlatform = false;
  Input _Input = Input::UI;  // whose bindings; while there is no such player, it stays as it is

  void UpdateHint();
  // After bindings or devices have changed.
  static void UpdateAllHints(bool includeInactive);
  static void UpdateAllHints(const rt::Ref<rt::SceneObject>& root, bool includeInactive);
  static void ShowKeysOf(int localHero, rt::SceneObject& root);  // from now on

  void OnEnable() override { UpdateHint(); }
  void OnStart() override;

 private:
  IInputActions* actions() const;
};

}  // namespace rpg::ui
