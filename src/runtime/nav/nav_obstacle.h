#pragma once

#include "runtime/scene/scene_object.h"

namespace rt {

// A round obstacle that agents avoid while it is enabled. While it is stationary it also cuts a hole into the ground,
// which paths lead around and moves stop at.
class NavObstacle : public Component {
  RT_CLASS(NavObstacle, Component)
 public:
  float _Radius = 0.5f;

  void OnEnable() override;
  void OnDisable() override;

 private:
  friend class NavCrowd;
  Vec3 m_restPosition;
  float m_restTime = 0;
};

}  // namespace rt
