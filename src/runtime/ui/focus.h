#pragma once

#include <string_view>

#include "runtime/ui/pointer.h"

namespace rt {

class Control;

enum class Side { Up, Down, Left, Right };
enum class EditKey { Left, Right, Home, End, Backspace, Delete, SelectAll };

// The selection of a peer's interface, and its input: pointers, moves and typed text. It reads no device: the game
// calls these functions, and handlers run inside the calls.
class Focus {
 public:
  // --- the selection
  static SceneObject* selected();  // null once it has been destroyed
  static Control* selectedControl();
  static void Select(SceneObject* object);  // any object, or null; does nothing when that is selected already
  static bool isRingVisible();              // shown after keys or a gamepad, not after a pointer's press
  static void ShowRing();                   // call it for the game's own keys, which count, too
  // The control below the mouse, unless the selection has moved since; else the selection.
  static SceneObject* hoveredOrSelected();

  // --- keys and gamepads. The caller repeats a direction that is held.
  static void Move(Side side);
  static void Submit();
  static bool Cancel();  // true: this has closed a dropdown or undone an edit, so the press is used up

  // --- pointers, in pixels of the framebuffer from its lower left corner. Hovering is updated every frame, also below
  // a mouse that doesn't move.
  static void PointerMove(Vec2 position, int id = PointerEvent::kMouseID);
  static void PointerDown(Vec2 position, int id = PointerEvent::kMouseID);
  static void PointerUp(Vec2 position, int id = PointerEvent::kMouseID);
  // The pointer has left the window, or the touch was cancelled: no drop and no click.
  static void PointerLost(int id = PointerEvent::kMouseID);
  static void Wheel(Vec2 position, float notches);  // up is positive
  static SceneObject* HitAt(Vec2 position);         // null: the pointer is over the world
  static void Click(SceneObject& object);           // pointer down and click, without a pointer

  // --- typing
  static bool isTyping();      // a text field takes the keys: they are not meant for the game
  static void BeginTyping();   // if a text field is selected
  static void Tab(bool back);  // to the next control in the order of the window; after the last comes the first
  static void Type(std::string_view text);  // typed or pasted
  static void Edit(EditKey key);
};

}  // namespace rt
