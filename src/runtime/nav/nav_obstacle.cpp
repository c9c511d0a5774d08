/*
 * Keeps an obstacle in the current crowd's list while it is enabled, and restarts its rest time.
 */
#include "runtime/nav/nav_obstacle.h"

#include "runtime/nav/nav_crowd.h"

RT_DESCRIBE(rt::NavObstacle) {
  RT_EDITOR(_Radius);
}

namespace rt {

void NavObstacle::OnEnable() {
  m_restTime = 0;
  NavCrowd::current().obstacles.push_back(this);
}

void NavObstacle::OnDisable() {
  std::erase(NavCrowd::current().obstacles, this);
}

}  // namespace rt
