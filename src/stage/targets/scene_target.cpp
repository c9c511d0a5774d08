#include "stage/targets/scene_target.h"

#include "game/location/location_object.h"
#include "runtime/physics/collider.h"
#include "stage/game_item_object.h"

namespace rpg::gameobject {

void SceneTarget::Reset(SharedObject lo, GameItemObject* gio) {
  *this = {};
  auto* target = lo ? lo->behaviorAs<location::ITarget>() : nullptr;
  if (!target) return;
  m_target = {lo->behavior()->shared_from_this(), target};
  m_gio = gio ? gio : GameItemObject::GetByLOID(lo->loid());
  m_targetShift = {0, target->radius(), 0};
  m_lo = std::move(lo);
}

const std::string& SceneTarget::loid() const {
  static const std::string none;
  return m_lo ? m_lo->loid() : none;
}

float SceneTarget::radius() const {
  return m_target ? m_target->radius() : 0;
}

int SceneTarget::layer() const {
  return m_gio ? m_gio->object().layer() : 0;
}

bool SceneTarget::alive() const {
  return m_gio && m_target->alive();
}

bool SceneTarget::isGone() const {
  if (!alive() || !m_gio->object().activeInHierarchy()) return true;
  const auto* body = m_gio->Get<rt::Collider>();
  return body && !body->enabled();
}

rt::Vec3 SceneTarget::GetPosition() const {
  return m_lo ? m_lo->transform().position.asVector() : rt::Vec3();
}

}  // namespace rpg::gameobject
