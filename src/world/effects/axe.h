#pragma once

#include "runtime/scene/component.h"
#include "stage/targets/scene_target.h"

namespace rpg::gameobject {

// A thrown axe, on this peer only. It flies horizontally to where its target stood, and is destroyed there. The thrower
// deals the damage.
class Axe : public rt::Component {
  RT_CLASS(Axe, rt::Component)
 public:
  float _Speed = 5;  // units a second
  // Read by the thrower
  float _ThrowSector = 30, _ThrowDistance = 20;
  int _Damage = 50;

  void Throw(rt::Vec3 fromPoint, const SceneTarget& target);

  void OnUpdate() override;

 private:
  rt::Vec3 m_fromPoint, m_toPoint;
  float m_flyTime = 1, m_time = 0;
  bool m_thrown = false, m_destroy = false;
};

}  // namespace rpg::gameobject
