#pragma once

#include "characters/hero/parts/hero_part.h"

namespace rpg::gameobject {

bool IsFoe(const SceneTarget& target);  // an enemy creature; spikes and other hazards don't count

// The targets that a hero could hit, and the one that it is attacking.
class HeroTargets : public HeroPart {
 public:
  using HeroPart::HeroPart;

  SceneTarget autoTarget;

  void Init();
  void ForgetDeadTargets();
  void NoteFoe(const SceneTarget& target);  // call it when this target attacks the hero, or the hero attacks it

  // Targets in the melee trigger
  const std::vector<SceneTarget>& targetsInMeleeRange() const { return m_targets; }
  bool HasEnemyTarget() const;
  const SceneTarget& lastFoe() const { return m_lastFoe; }
  const SceneTarget& stunnedBoss() const { return m_stunnedBoss; }  // a stunned boss whom the hero has come near

  // The best target: enemies first, then things that can be smashed, then the rest; of equal ones, the one most in
  // front.
  SceneTarget GetTarget(std::span<const SceneTarget> targets, bool checkMeleeDistance) const;

  bool AtMeleeDistance(const SceneTarget& target) const { return IsInReach(target, 1); }
  bool AtMeleeStartDistance(const SceneTarget& target) const { return IsInReach(target, 0.7f); }

 private:
  void AddTarget(const SceneTarget& target);
  bool IsInReach(const SceneTarget& target, float reachFactor) const;
  float Weight(const SceneTarget& target) const;

  std::vector<SceneTarget> m_targets;
  SceneTarget m_lastFoe, m_stunnedBoss;
};

}  // namespace rpg::gameobject
