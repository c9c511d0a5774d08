#pragma once

#include "runtime/ui/controls/control.h"
#include "runtime/ui/rect.h"

namespace rt {

// All that the canvases of a peer show, as one flat list from the bottom to the top. Drawing and the pointer both go by
// it, so what is hit is what is seen.
class Interface {
 public:
  struct Shown {
    Rect* rect;
    const Canvas* canvas;  // the outermost
    Matrix4 matrix;        // from its own space to pixels
    Area clip;             // pixels
    float alpha = 1;
    Control::Look look;
    bool takesPointer = true;
    int order = 0;

    bool IsHit(Vec2 pixel) const;
  };

  // Lays out and lists anew. The list holds until the next call, or until any element ends.
  static const std::vector<Shown>& Collect();

 private:
  friend class Canvas;
  static void Add(Canvas& canvas);
  static void Remove(Canvas& canvas);
};

// For matrices that lead from a plane to pixels.
Vec2 PixelOf(const Matrix4& matrix, Vec2 point);
Area AreaOnScreen(const Matrix4& matrix, Vec2 size);  // around a rectangle; empty when that reaches behind the camera
std::optional<Vec2> PointOnPlane(const Matrix4& matrix, Vec2 pixel);

}  // namespace rt
