#pragma once

#include <string_view>

#include "runtime/ui/pointer.h"

namespace rt {

class Control;

enum class Side { Up, Down, Left, Right };
enum class EditKey { Left, Right, Home, End, Backspace, Delete, SelectAll };

// The one selection of a peer, and the way in for pointers, moves and typed text. It reads no device: the game feeds
// it. Handlers run inside the calls.
class Focus {
 public:
  // --- the selection
  static SceneObject* selected();  // none once it has ended
  static Control* selectedControl();
  static void Select(SceneObject* object);  // any object, or none; selecting the selected one tells nobody
  static bool ringShown();                  // for who has last used keys or a gamepad, not for who points
  static void ShowRing();                   // the game's other keys count, too
  static SceneObject* lookedAt();  // what the mouse points at, unless the selection has moved since; else the selection

  // --- keys and gamepads. Repeating a held direction is the feeder's business.
  static void Move(Side side);
  static void Submit();
  static bool Cancel();  // true: it closed a dropdown or brought back a text, and is used up

  // --- pointers, in pixels of the picture from its lower left corner. What lies under a still mouse is kept current.
  static void PointerMove(Vec2 position, int id = PointerEvent::kMouse);
  static void PointerDown(Vec2 position, int id = PointerEvent::kMouse);
  static void PointerUp(Vec2 position, int id = PointerEvent::kMouse);
  static void PointerLost(int id = PointerEvent::kMouse);  // it left, or was broken off: no drop and no click
  static void Wheel(Vec2 position, float notches);         // up is positive
  static SceneObject* HitAt(Vec2 position);                // none: the pointer is over the world
  static void Click(SceneObject& object);                  // pointer down and click, without a pointer

  // --- typing
  static bool typing();                     // a text field takes the keys: they are not meant for the game
  static void BeginTyping();                // if a text field is selected
  static void Tab(bool back);               // to the next control in the order of the window, and round
  static void Type(std::string_view text);  // typed or pasted
  static void Edit(EditKey key);
};

}  // namespace rt
