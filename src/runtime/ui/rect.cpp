/*
 * Gives access to an element's size, position and place on the screen. The readers of geometry run
 * the layout of the whole tree first and then use the stored size or the transform; the setters
 * only change fields and mark the layout. Conversions to and from pixels go through ScreenMatrix.
 */
#include "runtime/ui/rect.h"

#include "runtime/scene/scene_object.h"
#include "runtime/ui/canvas.h"
#include "runtime/ui/interface.h"
#include "runtime/ui/layout.h"

namespace rt {

RT_DESCRIBE(rt::Rect) {
  RT_EDITOR(_Width, _Height, _Min, _Max, _Place, _Margin);
}

void Rect::SetSize(Vec2 size) {
  _Width = Units(size.x);
  _Height = Units(size.y);
  MarkLayout();
}

void Rect::SetPlace(Spot place, Vec2 margin) {
  _Place = place;
  _Margin = margin;
  MarkLayout();
}

void Rect::LayOut() {
  Layout::Run(*this);
}

Vec2 Rect::size() {
  LayOut();
  return m_size;
}

Vec3 Rect::position() {
  LayOut();
  return transform().position();
}

std::array<Vec3, 4> Rect::corners() {
  // Must come before the matrix is read, since it runs the layout that may move the element.
  auto [min, max] = area();
  const Matrix4& place = transform().matrix();
  return {place.TransformPoint({min.x, min.y}), place.TransformPoint({min.x, max.y}),
          place.TransformPoint({max.x, max.y}), place.TransformPoint({max.x, min.y})};
}

Canvas* Rect::canvas() const {
  Canvas* outermost = nullptr;
  for (SceneObject* at = &object(); at; at = at->parent())
    if (Canvas* found = at->Get<Canvas>()) outermost = found;
  return outermost;
}

// Builds the matrix from the canvas downwards, one parent at a time. Without a canvas, the world
// matrix serves.
static Matrix4 MatrixBelow(const Canvas* canvas, const Transform& place) {
  if (!canvas) return place.matrix();
  if (&place == &canvas->transform()) return canvas->ScreenMatrix().value_or(Matrix4());
  return canvas->ChildMatrix(MatrixBelow(canvas, *place.parent()), place);
}

Matrix4 Rect::ScreenMatrix() {
  LayOut();
  return MatrixBelow(canvas(), transform());
}

Area Rect::screenArea() {
  // In a statement of its own, because it updates m_size, which the next line reads.
  Matrix4 matrix = ScreenMatrix();
  return AreaOnScreen(matrix, m_size);
}

std::optional<Vec2> Rect::FromScreen(Vec2 pixel) {
  return PointOnPlane(ScreenMatrix(), pixel);
}

Vec2 Rect::ToScreen(Vec2 local) {
  return PixelOf(ScreenMatrix(), local);
}

}  // namespace rt
