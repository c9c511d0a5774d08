#pragma once

#include "characters/hero/parts/hero_part.h"
#include "foundation/game_time.h"
#include "runtime/physics/rigid_body.h"

namespace rt {
class FixedJoint;
}

namespace rpg::gameobject {

class HIO_Movable;

// Digging, and pushing and pulling blocks. Only an owned hero is joined to its block by physics; the copies on other
// peers just move along.
class HeroDigAndPush : public HeroPart {
 public:
  using HeroPart::HeroPart;

  void Init();

  void Dig();
  void ThrowDirt() const;  // called by the digging clip

  bool PushPull(HIO_Movable& movable);  // false if the hero is doing something else by now
  bool IsPushing(std::string_view loid) const;
  void Steer(rt::Vec3 direction);
  void SteerTo(rt::Vec3 point);  // pushes or pulls up to that point
  void LetGo() const;            // if the hero is pushing a block, tells the master that he lets go

 private:
  struct DiggingParams {
    vald::WaitTimer showTreassure;
  };
  struct PushPullParams {
    enum class State { None, Hold, Push, Pull };
    rt::Ref<HIO_Movable> movable;
    std::string loid;  // the block's loid
    rt::Vec3 pushDir;
    float startDistanceSq = 0;
    rt::Vec3 dir;
    float distanceLeft = 0;
    State state = State::None;
    rt::Ref<rt::FixedJoint> joint;
    rt::Freeze initialConstraints{};
  };

  void Dig_Enter(DiggingParams& p);
  void Dig_Update(float dt, DiggingParams& p);
  void Dig_Leave(DiggingParams& p);
  rt::Vec3 DigSpot() const;  // where a treasure lies in reach, or else just ahead

  void PushPull_Enter(PushPullParams& p);
  void PushPull_Update(float dt, PushPullParams& p);
  void PushPull_Leave(PushPullParams& p);
  bool HasGrip(const PushPullParams& p) const;
  void SetState(PushPullParams& p, PushPullParams::State state);
  float DistanceSqTo(const HIO_Movable& movable) const;
};

}  // namespace rpg::gameobject
