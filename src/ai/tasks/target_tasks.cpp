// Tasks that query or calculate something about a creature's target, its own health and the location.

#include "ai/tasks/creature_task.h"
#include "game/game.h"
#include "game/location/location.h"
#include "game/location/object_makers.h"
#include "game/location/targets.h"
#include "game/location/triggers.h"
#include "runtime/scene/world.h"
#include "runtime/tree/comparison.h"
#include "shell/app.h"
#include "stage/targets/damage.h"

using namespace rt::tree;

namespace rpg::bt {

class SetSharedSceneTarget : public Calculation {
  RT_CLASS(SetSharedSceneTarget, Calculation)
 public:
  SharedSceneTarget _SceneTaget, _SceneTagetValue;

  Status OnUpdate() override {
    _SceneTaget = *_SceneTagetValue;
    return Status::Success;
  }
};
RT_DESCRIBE(rpg::bt::SetSharedSceneTarget) {
  RT_EDITOR(_SceneTaget, _SceneTagetValue);
}

namespace tasks {

// --- Calculations

class ExtractSceneTarget : public Calculation {
  RT_CLASS(ExtractSceneTarget, Calculation)
 public:
  SharedGameItemObject _GameItemObject;
  SharedSceneTarget _Target;

  Status OnUpdate() override {
    if (!*_GameItemObject || !(*_GameItemObject)->sceneTarget().target()) return Status::Failure;
    _Target = std::make_shared<SceneTargetWrapper>((*_GameItemObject)->sceneTarget());
    return Status::Success;
  }
};
RT_DESCRIBE(rpg::bt::tasks::ExtractSceneTarget) {
  RT_EDITOR(_GameItemObject, _Target);
}

// Finds the living creature that has summoned this one.
class FindMaker : public Conditional {
  RT_CLASS(FindMaker, Conditional)
 public:
  SharedObject _Maker;

  Status OnUpdate() override {
    const auto* known = *_Maker ? (*_Maker)->Get<CreatureHost>() : nullptr;
    if (known && known->sceneTarget().alive()) return Status::Success;
    const auto* own = object().Get<gameobject::GameItemObject>();
    for (CreatureHost* other : rt::World::current().All<CreatureHost>())
      if (own && other->sceneTarget().alive() && location::IsMadeBy(other->loid(), own->loid())) {
        _Maker = &other->object();
        return Status::Success;
      }
    return Status::Failure;
  }
};
RT_DESCRIBE(rpg::bt::tasks::FindMaker) {
  RT_EDITOR(_Maker);
}

// Finds the furthest hero within reach of the creature's ranged attack, if the gap between their bodies is more than
// `_Distance`.
class FindWhoKeepsAway : public CreatureConditional {
  RT_CLASS(FindWhoKeepsAway, Conditional)
 public:
  SharedFloat _Distance;
  SharedSceneTarget _Found;

  Status OnUpdate() override {
    const AttackerParams reach = GetAttackerParams(object(), true);
    SceneTarget furthest;
    for (float gap = *_Distance; const auto& hero : App::game()->heroes()) {
      const auto* figure = gameobject::GameItemObject::GetByLOID(hero->instanceID());
      if (!figure || figure->sceneTarget().isGone()) continue;  // a hero whose player is still loading is hidden
      const float own = GapTo(figure->sceneTarget(), reach.radius);
      if (own > gap && reach.Reaches(own)) gap = own, furthest = figure->sceneTarget();
    }
    if (furthest) _Found = std::make_shared<SceneTargetWrapper>(furthest);
    return SuccessIf(bool(furthest));
  }
};
RT_DESCRIBE(rpg::bt::tasks::FindWhoKeepsAway) {
  RT_EDITOR(_Distance, _Found);
}

class GetSceneTargetPosition : public Calculation {
  RT_CLASS(GetSceneTargetPosition, Calculation)
 public:
  SharedSceneTarget _Target;
  SharedVector _StorePosition;

  Status OnUpdate() override {
    if (TargetOf(_Target).target()) _StorePosition = TargetOf(_Target).GetPosition();
    return Status::Success;
  }
};
RT_DESCRIBE(rpg::bt::tasks::GetSceneTargetPosition) {
  RT_EDITOR(_Target, _StorePosition);
}

class GetSceneTargetDistance : public Calculation {
  RT_CLASS(GetSceneTargetDistance, Calculation)
 public:
  SharedSceneTarget _Target;
  SharedFloat _StoreDistance;

  Status OnUpdate() override {
    if (!TargetOf(_Target).target()) return Status::Failure;
    _StoreDistance = Distance(transform().position(), TargetOf(_Target).GetPosition());
    return Status::Success;
  }
};
RT_DESCRIBE(rpg::bt::tasks::GetSceneTargetDistance) {
  RT_EDITOR(_Target, _StoreDistance);
}

class GetDirectionToST : public Calculation {
  RT_CLASS(GetDirectionToST, Calculation)
 public:
  SharedSceneTarget _Target;
  SharedBool _Horizontal;
  SharedVector _StoreDirection;

  Status OnUpdate() override {
    if (!TargetOf(_Target).target()) return Status::Success;
    rt::Vec3 line = TargetOf(_Target).GetPosition() - transform().position();
    if (*_Horizontal) line.y = 0;
    _StoreDirection = line.Normalized();
    return Status::Success;
  }
};
RT_DESCRIBE(rpg::bt::tasks::GetDirectionToST) {
  RT_EDITOR(_Target, _Horizontal, _StoreDirection);
}

class GetAliveEnemiesCount : public Calculation {
  RT_CLASS(GetAliveEnemiesCount, Calculation)
 public:
  SharedEnemyList _Enemies;
  SharedInt _AliveCount;

  Status OnUpdate() override {
    _AliveCount = int(std::ranges::count_if(*_Enemies, [](const auto& one) { return one && one->alive(); }));
    return Status::Success;
  }
};
RT_DESCRIBE(rpg::bt::tasks::GetAliveEnemiesCount) {
  RT_EDITOR(_Enemies, _AliveCount);
}

// Counts the living creatures of the location that aren't stationary.
class GetTotalEnemiesCount : public Calculation {
  RT_CLASS(GetTotalEnemiesCount, Calculation)
 public:
  SharedInt _AliveCount;

  Status OnUpdate() override {
    _AliveCount = GameHelpers::GetTotalEnemies();
    return Status::Success;
  }
};
RT_DESCRIBE(rpg::bt::tasks::GetTotalEnemiesCount) {
  RT_EDITOR(_AliveCount);
}

// --- Conditions

// Compares the health as a share of full health: "EnemyCompareHealth < 0.5".
class EnemyCompareHealth : public Conditional {
  RT_CLASS(EnemyCompareHealth, Conditional)
 public:
  Comparison _Operation = Comparison::Less;
  SharedFloat _CompareTo;

  Status OnUpdate() override {
    const auto* host = object().Get<CreatureHost>();
    const location::Creature* own = host ? host->record() : nullptr;
    return SuccessIf(own && Holds(own->health() / own->maxHealth(), _Operation, *_CompareTo));
  }
};
RT_DESCRIBE(rpg::bt::tasks::EnemyCompareHealth) {
  RT_EDITOR(_Operation, _CompareTo);
}

class IsTargetAlive : public Conditional {
  RT_CLASS(IsTargetAlive, Conditional)
 public:
  SharedSceneTarget _Target;

  Status OnUpdate() override { return SuccessIf(TargetOf(_Target).alive()); }
};
RT_DESCRIBE(rpg::bt::tasks::IsTargetAlive) {
  RT_EDITOR(_Target);
}

class IsTargetAtDistance : public CreatureConditional {
  RT_CLASS(IsTargetAtDistance, Conditional)
 public:
  SharedSceneTarget _Target;
  SharedFloat _Distance;  // the largest gap between the two bodies

  void OnLoad() override { m_radius = GetAttackerParams(object(), false).radius; }
  Status OnUpdate() override {
    return SuccessIf(TargetOf(_Target) && GapTo(TargetOf(_Target), m_radius) <= *_Distance);
  }

 private:
  float m_radius = 0;
};
RT_DESCRIBE(rpg::bt::tasks::IsTargetAtDistance) {
  RT_EDITOR(_Target, _Distance);
}

// A creature that is running comes nearer before it attacks, to half of its melee reach. Otherwise the target could
// always escape by stepping back.
class IsTargetAtAttackDistance : public CreatureConditional {
  RT_CLASS(IsTargetAtAttackDistance, Conditional)
 public:
  SharedSceneTarget _Target;
  SharedBool _Ranged;
  SharedFloat _DistanceMultiplier = 1;

  void OnFirstStart() override {
    m_ranged = *_Ranged;
    m_attackParams = GetAttackerParams(object(), m_ranged);
    m_attackParams.minDistance *= *_DistanceMultiplier;
    m_attackParams.maxDistance *= *_DistanceMultiplier;
  }

  Status OnUpdate() override {
    AttackerParams reach = m_attackParams;
    if (!m_ranged && IsPlayingState(Names::RunHash)) reach.maxDistance /= 2;
    return SuccessIf(TargetOf(_Target) && reach.Reaches(GapTo(TargetOf(_Target), reach.radius)));
  }

 private:
  AttackerParams m_attackParams;
  bool m_ranged = false;
};
RT_DESCRIBE(rpg::bt::tasks::IsTargetAtAttackDistance) {
  RT_EDITOR(_Target, _Ranged, _DistanceMultiplier);
}

class IsTargetInLineOfSight : public CreatureConditional {
  RT_CLASS(IsTargetInLineOfSight, Conditional)
 public:
  SharedSceneTarget _Target;
  SharedFloat _SightHeight;  // 0: the creature always sees its target
  SharedBool _Deep, _IgnoreEnemies, _IgnoreHPs;

  Status OnUpdate() override {
    if (!*_Target || *_SightHeight <= 0) return SuccessIf(*_Target != nullptr);
    const SceneTarget& target = TargetOf(_Target);
    const rt::Vec3 eye = here() + rt::kUp * *_SightHeight;
    if (!target.target()) return Status::Failure;
    return SuccessIf(*_Deep ? IsInLineOfSightDeep(target, eye, host().loid(), *_IgnoreEnemies, *_IgnoreHPs)
                            : IsInLineOfSight(target, eye));
  }
};
RT_DESCRIBE(rpg::bt::tasks::IsTargetInLineOfSight) {
  RT_EDITOR(_Target, _SightHeight, _Deep, _IgnoreEnemies, _IgnoreHPs);
}

using SharedDifficulty = Shared<game::GameDifficulty>;
static const RegisteredKind<SharedDifficulty> s_difficulty("GameDifficulty");

class IsDifficulty : public Conditional {
  RT_CLASS(IsDifficulty, Conditional)
 public:
  SharedDifficulty _Difficulty;

  Status OnUpdate() override { return SuccessIf(App::game()->difficulty() == *_Difficulty); }
};
RT_DESCRIBE(rpg::bt::tasks::IsDifficulty) {
  RT_EDITOR(_Difficulty);
}

static bool InTrigger(std::string_view triggerLoid, std::string_view loid) {
  if (!App::game()->onLocation()) return false;  // the location is being left
  const auto* trigger = App::game()->location()->GetBehavior<location::Interactable_Trigger>(triggerLoid);
  return trigger && trigger->InTrigger(loid);
}

class IsLocationObjectInTrigger : public Conditional {
  RT_CLASS(IsLocationObjectInTrigger, Conditional)
 public:
  SharedText _TriggerLOID;
  SharedText _LOID;  // "hero": any hero

  Status OnUpdate() override {
    if (*_LOID != "hero") return SuccessIf(InTrigger(*_TriggerLOID, *_LOID));
    return SuccessIf(std::ranges::any_of(
        App::game()->heroes(), [&](const auto& hero) { return InTrigger(*_TriggerLOID, hero->instanceID()); }));
  }
};
RT_DESCRIBE(rpg::bt::tasks::IsLocationObjectInTrigger) {
  RT_EDITOR(_TriggerLOID, _LOID);
}

class IsTargetInTrigger : public Conditional {
  RT_CLASS(IsTargetInTrigger, Conditional)
 public:
  SharedText _TriggerLOID;
  SharedSceneTarget _Target;

  Status OnUpdate() override {
    return SuccessIf(TargetOf(_Target).alive() && InTrigger(*_TriggerLOID, TargetOf(_Target).loid()));
  }
};
RT_DESCRIBE(rpg::bt::tasks::IsTargetInTrigger) {
  RT_EDITOR(_TriggerLOID, _Target);
}

enum class Composition { Any };
RT_ENUM(Composition, Any)
using SharedComposition = Shared<Composition>;
static const RegisteredKind<SharedComposition> s_composition("Composition");

class IsLocationObjectsInTrigger : public Conditional {
  RT_CLASS(IsLocationObjectsInTrigger, Conditional)
 public:
  SharedText _TriggerLOID;
  SharedStringList _LOIDs;
  SharedComposition _Composition;

  Status OnUpdate() override {
    return SuccessIf(*_Composition == Composition::Any && std::ranges::any_of(*_LOIDs, [&](const std::string& loid) {
      return InTrigger(*_TriggerLOID, loid);
    }));
  }
};
RT_DESCRIBE(rpg::bt::tasks::IsLocationObjectsInTrigger) {
  RT_EDITOR(_TriggerLOID, _LOIDs, _Composition);
}

}  // namespace tasks
}  // namespace rpg::bt
