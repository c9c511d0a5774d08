#pragma once

#include "runtime/core/math.h"
#include "runtime/core/object.h"

// Interfaces for components that handle events of pointers and of the selection. An event goes to the nearest object
// with such a component, from the topmost element under the pointer upwards, and there to all of them that are running.
// Handlers may destroy anything.

namespace rt {

class SceneObject;

struct PointerEvent {
  static constexpr int kMouseID = -1;  // fingers count from 0

  int id = kMouseID;
  Vec2 position, pressPosition;  // pixels from the lower left corner
  Vec2 step;                     // since the last event; of the wheel: notches, up is positive
  Ref<SceneObject> hit;          // the topmost element under the pointer
  Ref<SceneObject> dragged;
};

// Unlike the other events, these go to every object at or above the hit.
class IHoverHandler {
 public:
  virtual void OnPointerEnter(const PointerEvent&) {}
  virtual void OnPointerExit(const PointerEvent&) {}
};

class IPressHandler {
 public:
  virtual void OnPointerDown(const PointerEvent&) {}
  virtual void OnPointerUp(const PointerEvent&) {}  // wherever the pointer is by then
};

// Pressed and released on the same object, without a drag between.
class IClickHandler {
 public:
  virtual void OnPointerClick(const PointerEvent&) = 0;
};

// When a drag is released, OnDrop comes first, then OnEndDrag, then OnPointerUp.
class IDragHandler {
 public:
  virtual void OnBeginDrag(const PointerEvent&) {}
  virtual void OnDrag(const PointerEvent&) {}
  virtual void OnEndDrag(const PointerEvent&) {}  // not when the dragged object has ended
};

class IDropHandler {
 public:
  virtual void OnDrop(const PointerEvent&) = 0;
};

class IWheelHandler {
 public:
  virtual void OnWheel(const PointerEvent&) = 0;
};

// These two go to the selected object alone.
class ISelectHandler {
 public:
  virtual void OnSelect() {}
  virtual void OnDeselect() {}
};

class ISubmitHandler {
 public:
  virtual void OnSubmit() = 0;
};

}  // namespace rt
