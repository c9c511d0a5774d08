#pragma once

#include "runtime/ui/rect.h"

namespace rt {

// Computes the sizes and positions of a tree of rectangles: widths first, then texts wrap, then heights. Each axis is
// measured from the leaves up and distributed from the root down. Branches that haven't changed are skipped.
class Layout {
 public:
  static void Run(Rect& any);  // lays out the whole tree that the rectangle is in

 private:
  enum Axis { kWidth, kHeight };

  static void FindParts(Rect& rect);
  static void Measure(Rect& rect, Axis axis);
  static float ContentLength(Rect& rect, Axis axis);
  static void AssignLength(Rect& rect, Axis axis, float length);
  static void DistributeLength(Rect& rect, Axis axis, float room);
  static float LengthIn(const Rect& child, Axis axis, float room, bool bounded);
  static void PlaceChildren(Rect& rect);
  static void PlaceStack(Rect& rect);
};

}  // namespace rt
