#pragma once

#include "runtime/ui/widget.h"

namespace rt {

class Canvas;
class Control;
class Grid;
class Group;
class Image;
class ScrollView;
class Stack;
class Text;

// A width or height: a whole number of units, or as large as the content (Fit, or Rigid, which a row that is too narrow
// doesn't shrink), a share of the room that is left (Fill), or as large as the screen (Screen): for a dialog inside a
// window.
enum class Length { Fit = -1, Fill = -2, Screen = -3, Rigid = -4 };
RT_ENUM(Length, Fit, Fill, Screen, Rigid)
inline Length Units(float units) {
  return Length(std::lround(std::max(units, 0.0f)));
}

// The size of an element and its position in the parent. The pivot is the middle: the transform's local position leads
// from the parent's middle to its own. Reading a size or position here updates the layout first, also of hidden
// elements; reading the transform doesn't.
class Rect : public Widget {
  RT_CLASS(Rect, Widget)
 public:
  Length _Width = Length::Fit, _Height = Length::Fit;
  Vec2 _Min, _Max;           // limits for Fit and Fill; a maximum of 0 is none
  Spot _Place = Spot::Free;  // Free: the element's stack or grid places it, or else code and animation clips do
  Vec2 _Margin;              // from the parent's edges

  void SetSize(Vec2 size);  // rounded to whole units
  void SetPlace(Spot place, Vec2 margin = {});

  void LayOut();  // updates the whole tree that it is in, as far as that has changed
  Vec2 size();
  Area area() { return Area::Around({}, size()); }  // in the element's own space
  Vec3 position();                                  // position of the element's middle in the world
  std::array<Vec3, 4> corners();                    // in the world: bottom left, top left, top right, bottom right

  Canvas* canvas() const;  // the outermost canvas above the element
  Area screenArea();       // in pixels
  // The point that a pixel shows on its plane, in its own space; none where the plane can't be seen.
  std::optional<Vec2> FromScreen(Vec2 pixel);
  Vec2 ToScreen(Vec2 local);

  // The components on its object, as of the last layout. Disabled ones are left out, except the canvas.
  struct Parts {
    Canvas* canvas = nullptr;
    Group* group = nullptr;
    Stack* stack = nullptr;
    Grid* grid = nullptr;
    ScrollView* scroll = nullptr;
    Image* image = nullptr;
    Text* text = nullptr;
    Control* control = nullptr;
    std::vector<Rect*> children;  // the active ones that aren't being destroyed
  };
  const Parts& parts() const { return m_parts; }
  Vec2 sizeAtLastLayout() const { return m_size; }  // the size as of the last layout, which this call doesn't update

 private:
  friend class Layout;
  Matrix4 ScreenMatrix();

  Parts m_parts;
  Vec2 m_contentSize, m_size;
  std::uint32_t m_version = ~0u;  // version of the tree below it when it was last measured
  bool m_isLaidOut = false;       // the children have their final sizes and positions
};

}  // namespace rt
