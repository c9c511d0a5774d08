#include "runtime/render/camera.h"

#include "runtime/render/graphics.h"
#include "runtime/scene/scene_object.h"

namespace rt {

RT_DESCRIBE(rt::Camera) {
  RT_EDITOR(_FieldOfView, _Orthographic, _OrthographicSize, _Near, _Far, _Aspect, _Clear, _Background, _Layers, _Order,
            _Target, _SortAxis);
}

bool Intersects(const Frustum& frustum, const Bounds& box) {
  for (const Plane& plane : frustum) {
    Vec3 n = plane.normal;
    float reach = box.extents.x * std::abs(n.x) + box.extents.y * std::abs(n.y) + box.extents.z * std::abs(n.z);
    if (plane.SignedDistance(box.center) < -reach) return false;
  }
  return true;
}

void Camera::OnEnable() {
  Graphics::state();
}  // creating the state makes cameras draw in every frame

Vec2 Camera::TargetSize() const {
  if (const RenderTexture* target = _Target.get()) return {float(target->width()), float(target->height())};
  return {float(Graphics::display().width), float(Graphics::display().height)};
}

float Camera::aspect() const {
  if (_Aspect > 0) return _Aspect;
  Vec2 size = TargetSize();
  return size.y > 0 ? size.x / size.y : 1;
}

Matrix4 Camera::view() const {
  return Matrix4::Compose(transform().position(), transform().rotation(), kOne).Inverse();
}

Matrix4 Camera::projection() const {
  return _Orthographic ? Matrix4::Orthographic(_OrthographicSize, aspect(), _Near, _Far)
                       : Matrix4::Perspective(_FieldOfView, aspect(), _Near, _Far);
}

// Half the width and height of what the camera sees at a distance.
static Vec2 HalfSize(const Camera& camera, float distance) {
  float height =
      camera._Orthographic ? camera._OrthographicSize : distance * std::tan(camera._FieldOfView * kToRadians * 0.5f);
  return {height * camera.aspect(), height};
}

Vec3 Camera::WorldToViewport(Vec3 world) const {
  Vec3 local = transform().rotation().Inverse() * (world - transform().position());
  Vec2 half = HalfSize(*this, local.z);
  if (half.y == 0) return {0.5f, 0.5f, local.z};  // in the plane of the eye itself, so it can't be projected
  return {local.x / half.x * 0.5f + 0.5f, local.y / half.y * 0.5f + 0.5f, local.z};
}

Vec3 Camera::ViewportToWorld(Vec3 viewport) const {
  Vec2 half = HalfSize(*this, viewport.z);
  Vec3 local{(viewport.x * 2 - 1) * half.x, (viewport.y * 2 - 1) * half.y, viewport.z};
  return transform().position() + transform().rotation() * local;
}

Vec3 Camera::WorldToScreen(Vec3 world) const {
  Vec2 size = TargetSize();
  return Scale(WorldToViewport(world), {size.x, size.y, 1});
}

Vec3 Camera::ScreenToWorld(Vec3 screen) const {
  Vec2 size = TargetSize();
  return ViewportToWorld({screen.x / size.x, screen.y / size.y, screen.z});
}

Ray Camera::ScreenRay(Vec2 screen) const {
  Vec3 from = ScreenToWorld({screen.x, screen.y, _Near});
  return {from, (ScreenToWorld({screen.x, screen.y, _Far}) - from).Normalized()};
}

Vec3 Camera::ViewDirectionAt(Vec3 world) const {
  return _Orthographic ? transform().forward() : (world - transform().position()).Normalized();
}

Frustum Camera::FrustumOf(const Matrix4& camera) {
  const auto& m = camera.m;
  Frustum frustum;
  for (std::size_t i = 0; i < 6; ++i) {
    std::size_t row = i / 2;
    float side = i % 2 ? -1 : 1;
    Vec3 normal{m[3] + side * m[row], m[7] + side * m[4 + row], m[11] + side * m[8 + row]};
    float length = normal.Length();
    frustum[i] = {normal / length, (m[15] + side * m[12 + row]) / length};
  }
  return frustum;
}

Frustum Camera::frustum() const {
  return FrustumOf(projection() * view());
}

void Camera::Render(const Shader* replacement) {
  Graphics::Draw(*this, replacement, false);
}

}  // namespace rt
