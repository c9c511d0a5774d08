#pragma once

#include "runtime/scene/component.h"

namespace rt {

class Rect;

// A rectangle along the axes; y is up.
struct Area {
  Vec2 min, max;

  static Area Around(Vec2 middle, Vec2 size) { return {middle - size * 0.5f, middle + size * 0.5f}; }
  Vec2 size() const { return max - min; }
  Vec2 middle() const { return (min + max) * 0.5f; }
  bool empty() const { return max.x <= min.x || max.y <= min.y; }
  bool Contains(Vec2 p) const { return p.x >= min.x && p.x <= max.x && p.y >= min.y && p.y <= max.y; }
  Area Expanded(float by) const { return {min - Vec2{by, by}, max + Vec2{by, by}}; }
  Area Intersection(const Area& other) const {
    return {{std::max(min.x, other.min.x), std::max(min.y, other.min.y)},
            {std::min(max.x, other.max.x), std::min(max.y, other.max.y)}};
  }
  bool operator==(const Area&) const = default;
};

enum class Spot { TopLeft, Top, TopRight, Left, Center, Right, BottomLeft, Bottom, BottomRight, Free };
RT_ENUM(Spot, TopLeft, Top, TopRight, Left, Center, Right, BottomLeft, Bottom, BottomRight, Free)

// The direction from the middle to a spot: -1, 0 or 1 along each axis.
constexpr Vec2 DirectionTo(Spot spot) {
  return spot == Spot::Free ? Vec2{} : Vec2{float(int(spot) % 3 - 1), float(1 - int(spot) / 3)};
}

// The base of all components of the interface.
class Widget : public Component {
  RT_CLASS(Widget, Component)
 public:
  Rect& rect() const;  // made when the object has none yet

  // Call it after writing a member on which sizes or positions depend. The setters do it themselves.
  void MarkLayout();
  // Called when its own size and those of its children are final.
  virtual void OnLaidOut() {}

 private:
  void EnsureRect();
};

}  // namespace rt
