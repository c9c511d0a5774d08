/*
 * Maps between the space of a canvas, the world and the screen's pixels. ScreenMatrix builds the
 * matrix for the canvas's kind and ChildMatrix extends it to a child, while WorldToScreen and
 * ScreenToWorld use it for single points. An enabled canvas is registered with Interface, whose
 * list of shown elements answers ElementsAt.
 */
#include "runtime/ui/canvas.h"

#include "runtime/render/camera.h"
#include "runtime/render/graphics.h"
#include "runtime/scene/world.h"
#include "runtime/ui/interface.h"
#include "runtime/ui/skin.h"

namespace rt {

RT_DESCRIBE(rt::Canvas) {
  RT_EDITOR(_Kind, _Order, _Camera, _Ring);
}

static Vec2 ScreenPixels() {
  return {float(Graphics::display().width), float(Graphics::display().height)};
}

// The smaller ratio wins, so at least 1600 by 1080 units fit: 1920 by 1080 pixels give min(1, 1.2)
// = 1 pixel per unit.
float Canvas::pixelsPerUnit() {
  Vec2 pixels = ScreenPixels();
  return std::min(pixels.y / 1080, pixels.x / 1600);
}

Vec2 Canvas::screenSize() {
  return ScreenPixels() * (1 / pixelsPerUnit());
}

void Canvas::OnEnable() {
  Interface::Add(*this);
}

void Canvas::OnDisable() {
  Interface::Remove(*this);
}

Camera* Canvas::camera() const {
  auto serves = [](const Camera* camera) { return camera && camera->isRunning() && !camera->_Target; };
  // An assigned camera is taken without the checks; a found one is kept while it still passes
  // them.
  if (_Camera) return _Camera.get();
  if (serves(m_foundCamera.get())) return m_foundCamera.get();
  std::vector<Camera*> all = World::current().All<Camera>();
  auto found = std::ranges::find_if(all, serves);
  return (m_foundCamera = found == all.end() ? nullptr : *found).get();
}

// Upright at a pixel, at the scale of the screen.
static Matrix4 UprightMatrix(Vec2 pixel, Vec3 scale = kOne) {
  return Matrix4::Compose({pixel.x, pixel.y}, {}, scale * Canvas::pixelsPerUnit());
}

std::optional<Matrix4> Canvas::ScreenMatrix() const {
  Vec2 half = ScreenPixels() * 0.5f;
  if (_Kind == Kind::Screen) return UprightMatrix(half);
  const Camera* eye = camera();
  if (!eye) return {};
  // Read from the right: canvas to world, to the camera, to clip space, then to pixels. The last
  // step turns -1..1 into 0..width, once divided by w.
  return Matrix4::Compose({half.x, half.y}, {}, {half.x, half.y, 1}) * eye->projection() * eye->view() *
         transform().matrix();
}

Matrix4 Canvas::ChildMatrix(const Matrix4& own, const Transform& child) const {
  Vec3 at = child.localPosition(), scale = child.localScale();
  if (_Kind == Kind::Signs && child.parent() == &transform()) {
    constexpr Vec2 kOutOfSight{-1e5f, -1e5f};
    Vec4 p = own.Transform({at.x, at.y, at.z, 1});
    // Behind the camera w is not positive, and dividing by it would mirror the sign back onto the
    // screen.
    return UprightMatrix(p.w > 0 ? Vec2{p.x / p.w, p.y / p.w} : kOutOfSight, scale);
  }
  // Without rotation and scale only the translation changes, so the full product can be skipped.
  if (child.localRotation().w != 1 || scale != kOne) return own * Matrix4::Compose(at, child.localRotation(), scale);
  Matrix4 moved = own;
  for (std::size_t row = 0; row < 4; ++row)
    moved.m[12 + row] += own.m[row] * at.x + own.m[4 + row] * at.y + own.m[8 + row] * at.z;
  return moved;
}

Vec2 Canvas::WorldToScreen(Vec3 world) const {
  Vec3 local = transform().ToLocal(world);
  Vec4 p = ScreenMatrix().value_or(Matrix4()).Transform({local.x, local.y, local.z, 1});
  return p.w != 0 ? Vec2{p.x / p.w, p.y / p.w} : Vec2{};
}

Vec3 Canvas::ScreenToWorld(Vec2 pixel) const {
  Vec2 local = PointOnPlane(ScreenMatrix().value_or(Matrix4()), pixel).value_or(Vec2());
  return transform().ToWorld({local.x, local.y});
}

std::vector<SceneObject*> Canvas::ElementsAt(Vec2 pixel) const {
  std::vector<SceneObject*> hits;
  for (const Interface::ShownElement& shown : Interface::CollectShownElements())
    if (shown.IsHit(pixel) && shown.rect->transform().IsChildOf(transform()))
      hits.insert(hits.begin(), &shown.rect->object());
  return hits;
}

}  // namespace rt
