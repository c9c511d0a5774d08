#pragma once

#include <deque>

#include "runtime/render/renderer.h"

namespace rt {

// A ribbon along the path that its object has just taken. Disabling it clears the path.
class TrailRenderer : public Renderer {
  RT_CLASS(TrailRenderer, Renderer)
 public:
  float _Time = 0.25f;  // how long the path stays visible, in scaled seconds
  float _Width = 0.2f;  // it faces the camera and narrows towards its end
  // When set, the ribbon is instead the area swept by the line from the object to this point of its space, as by a
  // blade.
  Vec3 _Blade;
  std::vector<Color> _Colors{{1, 1, 1, 1}, {1, 1, 1, 0}};  // from the object to the end, in even steps

  Bounds bounds() const override;
  void Draw(DrawList& list) const override;

  void OnLateUpdate() override;
  void OnDisable() override { m_points.clear(); }

 private:
  struct Point {
    Vec3 position, tip;
    double time;
  };
  Point CurrentPoint() const;
  void SmoothPath() const;

  std::deque<Point> m_points;               // newest first
  mutable std::vector<Point> m_smoothPath;  // the same path, smoothed for drawing
  mutable Mesh m_mesh;
};

}  // namespace rt
