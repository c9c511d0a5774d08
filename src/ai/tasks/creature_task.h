#pragma once

#include "ai/generic/variables.h"
#include "characters/creatures/creature_host.h"
#include "characters/creatures/enemy_animation_names.h"
#include "characters/creatures/tree_events.h"
#include "engine/animation/animator_state.h"
#include "foundation/game_time.h"
#include "foundation/random.h"
#include "runtime/anim/animator.h"
#include "runtime/nav/nav_agent.h"
#include "runtime/tree/behavior_tree.h"
#include "runtime/tree/task.h"
#include "stage/helpers.h"

namespace rpg::bt {

using gameobject::CreatureHost;
using gameobject::SceneTarget;
using vald::GameTime;
using vald::behaviortree::SharedDouble;
using vald::behaviortree::SharedStringList;
using vald::math::Random;
using SoundType = gameobject::EnemySounds::SoundType;
namespace Names = EnemyAnimationNames;

// The common base of the tasks that control a creature's body. A task that needs a component which the object lacks
// fails, with a log line.
template <class Kind>
class CreatureTask : public Kind {
 protected:
  CreatureHost& host() { return FindRequired(m_host); }
  rt::NavAgent& agent() { return FindRequired(m_agent); }
  bool alive() { return host().sceneTarget().alive(); }
  rt::Vec3 here() const { return this->transform().position(); }
  rt::Vec3 DirectionTo(const SceneTarget& target) const { return Helpers::GetDir3(here(), target.GetPosition()); }
  float AngleTo(const SceneTarget& target) const {
    return DegreesBetween(this->transform().forward(), DirectionTo(target));
  }
  // The horizontal gap between the two bodies: their radii are subtracted.
  float GapTo(const SceneTarget& target, float ownRadius) const {
    return Helpers::GetDist2(here(), target.GetPosition()) - target.radius() - ownRadius;
  }

  void Play(rt::NameHash state) { AnimatorState::SetState(Find(m_animator), state, true); }  // on all peers
  bool IsPlayingState(rt::NameHash state) { return AnimatorState::GetStateHash(Find(m_animator)) == state; }
  void Halt() {
    if (Find(m_agent)) m_agent->ResetPath();
  }
  void Turn(const SceneTarget& target, float degreesPerSecond) {
    float radians = degreesPerSecond * rt::kToRadians * GameTime::gameDeltaTime();
    this->transform().SetForward(RotateTowards(this->transform().forward(), DirectionTo(target), radians, 0));
  }
  // Calls `handler` at each animation event of that name, for as long as the tree runs.
  void OnAnimationEvent(std::string_view name, std::function<void()> handler) {
    this->tree().Listen(TreeEvents::onAnimationEvent, this, [name, handler](const rt::Value& eventName) {
      if (eventName.text() == name) handler();
    });
  }

 private:
  template <class T>
  T* Find(rt::Ref<T>& part) {
    if (!part) part = this->object().template Get<T>();
    return part.get();
  }
  template <class T>
  T& FindRequired(rt::Ref<T>& part) {
    if (!Find(part)) throw std::runtime_error(this->object().name() + " has no " + T::StaticType().name);
    return *part;
  }

  rt::Ref<CreatureHost> m_host;
  rt::Ref<rt::NavAgent> m_agent;
  rt::Ref<rt::Animator> m_animator;
};

using CreatureAction = CreatureTask<rt::tree::Action>;
using CreatureConditional = CreatureTask<rt::tree::Conditional>;

// The range of an object's attack. Distances are gaps between bodies; with minDistance 0 there is no minimum.
struct AttackerParams {
  float radius = 0, minDistance = 0, maxDistance = 0, attackInterval = 0;

  bool Reaches(float gap) const { return gap <= maxDistance && !(minDistance > 0 && gap < minDistance); }
};
// All 0 if the object has no CreatureHost.
AttackerParams GetAttackerParams(const rt::SceneObject& object, bool ranged);

// Whether the first solid thing on the line from `eye` to the target is the target itself. From an eye below a height
// of 1, the line is horizontal.
bool IsInLineOfSight(const SceneTarget& target, rt::Vec3 eye);
// Like IsInLineOfSight, but looks past the creature itself and, if wanted, past enemies and destructible things. Also
// true if nothing at all is on the line.
bool IsInLineOfSightDeep(const SceneTarget& target, rt::Vec3 eye, std::string_view selfLoid, bool ignoreEnemies,
                         bool ignoreHPs);

}  // namespace rpg::bt
