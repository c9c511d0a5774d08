#pragma once

#include "characters/hero/parts/hero_part.h"

namespace rpg::gameobject {

bool IsFoe(const SceneTarget& target);  // a creature: spikes aren't fought

// What a hero could hit, and what it is after.
class HeroTargets : public HeroPart {
 public:
  using HeroPart::HeroPart;

  SceneTarget autoTarget;

  void Init();
  void ForgetTheDead();
  void NoteFoe(const SceneTarget& target);  // it strikes at the hero, or he at it

  // Of those in the melee trigger
  const std::vector<SceneTarget>& near() const { return m_targets; }
  bool HasEnemyTarget() const;
  const SceneTarget& lastFoe() const { return m_lastFoe; }
  const SceneTarget& dazed() const { return m_dazed; }  // a boss whom he has come near as it reeled

  // Enemies before what can be smashed, and that before the rest; among equals the one most in front.
  SceneTarget GetTarget(std::span<const SceneTarget> targets, bool checkMeleeDistance) const;

  bool AtMeleeDistance(const SceneTarget& target) const { return InReach(target, 1); }
  bool AtMeleeStartDistance(const SceneTarget& target) const { return InReach(target, 0.7f); }

 private:
  void AddTarget(const SceneTarget& target);
  bool InReach(const SceneTarget& target, float shareOfReach) const;
  float Weight(const SceneTarget& target) const;

  std::vector<SceneTarget> m_targets;
  SceneTarget m_lastFoe, m_dazed;
};

}  // namespace rpg::gameobject
