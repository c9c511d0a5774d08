#pragma once

#include "runtime/anim/name_hash.h"
#include "runtime/core/signal.h"

namespace rt {
class Animator;
}

namespace rpg {

// Requests states from animators, and says when they have been left. A state that can be requested has the same name
// for the trigger that leads into it and for its tag.
class AnimatorState {
 public:
  // Requests a state, and drops all earlier requests. Does nothing for the hash 0 or without an animator.
  static void SetState(const rt::Ref<rt::Animator>& animator, rt::NameHash newStateHash, bool coopSync);
  // The requested state until the animator has reached it; from then on the tag of the state that it is in. 0: nothing
  // has been requested yet.
  static rt::NameHash GetStateHash(const rt::Ref<rt::Animator>& animator);
  static rt::Signal<rt::Animator&, rt::NameHash>& onCoopNewState();  // emits the requests with `coopSync`

  static void Update();  // at the beginning of every frame
  static void Clear();
};

}  // namespace rpg
