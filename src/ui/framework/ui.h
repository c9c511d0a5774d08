#pragma once

#include "runtime/scene/component.h"

namespace rt {
class Control;
class ScrollView;
}  // namespace rt

namespace rpg {
class IInputActions;
}

namespace rpg::ui {

// How the game selects a control. That works at once, and shows to who has last used keys or a gamepad (Focus). On a
// touch screen without a gamepad, nothing is selected until a move or submit key has been let go.
class UI {
 public:
  static bool delayedSelection();

  static void Select(const rt::Ref<rt::SceneObject>& object);
  static void Select(const rt::Ref<rt::Component>& component);  // a control, a transform: its object
  // At once, whatever the devices; and again two frames later, for what was still hidden the first time.
  static void DoSelect(const rt::Ref<rt::SceneObject>& object);
  static void ForceSelect(const rt::Ref<rt::Component>& control);
  static void ClearSelection();  // also what is waiting

  static rt::Control* selected();
  static rt::SceneObject* selectedGameObject();
  static rt::SceneObject* selectedOrDealyedGameObject();
  static int selectedFrameCount();  // since the last selection that was made at once

  static IInputActions* owner();  // of the player who is asked; may be null
  static IInputActions* input();  // who works the windows: the same, or a friend while that one's gamepad is lost
  static void SetInput(IInputActions* actions);

  static void Update();  // once a frame, by the screen that is showing
  static void UpdateScroll_Vertical(const rt::Ref<rt::ScrollView>& view, float dt);
};

}  // namespace rpg::ui
