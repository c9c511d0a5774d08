#pragma once

#include <deque>

#include "runtime/render/renderer.h"

namespace rt {

// A ribbon along the way that its object has just come. Switched off, it forgets the way.
class TrailRenderer : public Renderer {
  RT_CLASS(TrailRenderer, Renderer)
 public:
  float _Time = 0.25f;  // how long the way shows, in scaled seconds
  float _Width = 0.2f;  // it faces the camera and narrows towards its end
  Vec3 _Blade;          // when set, it is what the line from the object to this point of its space has swept instead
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
  Point Now() const;
  void Round() const;

  std::deque<Point> m_points;        // from the newest
  mutable std::vector<Point> m_way;  // the same as it is drawn
  mutable Mesh m_mesh;
};

}  // namespace rt
