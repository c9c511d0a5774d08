#pragma once

#include "runtime/scene/scene_object.h"

namespace rt {

// Something round that agents steer clear of while it is on. Once it has come to rest it is a hole in the ground, which
// paths lead round and moves stop at.
class NavObstacle : public Component {
  RT_CLASS(NavObstacle, Component)
 public:
  float _Radius = 0.5f;
  // Heroes can slip past, though the hole may close a narrow passage for paths.
  bool _LeavesGap = false;

  void OnEnable() override;
  void OnDisable() override;

 private:
  friend class NavCrowd;
  Vec3 m_restPlace;
  float m_restTime = 0;
};

}  // namespace rt
