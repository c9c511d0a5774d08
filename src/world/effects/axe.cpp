#include "world/effects/axe.h"

#include "runtime/core/clock.h"
#include "runtime/scene/world.h"

RT_DESCRIBE(rpg::gameobject::Axe) {
  RT_EDITOR(_Speed, _ThrowSector, _ThrowDistance, _Damage);
}

namespace rpg::gameobject {

void Axe::Throw(rt::Vec3 fromPoint, const SceneTarget& target) {
  if (!target.target()) return rt::Destroy(&object());
  m_fromPoint = fromPoint;
  m_toPoint = target.GetPosition();
  m_toPoint.y = fromPoint.y;
  transform().SetForward(m_toPoint - m_fromPoint);
  m_flyTime = _Speed > 0 ? rt::Distance(m_fromPoint, m_toPoint) / _Speed : 0;
  m_thrown = true;
}

void Axe::OnUpdate() {
  if (m_destroy) return rt::Destroy(&object());
  if (!m_thrown) return;
  m_time += rt::Clock::current().delta();
  m_destroy = m_time >= m_flyTime;
  transform().SetPosition(m_destroy ? m_toPoint : rt::Lerp(m_fromPoint, m_toPoint, m_time / m_flyTime));
}

}  // namespace rpg::gameobject
