// Target selection. These tasks run in parallel with all others, and only send their choice as events: the tree keeps
// it in "sceneTarget".

#include "ai/generic/operated_object.h"
#include "ai/tasks/creature_task.h"
#include "engine/components/trigger_actions.h"
#include "engine/space/game_object_nav_mesh_area_mask.h"
#include "engine/space/nav_mesh_helpers.h"
#include "game/game_utils.h"
#include "game/location/location_object.h"
#include "stage/targets/trigger_game_object_detector.h"

using namespace rt::tree;

namespace rpg::bt {

using gameobject::GameItemObject;
using vald::engine::TriggerDetector;

// Remembers who has hit the creature since the last tick.
class AttackerListener : public CreatureAction {
 public:
  void OnFirstStart() override {
    tree().Listen(TreeEvents::onDamage, this, [this](const rt::Value& argument) {
      if (std::shared_ptr<SceneTargetWrapper> attacker; argument.To(attacker) && attacker && attacker->alive())
        m_attacker = attacker->target;
    });
  }

 protected:
  SceneTarget TakeAttacker() { return std::exchange(m_attacker, {}); }
  bool IsAtMeleeDistance(const SceneTarget& target) {
    const CreatureHost::Stats own = host().stats();
    return game::GameUtils::IsAtMeleeDistance(here(), own.radius, target, own.meleeAttackDistance);
  }

 private:
  SceneTarget m_attacker;
};

// Keeps the target, switches to an attacker or to a nearer target, or gives up when no target has been near for a
// while.
class TargetManager : public AttackerListener {
 public:
  Bound<SharedSceneTarget> _SceneTarget;
  SharedObject _TargetDetector;  // empty: the tree's own object
  SharedBool _Ranged;
  SharedFloat _SightHeight;  // 0: shoots without line of sight
  SharedFloat _CalmFor;      // seconds from the tree's start in which the creature attacks only those who hit it
  Bound<SharedEnemyState> _State;

  void OnFirstStart() override {
    AttackerListener::OnFirstStart();
    m_sightHeight = *_SightHeight;
    m_triggerDetector = ObjectOrOwn(_TargetDetector).Get<TriggerDetector>();
    m_calmUntil = GameTime::gameTime() + double(*_CalmFor);
  }

  Status OnUpdate() override {
    // keeps the target alive: the handlers of events that are sent here may change the variable
    const std::shared_ptr<SceneTargetWrapper> held = *_SceneTarget;
    const SceneTarget& current = TargetOf(_SceneTarget);
    if (SceneTarget attacker = TakeAttacker(); IsProvokedBy(attacker, current) && SetTarget(attacker))
      return Status::Running;
    if (current.target() && !current) {
      m_secondsWithoutTarget = 0;
      tree().SendEvent(TreeEvents::clearTarget, held);
    } else if (*_State != EnemyState::Melee && *_State != EnemyState::RangedAttack &&
               (current || GameTime::gameTime() >= m_calmUntil)) {
      const SceneTarget nearest = GetNearestTarget();
      if (current) Reconsider(current, nearest);
      else if (nearest && SetTarget(nearest)) host().PlayAndSendSound(SoundType::BattleCry);
    }
    return Status::Running;
  }

 protected:
  virtual bool Accepts(const SceneTarget& target) = 0;
  virtual bool isHuntingInGroup() const { return false; }

  bool CanShoot(const SceneTarget& target) {
    return *_Ranged && Distance(here(), target.GetPosition()) < host().stats().rangedAttackDistance &&
           (m_sightHeight <= 0 || IsInLineOfSight(target, here() + rt::kUp * m_sightHeight));
  }
  bool MayLookForPath() {
    if (GameTime::gameTime() - m_lastPathCheckTime < 0.1) return false;
    m_lastPathCheckTime = GameTime::gameTime();
    return true;
  }
  bool CanWalkTo(rt::Vec3 place, std::uint32_t areas) {
    return rt::Navigation::FindPath(here(), place, areas, m_path) && m_path.status() == rt::NavPath::Status::Complete &&
           (!host().hasTargetDetector() ||
            NavMeshHelpers::GetPathLength(m_path) <= 2 * host().GetTargetDetectorRadius());
  }

 private:
  static constexpr float kSecondsToGiveUp = 5;  // seconds without a near target, after which the creature gives up

  // Whether the creature turns on its attacker. It never leaves a hero for another attacker.
  bool IsProvokedBy(const SceneTarget& attacker, const SceneTarget& current) {
    if (!attacker || attacker == current || *_State == EnemyState::Melee) return false;
    return !current || (current.lo()->behaviorType() != location::BehaviorType::Hero &&
                        Distance(here(), attacker.GetPosition()) < Distance(here(), current.GetPosition()));
  }

  // Switches to a nearer target, or gives up one that is lost. If the target is a thing within melee reach, the
  // creature attacks that first.
  void Reconsider(const SceneTarget& current, const SceneTarget& nearest) {
    const bool bitesThing = current.lo()->behaviorType() != location::BehaviorType::Hero && IsAtMeleeDistance(current);
    if (nearest && !(nearest == current) && !bitesThing && SetTarget(nearest)) return;
    if (*_State == EnemyState::Idle && SetTarget(current)) return;
    if (!m_triggerDetector) return;
    m_secondsWithoutTarget = nearest ? 0 : m_secondsWithoutTarget + GameTime::gameDeltaTime();
    if (m_secondsWithoutTarget < kSecondsToGiveUp) return;
    m_secondsWithoutTarget = 0;
    tree().SendEvent(isHuntingInGroup() ? TreeEvents::onTargetLost : TreeEvents::clearTarget, *_SceneTarget);
  }

  bool SetTarget(const SceneTarget& target) {
    if (!Accepts(target)) return false;
    const bool same = target == TargetOf(_SceneTarget);
    const rt::Value wrapper = same ? *_SceneTarget : std::make_shared<SceneTargetWrapper>(target);
    tree().SendEvent(TreeEvents::setTarget, wrapper);
    tree().SendEvent(TreeEvents::onTargetSelected, wrapper);
    m_secondsWithoutTarget = 0;
    return true;
  }

  // Uses the detector's own list: it also has targets that were dead when they entered, and have been revived since.
  SceneTarget GetNearestTarget() const {
    const GameItemObject* nearest = nullptr;
    if (!m_triggerDetector) return {};
    for (float minDistance = INFINITY; const auto& inside : m_triggerDetector->triggedGameObjects()) {
      const auto* candidate = inside ? inside->Get<GameItemObject>() : nullptr;
      if (!candidate || !candidate->sceneTarget()) continue;
      const float distance = (candidate->transform().position() - here()).LengthSquared();
      if (distance < minDistance) minDistance = distance, nearest = candidate;
    }
    return nearest ? nearest->sceneTarget() : SceneTarget();
  }

  rt::Ref<TriggerDetector> m_triggerDetector;
  float m_sightHeight = 0;
  float m_secondsWithoutTarget = 0;  // seconds for which no target has been near
  double m_lastPathCheckTime = 0, m_calmUntil = 0;
  rt::NavPath m_path;
};

template <class Manager>
static void DescribeManager(rt::ClassBuilder<Manager>& type) {
  type.editor("_SceneTarget", &Manager::_SceneTarget)
      .editor("_TargetDetector", &Manager::_TargetDetector)
      .editor("_Ranged", &Manager::_Ranged)
      .editor("_SightHeight", &Manager::_SightHeight)
      .editor("_CalmFor", &Manager::_CalmFor)
      .editor("_State", &Manager::_State);
}

class EnemyTargetManager : public TargetManager {
  RT_CLASS(EnemyTargetManager, Action)
 public:
  SharedBool _FearsLight;
  SharedText _EnemyGroupID;

 private:
  bool isHuntingInGroup() const override { return !_EnemyGroupID->empty(); }
  bool Accepts(const SceneTarget& target) override {
    if (CanShoot(target)) return true;
    const auto areas = *_FearsLight ? NavMeshAreas::enemyTargetMask() : NavMeshAreas::enemyWalkableMaskNoLight();
    // A train has no ground under it: the creature walks to a place beside it.
    if (target.lo()->behaviorType() == location::BehaviorType::iTrain) {
      rt::NavHit groundBeside;
      return MayLookForPath() &&
             rt::Navigation::FindGround(target.GetPosition(), 2 * target.radius(), areas, groundBeside) &&
             CanWalkTo(groundBeside.position, areas);
    }
    if (!GameObjectNavMeshAreaMask::CheckMask(target.loid(), areas) && !IsAtMeleeDistance(target)) return false;
    return MayLookForPath() && CanWalkTo(target.GetPosition(), areas);
  }
};
RT_DESCRIBE(rpg::bt::EnemyTargetManager) {
  DescribeManager(type);
  RT_EDITOR(_FearsLight, _EnemyGroupID);
}

class PetTargetManager : public TargetManager {
  RT_CLASS(PetTargetManager, Action)
  bool Accepts(const SceneTarget& target) override {
    return MayLookForPath() && (CanShoot(target) || CanWalkTo(target.GetPosition(), NavMeshAreas::petWalkableMask()));
  }
};
RT_DESCRIBE(rpg::bt::PetTargetManager) {
  DescribeManager(type);
}

// A creature without a target attacks whoever hits it from melee distance, even if no path leads there.
class EnemyOnDamageHandler : public AttackerListener {
  RT_CLASS(EnemyOnDamageHandler, Action)
 public:
  Bound<SharedSceneTarget> _SceneTarget;

  Status OnUpdate() override {
    const SceneTarget attacker = TakeAttacker();
    if (attacker.target() && !TargetOf(_SceneTarget) && IsAtMeleeDistance(attacker)) host().SetTarget(attacker);
    return Status::Running;
  }
};
RT_DESCRIBE(rpg::bt::EnemyOnDamageHandler) {
  RT_EDITOR(_SceneTarget);
}

// Selects the first target in a detector.
class SelectTarget : public vald::behaviortree::tasks::engine::Conditional_OperatedObject {
  RT_CLASS(SelectTarget, Conditional_OperatedObject)
 public:
  SharedSceneTarget _SceneTaget;
  SharedTransform _SceneTargetTransform;
  SharedObject _SceneTargetGameObject;
  SharedBool _CanSelectDead, _InWalkableZone;

  void OnLoad() override {
    TrackComponent(m_triggerDetector);
    Conditional_OperatedObject::OnLoad();
  }

  Status OnUpdate() override {
    if (!m_triggerDetector || (!_SceneTaget.isBound() && !_SceneTargetTransform.isBound())) return Status::Failure;
    for (const auto& inside : m_triggerDetector->triggedGameObjects()) {
      const auto* candidate = inside ? inside->Get<GameItemObject>() : nullptr;
      if (!IsCandidate(candidate, *_InWalkableZone)) continue;
      if (!candidate->sceneTarget() && !*_CanSelectDead) return Status::Failure;
      if (!(TargetOf(_SceneTaget) == candidate->sceneTarget()))
        _SceneTaget = std::make_shared<SceneTargetWrapper>(candidate->sceneTarget());
      _SceneTargetTransform = &inside->transform();
      _SceneTargetGameObject = inside;
      return Status::Success;
    }
    return Status::Failure;
  }

  // Whether the object can be a target, dead or alive.
  static bool IsCandidate(const GameItemObject* gio, bool inWalkableZone) {
    return gio && gio->sceneTarget().target() &&
           (!inWalkableZone || GameObjectNavMeshAreaMask::CheckMask(gio->loid(), NavMeshAreas::enemyWalkableMask()));
  }

 private:
  rt::Ref<TriggerDetector> m_triggerDetector;
};
RT_DESCRIBE(rpg::bt::SelectTarget) {
  RT_EDITOR(_SceneTaget, _SceneTargetTransform, _SceneTargetGameObject, _CanSelectDead, _InWalkableZone);
}

namespace tasks {

class HasAnyTarget : public vald::behaviortree::tasks::engine::Conditional_OperatedObject {
  RT_CLASS(HasAnyTarget, Conditional_OperatedObject)
 public:
  SharedBool _InWalkableZone;

  void OnLoad() override {
    TrackComponent(m_triggerDetector);
    Conditional_OperatedObject::OnLoad();
  }

  Status OnUpdate() override {
    return SuccessIf(
        m_triggerDetector && std::ranges::any_of(m_triggerDetector->triggedGameObjects(), [&](const auto& inside) {
          return inside && SelectTarget::IsCandidate(inside->template Get<GameItemObject>(), *_InWalkableZone);
        }));
  }

 private:
  rt::Ref<TriggerDetector> m_triggerDetector;
};
RT_DESCRIBE(rpg::bt::tasks::HasAnyTarget) {
  RT_EDITOR(_InWalkableZone);
}

// Like HasAnyTarget, but with the TriggerGameObjectDetector of the tree's own object.
class HasAnyTarget2 : public vald::behaviortree::tasks::engine::Conditional_OperatedObject {
  RT_CLASS(HasAnyTarget2, Conditional_OperatedObject)
 public:
  SharedBool _InWalkableZone;

  Status OnUpdate() override {
    const auto* detector = object().Get<gameobject::TriggerGameObjectDetector>();
    return SuccessIf(detector && std::ranges::any_of(detector->triggedGameObjects(), [&](const auto& inside) {
                       return SelectTarget::IsCandidate(inside.get(), *_InWalkableZone);
                     }));
  }
};
RT_DESCRIBE(rpg::bt::tasks::HasAnyTarget2) {
  RT_EDITOR(_InWalkableZone);
}

}  // namespace tasks
}  // namespace rpg::bt
