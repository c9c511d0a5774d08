#pragma once

#include "characters/hero/parts/hero_part.h"
#include "foundation/game_time.h"
#include "runtime/anim/name_hash.h"

namespace rpg::gameobject {

// Standing still, and the start of the story: lying in the ditch, and getting up.
class HeroIdling : public HeroPart {
 public:
  using HeroPart::HeroPart;

  void Init();  // requests the first state

  void Idle();
  void Idle_Fight();  // in the guard stance for 2 seconds
  // Goes to Idle, unless a command has just requested another state.
  void IdleUnlessLeaving();
  void StopForWindow();  // call it when a window opens

 private:
  struct IdleParams {
    vald::WaitTimer timer;  // runs while the guard stance lasts
  };

  void Idle_Enter(IdleParams& p);
  void Idle_Update(float dt, IdleParams& p);
  rt::NameHash StanceAnimation(const IdleParams& p) const;

  void Lie_Enter();
  void GetUp_Enter();
  void GetUp_Update(float dt);
  void GetUp_Leave();
};

}  // namespace rpg::gameobject
