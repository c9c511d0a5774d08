#pragma once

#include "runtime/scene/scene_object.h"

namespace rt {

// Something round that agents steer clear of while it is on. It makes no hole in the mesh: paths know nothing of it.
class NavObstacle : public Component {
  RT_CLASS(NavObstacle, Component)
 public:
  float _Radius = 0.5f;

  void OnEnable() override;
  void OnDisable() override;
};

}  // namespace rt
