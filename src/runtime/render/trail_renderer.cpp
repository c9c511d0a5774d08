#include "runtime/render/trail_renderer.h"

#include "runtime/core/clock.h"
#include "runtime/render/camera.h"
#include "runtime/render/colors.h"
#include "runtime/scene/scene_object.h"

namespace rt {

RT_DESCRIBE(rt::TrailRenderer) {
  type.editor("_Time", &TrailRenderer::_Time)
      .editor("_Width", &TrailRenderer::_Width)
      .editor("_Blade", &TrailRenderer::_Blade)
      .editor("_Colors", &TrailRenderer::_Colors);
}

TrailRenderer::Point TrailRenderer::Now() const {
  return {transform().position(), transform().ToWorld(_Blade), Clock::current().time};
}

void TrailRenderer::OnLateUpdate() {
  Point now = Now();
  while (!m_points.empty() && now.time - m_points.back().time >= _Time) m_points.pop_back();
  if (m_points.empty() || m_points.front().position != now.position || m_points.front().tip != now.tip)
    m_points.push_front(now);
  else if (m_points.size() == 1) m_points.front() = now;  // at rest: the next way starts here, and now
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

void TrailRenderer::Draw(DrawList& list) const {
  if (m_points.size() < 2) return;
  m_mesh.vertices.clear();
  m_mesh.uv.clear();
  m_mesh.colors.clear();
  m_mesh.submeshes.resize(1);
  std::vector<std::uint32_t>& indices = m_mesh.submeshes[0].indices;
  indices.clear();
  for (std::uint32_t i = 0; i < m_points.size(); ++i) {
    auto [from, to, time] = m_points[i];
    auto age = float(Clock::current().time - time) / _Time;
    if (_Blade == Vec3()) {
      Vec3 way =
          m_points[i ? i - 1 : 0].position - m_points[std::min<std::size_t>(i + 1, m_points.size() - 1)].position;
      Vec3 side = Cross(way, list.camera().SightAt(from)).Normalized() * Lerp(_Width / 2, 0, age);
      from -= side;
      to += side;
    }
    m_mesh.vertices.insert(m_mesh.vertices.end(), {from, to});
    m_mesh.uv.insert(m_mesh.uv.end(), {{age, 0}, {age, 1}});
    m_mesh.colors.insert(m_mesh.colors.end(), 2, Along(_Colors, age, kWhite));
    if (std::uint32_t k = i * 2) indices.insert(indices.end(), {k - 2, k - 1, k + 1, k - 2, k + 1, k});
  }
  m_mesh.Changed();
  DrawItem item = Item(m_mesh);
  item.place = {};
  item.shader = Shader::Find("Blended");
  list.Add(item);
}

}  // namespace rt
