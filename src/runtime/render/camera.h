#pragma once

#include "runtime/render/texture.h"
#include "runtime/scene/component.h"

namespace rt {

class Shader;

struct Plane {
  Vec3 normal;  // points to the inner side
  float distance = 0;
  float SignedDistance(Vec3 point) const { return Dot(normal, point) + distance; }
};
using Frustum = std::array<Plane, 6>;
// True also when it touches; near the frustum's corners sometimes true for a box that is outside.
bool Intersects(const Frustum& frustum, const Bounds& box);

// Looks along the object's forward axis. Points on the screen are in pixels from the lower left corner, points of the
// viewport in 0 to 1, z is the distance along the view. All of it works without a screen.
class Camera : public Component {
  RT_CLASS(Camera, Component)
 public:
  enum class Clear { Color, Depth, Nothing };
  RT_NESTED_ENUM(Clear, Color, Depth, Nothing)

  float _FieldOfView = 60;  // vertical, degrees
  bool _Orthographic = false;
  float _OrthographicSize = 5;  // half the height that it sees
  float _Near = 0.3f, _Far = 1000;
  float _Aspect = 0;  // width / height; 0: that of the screen or texture that it draws to
  Clear _Clear = Clear::Color;
  Color _Background{0.19f, 0.3f, 0.47f, 1};
  std::uint32_t _Layers = ~0u;  // one bit for each layer that it sees
  int _Order = 0;               // cameras draw from the smallest to the greatest
  Ref<RenderTexture> _Target;   // none: the screen
  Vec3 _SortAxis;  // transparent things are sorted along it, the farthest first; 0: along the view's direction

  float aspect() const;
  Matrix4 view() const;
  Matrix4 projection() const;

  Vec3 WorldToViewport(Vec3 world) const;
  Vec3 ViewportToWorld(Vec3 viewport) const;
  Vec3 WorldToScreen(Vec3 world) const;
  Vec3 ScreenToWorld(Vec3 screen) const;
  Ray ScreenRay(Vec2 screen) const;        // starts at the near plane; its direction has length 1
  Vec3 ViewDirectionAt(Vec3 world) const;  // the direction in which it sees a point
  Frustum frustum() const;
  static Frustum FrustumOf(const Matrix4& camera);

  // Draws once, now, even while the camera is disabled. With `replacement`, draws everything with that shader.
  void Render(const Shader* replacement = nullptr);

  void OnEnable() override;

 private:
  Vec2 TargetSize() const;
};

}  // namespace rt
