/*
 * Keeps one entry for each target that has entered. Enter adds an entry or marks it as inside
 * again, Exit only clears that mark, and entries disappear through RemoveGone or Clear.
 */
#include "world/effects/timed_targets.h"

namespace rpg::gameobject {

void TimedTargets::Enter(const SceneTarget& target, float time) {
  if (!target) return;
  auto known = std::ranges::find(m_targets, target, &Target::target);
  if (known == m_targets.end()) m_targets.push_back({target, time});
  else known->inTrigger = true;
}

void TimedTargets::Exit(const SceneTarget& target) {
  auto known = std::ranges::find(m_targets, target, &Target::target);
  if (known != m_targets.end()) known->inTrigger = false;
}

void TimedTargets::SetTimes(float time) {
  for (Target& entry : m_targets) entry.time = time;
}

void TimedTargets::RemoveGone() {
  std::erase_if(m_targets, [](const Target& entry) { return entry.target.isGone(); });
}

// The pointer leads into the vector, so use it at once: a later Enter or RemoveGone may move or
// erase the entry.
const TimedTargets::Target* TimedTargets::Find(std::string_view loid) const {
  auto found = std::ranges::find_if(m_targets, [&](const Target& entry) { return entry.target.loid() == loid; });
  return found == m_targets.end() ? nullptr : &*found;
}

}  // namespace rpg::gameobject
