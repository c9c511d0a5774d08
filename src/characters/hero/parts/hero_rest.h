#pragma once

#include "characters/hero/parts/hero_part.h"
#include "foundation/game_time.h"
#include "runtime/anim/name_hash.h"

namespace rpg::gameobject {

// Standing, and the start of the story: lying in the ditch, and getting up.
class HeroRest : public HeroPart {
 public:
  using HeroPart::HeroPart;

  void Init();  // requests the first state

  void Idle();
  void Idle_Fight();              // on guard for a while
  void LeaveWorkFor(State next);  // where only Idle leads there
  void IdleUnlessLeaving();       // for a state that has handed on to a command, which may have done nothing

 private:
  struct IdleParams {
    vald::WaitTimer timer;  // of the guard
  };

  void Idle_Enter(IdleParams& p);
  void Idle_Update(float dt, IdleParams& p);
  rt::NameHash Stance(const IdleParams& p) const;

  void Lie_Enter();
  void GetUp_Enter();
  void GetUp_Update(float dt);
  void GetUp_Leave();
};

}  // namespace rpg::gameobject
