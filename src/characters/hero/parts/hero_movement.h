#pragma once

#include "characters/hero/parts/hero_part.h"
#include "runtime/anim/name_hash.h"
#include "runtime/nav/navigation.h"
#include "runtime/physics/layer_table.h"

namespace rpg::gameobject {

// Walking to a place, and falling. The nav agent only finds the path; the hero's own body moves along it.
class HeroMovement : public HeroPart {
 public:
  // A straight run that ends after `maxDist` metres, or after the time that this distance should take.
  struct ApproachData {
    float maxDist = 0, maxTime = 0;
    rt::Vec3 lastPos;
    float dist = 0, time = 0;
  };

  using HeroPart::HeroPart;

  void Init();

  // How many metres an idle hero would run to get to a point, or as near to it as possible. `direct`: runs straight
  // towards it, and stops at a wall.
  float LengthOfRunTo(rt::Vec3 point, bool direct = true);
  // While the hero is moving, these only change the goal.
  void MoveToPoint(rt::Vec3 point, bool direct);
  void MoveAlong(rt::Vec3 direction);
  void MoveAutoTarget(const SceneTarget& target);  // runs to the target and attacks it
  void MoveGIO(GameItemObject& gio);               // runs to the thing and uses it

  void Steer(float dt);    // at every fixed step
  bool isSteered() const;  // whether the stick moves the hero; it gives a new direction every frame
  bool isChasing() const;  // whether the hero is running to a target

  void Approach(const SceneTarget& target, float maxDist);
  void Approach(rt::Vec3 direction, float maxDist);
  ApproachData StartApproach(float maxDist) const { return {maxDist, maxDist / m_hero._Speed, position()}; }
  // moves for one frame; true when the approach is over
  bool Approach(rt::Vec3 direction, float dt, ApproachData& data);

  void CheckFall();

 private:
  struct MoveParams {
    enum class MoveType { ToPoint, Directional, AutoTarget, GIO };
    MoveType moveType = MoveType::ToPoint;
    rt::Vec3 moveToPoint, moveDir;
    rt::Ref<GameItemObject> io;
    bool direct = false;  // a held touch steers the hero there: no long detours

    bool onPath = false;
    rt::Vec3 pathDestination;
    rt::Vec3 goal;  // as of this frame
    float speed = 0;

    bool isStuck = false;  // the hero runs against something, and makes no progress
    float sinceProgressCheck = 0;
    std::array<rt::Vec3, 2> lastPositions;  // positions at the last two checks for progress
  };
  struct ApproachParams {
    SceneTarget target;
    rt::Vec3 dir;  // without a target
    bool fightIdle = false;
    ApproachData data;
  };

  MoveParams& Move(MoveParams::MoveType moveType);
  void Move_Enter(MoveParams& p);
  void Move_Update(float dt, MoveParams& p);
  void Move_Leave(MoveParams& p);
  std::optional<rt::Vec3> GoalOf(MoveParams& p);  // nullopt: the hero has arrived, or the goal is gone
  std::optional<rt::Vec3> ChasedTarget(MoveParams& p);
  float Speed() const;
  rt::NameHash GaitAnimation() const;

  bool MoveTrySetPath(rt::Vec3 point, MoveParams& p);
  void FindPathNearClick(rt::Vec3 point);
  rt::Vec3 OffsetToNextCorner(const MoveParams& p);
  bool IsInHoleOf(const MoveParams& p) const;
  rt::Vec3 LeaveGapInNavMesh(rt::Vec3 goal) const;
  rt::Vec3 SteerAroundObstacle(rt::Vec3 direction, rt::Vec3 goal) const;

  void Approach_Enter(ApproachParams& p);
  void Approach_Update(float dt, ApproachParams& p);
  void Approach_Leave(ApproachParams& p);

  void Fall_Enter();
  void Fall_Update(float dt);

  std::shared_ptr<MoveParams> m_newMove;  // parameters of the last requested Move state
  rt::NavPath m_path;                     // a member, so that its memory is reused
  rt::LayerMask m_obstacleLayers = 0;     // layers of obstacles; neither creatures nor things that give way
};

}  // namespace rpg::gameobject
