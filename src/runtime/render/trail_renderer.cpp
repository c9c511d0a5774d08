#include "runtime/render/trail_renderer.h"

#include "runtime/core/clock.h"
#include "runtime/render/camera.h"
#include "runtime/render/colors.h"
#include "runtime/scene/scene_object.h"

namespace rt {

RT_DESCRIBE(rt::TrailRenderer) {
  RT_EDITOR(_Time, _Width, _Blade, _Colors);
}

TrailRenderer::Point TrailRenderer::CurrentPoint() const {
  return {transform().position(), transform().ToWorld(_Blade), Clock::current().time};
}

void TrailRenderer::OnLateUpdate() {
  Point now = CurrentPoint();
  while (!m_points.empty() && now.time - m_points.back().time >= _Time) m_points.pop_back();
  if (m_points.empty() || m_points.front().position != now.position || m_points.front().tip != now.tip)
    m_points.push_front(now);
  // While the object is idle: the next path starts here, and now.
  else if (m_points.size() == 1) m_points.front() = now;
}

Bounds TrailRenderer::bounds() const {
  Bounds bounds{transform().position(), {}};
  for (const Point& point : m_points) {
    bounds.Add(point.position);
    bounds.Add(point.tip);
  }
  bounds.extents += kOne * (_Width / 2);
  return bounds;
}

// A Catmull-Rom spline from b (t = 0) to c (t = 1).
static Vec3 Curve(Vec3 a, Vec3 b, Vec3 c, Vec3 d, float t) {
  const Vec3 first = c - a, second = a * 2 - b * 5 + c * 4 - d, third = (b - c) * 3 + d - a;
  return b + (first + (second + third * t) * t) * (t / 2);
}

// Smooths the path: at a low frame rate the points are far apart, and the area that a blade sweeps would have corners.
void TrailRenderer::SmoothPath() const {
  constexpr double kStepSeconds = 1 / 60.0;  // seconds
  constexpr int kMaxSteps = 8;
  const int last = int(m_points.size()) - 1;
  // Extends the path before the first and after the last point with the same curvature.
  auto place = [&](int i, Vec3 Point::*end) {
    auto beyond = [&](int near, int next, int third) {
      const Vec3 a = m_points[near].*end, b = m_points[next].*end;
      return last > 1 ? (a - b) * 3 + m_points[third].*end : a * 2 - b;
    };
    return i < 0 ? beyond(0, 1, 2) : i > last ? beyond(last, last - 1, last - 2) : m_points[i].*end;
  };
  m_smoothPath.assign(1, m_points[0]);
  for (int i = 0; i < last; ++i) {
    const double from = m_points[i].time, took = from - m_points[i + 1].time;
    const int steps = std::clamp(int(std::lround(took / kStepSeconds)), 1, kMaxSteps);
    for (int step = 1; step <= steps; ++step) {
      const float t = float(step) / float(steps);
      auto at = [&](Vec3 Point::*end) {
        return Curve(place(i - 1, end), place(i, end), place(i + 1, end), place(i + 2, end), t);
      };
      m_smoothPath.push_back({at(&Point::position), at(&Point::tip), from - took * t});
    }
  }
}

void TrailRenderer::Draw(DrawList& list) const {
  if (m_points.size() < 2) return;
  SmoothPath();
  m_mesh.vertices.clear();
  m_mesh.uv.clear();
  m_mesh.colors.clear();
  m_mesh.submeshes.resize(1);
  std::vector<std::uint32_t>& indices = m_mesh.submeshes[0].indices;
  indices.clear();
  for (std::uint32_t i = 0; i < m_smoothPath.size(); ++i) {
    auto [from, to, time] = m_smoothPath[i];
    auto age = float(Clock::current().time - time) / _Time;
    if (_Blade == Vec3()) {
      Vec3 direction = m_smoothPath[i ? i - 1 : 0].position -
                       m_smoothPath[std::min<std::size_t>(i + 1, m_smoothPath.size() - 1)].position;
      Vec3 side = Cross(direction, list.camera().ViewDirectionAt(from)).Normalized() * Lerp(_Width / 2, 0, age);
      from -= side;
      to += side;
    }
    m_mesh.vertices.insert(m_mesh.vertices.end(), {from, to});
    m_mesh.uv.insert(m_mesh.uv.end(), {{age, 0}, {age, 1}});
    m_mesh.colors.insert(m_mesh.colors.end(), 2, InterpolateSteps(_Colors, age, kWhite));
    if (std::uint32_t k = i * 2) indices.insert(indices.end(), {k - 2, k - 1, k + 1, k - 2, k + 1, k});
  }
  m_mesh.Changed();
  DrawItem item = Item(m_mesh);
  item.place = {};
  item.shader = Shader::Find("Blended");
  list.Add(item);
}

}  // namespace rt
