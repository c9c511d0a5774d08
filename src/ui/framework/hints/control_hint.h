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

// Shows the button or key of a control: an icon for the gamepad, or else the key's name. UI/Kit/hint has one.
class ControlHint : public rt::Component {
  RT_CLASS(ControlHint, rt::Component)
 public:
  enum class Input { UI, Player1, Player2, Player3, Player4, SinglePlayer };
  RT_NESTED_ENUM(Input, UI, Player1, Player2, Player3, Player4, SinglePlayer)

  ControlType _ControlType = ControlType::None;  // None hides the hint
  rt::Ref<rt::SceneObject> _ControlNameObject;
  rt::Ref<rt::Text> _ControlName;
  rt::Ref<rt::Image> _ControlIcon;
  // Contains a text id, which the hint localises itself: not for a window that is localised as a whole.
  rt::Ref<rt::Text> _Text;
  bool _ControllerOnlyPlatform = false;
  Input _Input = Input::UI;  // the player whose bindings the hint shows; without that player the hint doesn't change

  void UpdateHint();
  // Call it after bindings or devices have changed.
  static void UpdateAllHints(bool includeInactive);
  static void UpdateAllHints(const rt::Ref<rt::SceneObject>& root, bool includeInactive);
  static void ShowKeysOf(int localHero, rt::SceneObject& root);  // shows this player's keys from now on

  void OnEnable() override { UpdateHint(); }
  void OnStart() override;

 private:
  IInputActions* actions() const;
};

}  // namespace rpg::ui
