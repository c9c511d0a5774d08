#pragma once

#include <string_view>
#include <vector>

#include "stage/targets/damage.h"

namespace rpg::gameobject {

using GameHelpers::SendHit;

// The targets that have entered a volume, in that order, each with the time since its last hit. A target that leaves
// keeps its timer running, so stepping out and in again brings no early hit.
class TimedTargets {
 public:
  struct Target {
    SceneTarget target;
    float time = 0;  // seconds since the target's last hit
    bool inTrigger = true;
  };

  // Ignores targets that aren't alive. A new target's timer starts at `time`.
  void Enter(const SceneTarget& target, float time = 0);
  void Exit(const SceneTarget& target);
  void SetTimes(float time);
  // Removes the dead and the hidden. A trigger reports no exit for a target that is hidden, so that would stay listed;
  // when it is shown again, it enters anew. When the volume itself is hidden, call Clear.
  void RemoveGone();
  void Clear() { m_targets.clear(); }

  const std::vector<Target>& all() const { return m_targets; }
  const Target* Find(std::string_view loid) const;

  // Removes the dead and the hidden, then calls `hit` for each target that is inside and whose timer has reached
  // `interval`. Those timers restart at `restart`.
  template <class Hit>
  void HitDueTargets(float dt, float interval, Hit hit, float restart = 0) {
    RemoveGone();
    for (Target& entry : m_targets) {
      entry.time += dt;
      if (!entry.inTrigger || entry.time < interval) continue;
      hit(entry.target);
      entry.time = restart;
    }
  }

 private:
  std::vector<Target> m_targets;
};

}  // namespace rpg::gameobject
