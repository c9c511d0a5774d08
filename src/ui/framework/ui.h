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

// Selects controls for keys and gamepads. The selection is visible while the player uses one of these (see Focus). On a
// touch screen without a gamepad, Select only takes effect when a move or submit key is released.
class UI {
 public:
  static bool delayedSelection();

  static void Select(const rt::Ref<rt::SceneObject>& object);
  static void Select(const rt::Ref<rt::Component>& component);  // selects the component's object
  // Selects the object at once, on every device, and again two frames later, in case it was still hidden.
  static void DoSelect(const rt::Ref<rt::SceneObject>& object);
  static void ForceSelect(const rt::Ref<rt::Component>& control);
  static void ClearSelection();  // also drops a delayed selection
  // Call it when `part` closes: selects what was selected before. But a window that has been opened over `part`
  // meanwhile keeps the selection: otherwise keys and gamepads could no longer answer it.
  static void Deselect(const rt::Transform& part, const rt::Ref<rt::SceneObject>& before);

  static rt::Control* selected();
  static rt::SceneObject* selectedGameObject();
  static rt::SceneObject* selectedOrDealyedGameObject();
  static int selectedFrameCount();  // frames since the last selection that took effect at once

  static IInputActions* owner();  // the player whom the open window asks; may be null
  // The player who controls the windows: the owner, or a friend who has taken over while the owner is away.
  static IInputActions* input();
  static void SetInput(IInputActions* actions);
  static void ChooseInput();  // call it in every frame, before the devices control the windows

  static void Update();  // the visible screen must call it once a frame
  static void UpdateScroll_Vertical(const rt::Ref<rt::ScrollView>& view, float dt);
};

}  // namespace rpg::ui
