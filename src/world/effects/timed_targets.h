#pragma once

#include <string_view>
#include <vector>

#include "stage/targets/damage.h"

namespace rpg::gameobject {

using GameHelpers::SendHit;

// Who has been inside a volume, in the order of their coming, and how long ago each was hit. Leaving doesn't stop a
// target's clock or reset it, so stepping out and in again brings no early hit.
class TimedTargets {
 public:
  struct Target {
    SceneTarget target;
    float time = 0;  // seconds since its last hit
    bool inTrigger = true;
  };

  // What isn't alive doesn't enter. A newcomer's clock starts at `time`.
  void Enter(const SceneTarget& target, float time = 0);
  void Exit(const SceneTarget& target);
  void SetTimes(float time);
  // Triggers tell of no exit while either side is switched off, and of a new entry afterwards. So the hidden are
  // forgotten with the dead, and all when the volume itself is hidden.
  void RemoveGone();
  void Clear() { m_targets.clear(); }

  const std::vector<Target>& all() const { return m_targets; }
  const Target* Find(std::string_view loid) const;

  // Forgets who is gone, and calls `hit` for each that is inside and due. Its clock then starts again at `restart`.
  template <class Hit>
  void Step(float dt, float interval, Hit hit, float restart = 0) {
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
