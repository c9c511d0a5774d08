#pragma once

#include "runtime/ui/controls/control.h"
#include "runtime/ui/rect.h"

namespace rt {

// Everything that the canvases of a peer show, as one flat list from the bottom to the top. Drawing and hit tests both
// use it, so pointers hit what the player sees.
class Interface {
 public:
  struct ShownElement {
    Rect* rect;
    const Canvas* canvas;  // the outermost
    Matrix4 matrix;        // from the element's own space to pixels
    Area clip;             // pixels
    float alpha = 1;
    Control::Look look;
    bool takesPointer = true;
    int order = 0;

    bool IsHit(Vec2 pixel) const;
  };

  // Updates the layout and lists everything anew. The list is valid until the next call, or until any element is
  // destroyed.
  static const std::vector<ShownElement>& CollectShownElements();

 private:
  friend class Canvas;
  static void Add(Canvas& canvas);
  static void Remove(Canvas& canvas);
};

// The matrices lead from a plane to pixels.
Vec2 PixelOf(const Matrix4& matrix, Vec2 point);
// Bounding box of a rectangle; empty when that reaches behind the camera.
Area AreaOnScreen(const Matrix4& matrix, Vec2 size);
std::optional<Vec2> PointOnPlane(const Matrix4& matrix, Vec2 pixel);

}  // namespace rt
