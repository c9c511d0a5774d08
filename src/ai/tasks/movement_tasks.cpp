// Tasks that move and turn a creature's body.

#include "ai/generic/list_tasks.h"
#include "ai/tasks/creature_task.h"
#include "ai/tasks/find_flee_point.h"
#include "engine/load_balancing.h"
#include "engine/space/game_object_nav_mesh_area_mask.h"

using namespace rt::tree;

namespace rpg::bt {

using rt::Vec3;
using vald::behaviortree::tasks::engine::helpers::SelectFromGameObjectList;

// Chases the target that the creature had when the task started, even if the target has died since. Fails if no path
// leads there, and when it reaches the end of its path.
class MoveToTarget : public CreatureAction {
  RT_CLASS(MoveToTarget, Action)
 public:
  Bound<SharedSceneTarget> _SceneTarget;

  void OnLoad() override { m_loadBalancing.emplace(LoadBalancing::enemySetDestination()); }

  void OnStart() override {
    m_target = TargetOf(_SceneTarget);
    if (!m_target.target()) return;
    m_onPath = false;
    Play(Names::RunHash);
    m_loadBalancing->ForceRunThisFrame();
  }

  Status OnUpdate() override {
    if (!m_target.target() || (m_onPath && !agent().isPathPending() && agent().remainingDistance() < 0.05f))
      return Status::Failure;
    if (!m_loadBalancing->needRunThisFrame()) return Status::Running;
    // Also tries the target's edge: a wide obstacle has no navigation mesh under its middle.
    const Vec3 middle = m_target.GetPosition(), rim = middle + (here() - middle).Normalized() * m_target.radius();
    if (!agent().FindPath(middle, m_path) && !agent().FindPath(rim, m_path)) return Status::Failure;
    agent().SetPath(m_path);
    m_onPath = true;
    return Status::Running;
  }

  void OnEnd() override { Halt(); }

 private:
  SceneTarget m_target;
  rt::NavPath m_path;
  bool m_onPath = false;
  std::optional<LoadBalancing::Instance> m_loadBalancing;
};
RT_DESCRIBE(rpg::bt::MoveToTarget) {
  RT_EDITOR(_SceneTarget);
}

// The creature steps back from its target, as far as there is ground.
class EnemyStepBack : public CreatureAction {
  RT_CLASS(EnemyStepBack, Action)
 public:
  Bound<SharedSceneTarget> _SceneTarget;
  SharedFloat _Distance, _Speed;

  void OnStart() override {
    Halt();
    m_movedDistance = 0;
    Play(Names::RunHash);
  }

  Status OnUpdate() override {
    const float step = *_Speed * GameTime::gameDeltaTime();
    Vec3 away = here() - TargetOf(_SceneTarget).GetPosition();
    away.y = 0;
    agent().Move(away.Normalized() * step);
    m_movedDistance += step;
    return m_movedDistance < *_Distance ? Status::Running : Status::Success;
  }

 private:
  float m_movedDistance = 0;
};
RT_DESCRIBE(rpg::bt::EnemyStepBack) {
  RT_EDITOR(_SceneTarget, _Distance, _Speed);
}

// A jump along a parabola. If _Height isn't above both ends, it is a straight glide; with neither speed nor duration,
// it is over at once.
class ParabolicMove : public CreatureAction {
  RT_CLASS(ParabolicMove, Action)
 public:
  Bound<SharedObject> _DestinationPoint;
  SharedFloat _Speed;     // horizontal, in metres a second
  SharedFloat _Duration;  // seconds; 0: follows from _Speed
  SharedFloat _Height;    // height of the jump's top, in world coordinates
  SharedObject _MoveParticles;

  void OnStart() override {
    m_startPos = here();
    m_destinationPos = *_DestinationPoint ? (*_DestinationPoint)->transform().position() : m_startPos;
    m_duration = *_Duration;
    if (m_duration <= 0 && *_Speed > 0) m_duration = Helpers::GetDist2(m_startPos, m_destinationPos) / *_Speed;
    m_time = m_g = m_startVelocityY = 0;
    const float h1 = *_Height - m_startPos.y, h2 = *_Height - m_destinationPos.y;
    if (m_duration > 0 && h1 > 0 && h2 > 0) {
      const float top = CalcT1(m_duration, h1, h2);
      m_g = -2 * h1 / (top * top);
      m_startVelocityY = -m_g * top;
    } else if (m_duration > 0) m_startVelocityY = (h1 - h2) / m_duration;
    // Disables the agent, which would keep the creature on the ground.
    if (host().agent()) agent().SetEnabled(false);
    host().SendParticlesEvent(_MoveParticles->get(), true);
  }

  Status OnUpdate() override {
    m_time += GameTime::gameDeltaTime();
    Vec3 place = m_destinationPos;
    if (m_time < m_duration) {
      place = Lerp(m_startPos, m_destinationPos, m_time / m_duration);
      place.y = m_startPos.y + m_startVelocityY * m_time + 0.5f * m_g * m_time * m_time;
    }
    transform().SetPosition(place);
    return m_time < m_duration ? Status::Running : Status::Success;
  }

  void OnEnd() override {
    if (host().agent()) agent().SetEnabled(true);
    host().SendParticlesEvent(_MoveParticles->get(), false);
  }

 private:
  // Returns the time at which the top is reached. The top lies h1 above the start and h2 above the end.
  static float CalcT1(float t, float h1, float h2) {
    return std::abs(h1 - h2) > 0.1f ? (2 * h1 * t - 2 * t * std::sqrt(h1 * h2)) / (2 * (h1 - h2)) : t / 2;
  }

  Vec3 m_startPos, m_destinationPos;
  float m_startVelocityY = 0, m_g = 0, m_duration = 0, m_time = 0;
};
RT_DESCRIBE(rpg::bt::ParabolicMove) {
  RT_EDITOR(_DestinationPoint, _Speed, _Duration, _Height, _MoveParticles);
}

// Walks from point to point, with a pause at each. Fails if there is no next point.
class Stroll : public CreatureAction {
 public:
  void OnStart() override { m_state = State::SelectPoint; }

 protected:
  virtual std::optional<Vec3> SelectPoint() = 0;

  Status ContinueStroll(float minIdleTime, float maxIdleTime) {
    if (m_state == State::SelectPoint) {
      std::optional<Vec3> goal = SelectPoint();
      if (!goal) return Status::Failure;
      agent().SetDestination(*goal);
      Play(Names::RunHash);
      m_state = State::Move;
    } else if (m_state == State::Move) {
      if (agent().isPathPending() || (agent().hasPath() && agent().remainingDistance() >= 0.3f)) return Status::Running;
      Halt();
      m_idleTimeLeft = Random::Default.Next(minIdleTime, maxIdleTime);
      m_state = m_idleTimeLeft > 0 ? State::Idle : State::SelectPoint;
      if (m_state == State::Idle) Play(Names::IdleHash);
    } else if ((m_idleTimeLeft -= GameTime::gameDeltaTime()) <= 0) m_state = State::SelectPoint;
    return Status::Running;
  }

 private:
  enum class State { SelectPoint, Move, Idle };
  State m_state = State::SelectPoint;
  float m_idleTimeLeft = 0;
};

// Patrols along _Points, and begins next to the nearest one.
class EnemyPatrol : public Stroll {
  RT_CLASS(EnemyPatrol, Action)
 public:
  SharedInt _Mode;
  SharedObjects _Points;
  SharedFloat _MinIdleTime, _MaxIdleTime;

  void OnStart() override {
    Stroll::OnStart();
    m_currentIndex = -1;
  }
  Status OnUpdate() override { return ContinueStroll(*_MinIdleTime, *_MaxIdleTime); }

 private:
  std::optional<Vec3> SelectPoint() override {
    const Objects& points = *_Points;
    auto distance = [&](const auto& point) {
      return point ? Distance(here(), point->transform().position()) : INFINITY;
    };
    if (m_currentIndex == -1) m_currentIndex = int(std::ranges::min_element(points, {}, distance) - points.begin());
    m_currentIndex =
        SelectFromGameObjectList::SelectIndex(m_currentIndex, SelectFromGameObjectList::Mode(*_Mode), points);
    if (m_currentIndex == -1 || !points[std::size_t(m_currentIndex)]) return {};
    return points[std::size_t(m_currentIndex)]->transform().position();
  }

  int m_currentIndex = -1;
};
RT_DESCRIBE(rpg::bt::EnemyPatrol) {
  RT_EDITOR(_Mode, _Points, _MinIdleTime, _MaxIdleTime);
}

// An idle pet walks round its owner, or to random places ahead of the owner.
class SkillPetIdleMove : public Stroll {
  RT_CLASS(SkillPetIdleMove, Action)
 public:
  using Mode = PetIdleMode;

  SkillPetIdleMoveMode _Mode;
  SharedGameItemObject _PetOwner;
  SharedFloat _MinIdleTime, _MaxIdleTime;

  Status OnUpdate() override { return ContinueStroll(*_MinIdleTime, *_MaxIdleTime); }

 private:
  std::optional<Vec3> SelectPoint() override {
    if (!*_PetOwner) return {};
    const rt::Transform& owner = (*_PetOwner)->transform();
    const Vec3 direction = *_Mode == Mode::Round
                               ? rt::Quat::Euler(0, m_roundPrevAngle += 60, 0) * rt::kForward
                               : rt::Quat::Euler(0, Random::Default.NextSym(60.0f), 0) * owner.forward();
    rt::NavHit hit;
    if (!rt::Navigation::FindGround(owner.position() + direction * 3, 1, NavMeshAreas::petWalkableMask(), hit))
      return {};
    return hit.position;
  }

  float m_roundPrevAngle = 0;
};
RT_DESCRIBE(rpg::bt::SkillPetIdleMove) {
  RT_EDITOR(_Mode, _PetOwner, _MinIdleTime, _MaxIdleTime);
}

// Flees from the light, until the creature has been in the dark for a moment.
class EnemyFlee : public CreatureAction {
  RT_CLASS(EnemyFlee, Action)
 public:
  Bound<SharedInt> _CurrentNavMeshMask;  // the areas under the creature, from EnemyWatchForNavmeshMasks

  void OnStart() override {
    m_inLight = true;
    m_fleeing = false;
  }

  Status OnUpdate() override {
    if (!m_inLight && (m_outOfLightTime += GameTime::gameDeltaTime()) >= 0.2f) return Status::Success;
    if (m_fleeing) {
      const bool inLight = std::uint32_t(*_CurrentNavMeshMask) & NavMeshAreas::allLightAreasMask();
      if (std::exchange(m_inLight, inLight) && !inLight) m_outOfLightTime = 0;
      return agent().remainingDistance() < 0.1f ? Status::Success : Status::Running;
    }
    Vec3 point;
    if (!tasks::FindFleePoint::SeekFleePath(here(), point)) return Status::Failure;
    agent().SetDestination(point);
    Play(Names::RunHash);
    m_fleeing = true;
    return Status::Running;
  }

 private:
  bool m_inLight = true, m_fleeing = false;
  float m_outOfLightTime = 0;
};
RT_DESCRIBE(rpg::bt::EnemyFlee) {
  RT_EDITOR(_CurrentNavMeshMask);
}

// Keeps two variables up to date: the navigation areas under the creature, and those under its target.
class EnemyWatchForNavmeshMasks : public CreatureAction {
  RT_CLASS(EnemyWatchForNavmeshMasks, Action)
 public:
  SharedInt _SelfMask, _SceneTargetMask;
  SharedSceneTarget _SceneTarget;

  Status OnUpdate() override {
    _SelfMask = int(GameObjectNavMeshAreaMask::GetMask(host().loid()));
    if (const SceneTarget& target = TargetOf(_SceneTarget); target.target())
      _SceneTargetMask = int(GameObjectNavMeshAreaMask::GetMask(target.loid()));
    return Status::Running;
  }
};
RT_DESCRIBE(rpg::bt::EnemyWatchForNavmeshMasks) {
  RT_EDITOR(_SelfMask, _SceneTargetMask, _SceneTarget);
}

// Stands still, and keeps turning to its target.
class EnemyIdle : public CreatureAction {
  RT_CLASS(EnemyIdle, Action)
 public:
  Bound<SharedSceneTarget> _SceneTarget;
  SharedFloat _FaceToTargetRotationSpeed;  // degrees a second
  Bound<SharedEnemyState> _State;

  void OnStart() override {
    Halt();
    Play(Names::IdleHash);
    _State = EnemyState::Idle;
  }
  Status OnUpdate() override {
    if (TargetOf(_SceneTarget)) Turn(TargetOf(_SceneTarget), *_FaceToTargetRotationSpeed);
    return Status::Running;
  }
  void OnEnd() override { _State = EnemyState::None; }
};
RT_DESCRIBE(rpg::bt::EnemyIdle) {
  RT_EDITOR(_SceneTarget, _FaceToTargetRotationSpeed, _State);
}

class EnemyFaceToTarget : public CreatureAction {
  RT_CLASS(EnemyFaceToTarget, Action)
 public:
  Bound<SharedSceneTarget> _SceneTarget;
  SharedFaceToTargetType _RotationType;
  SharedFloat _FaceToTargetRotationSpeed;
  SharedFloat _MinAngleDeltaDegree;  // a target within this angle counts as faced; at least 1

  Status OnUpdate() override {
    const SceneTarget& target = TargetOf(_SceneTarget);
    if (!target) return Status::Failure;
    if (CheckAngle(target)) return Status::Success;
    float speed = *_FaceToTargetRotationSpeed;
    if (*_RotationType == FaceToTargetType::WithSlowdown)
      speed *= std::abs(std::sin((3 + AngleTo(target) * 0.5f * 0.96666664f) * rt::kToRadians));
    Turn(target, speed);
    return CheckAngle(target) ? Status::Success : Status::Running;
  }

 private:
  bool CheckAngle(const SceneTarget& target) const { return AngleTo(target) <= std::max(*_MinAngleDeltaDegree, 1.0f); }
};
RT_DESCRIBE(rpg::bt::EnemyFaceToTarget) {
  RT_EDITOR(_SceneTarget, _RotationType, _FaceToTargetRotationSpeed, _MinAngleDeltaDegree);
}

}  // namespace rpg::bt
