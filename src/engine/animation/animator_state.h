#pragma once

#include "runtime/anim/name_hash.h"
#include "runtime/core/signal.h"

namespace rt {
class Animator;
}

namespace rpg {

// Asks animators for states, and tells when they have been left. A state that can be asked for has one name for two
// things: the trigger that leads into it, and its tag.
class AnimatorState {
 public:
  // In place of all that was asked before. Nothing for the hash 0 or without an animator.
  static void SetState(const rt::Ref<rt::Animator>& animator, rt::NameHash newStateHash, bool coopSync);
  // What was asked for until the animator has got there; from then on the tag of its state. 0: never asked.
  static rt::NameHash GetStateHash(const rt::Ref<rt::Animator>& animator);
  static rt::Signal<rt::Animator&, rt::NameHash>& onCoopNewState();  // the requests with `coopSync`

  static void Update();  // at the beginning of every frame
  static void Clear();
};

}  // namespace rpg
