#pragma once

#include "characters/hero/parts/hero_part.h"
#include "runtime/anim/name_hash.h"

namespace rt {
class Animator;
}

namespace rpg::gameobject {

// The states of "Animations/hero". Each name is both the trigger that leads into a state and the state's tag.
namespace AnimationType {
using rt::HashName;
// clang-format off
constexpr rt::NameHash
    idle = HashName("idle"), idleCarry = HashName("idleCarry"), idlePushPull = HashName("idlePushPull"),
    attackIdle = HashName("attackIdle"),
    run = HashName("run"), runNoWeapon = HashName("runNoWeapon"), runBlock = HashName("runBlock"),
    runBlockBack = HashName("runBlockBack"),
    runCarry = HashName("runCarry"), runPush = HashName("runPush"), runPull = HashName("runPull"),
    action = HashName("action"), talk = HashName("talk"), dig = HashName("dig"),
    lie = HashName("lie"), getUp = HashName("getUp"), die = HashName("die"),
    attack = HashName("attack"), attackRound = HashName("attackRound"), attackPower = HashName("attackPower"),
    castAura = HashName("castAura"), block = HashName("block"), kick = HashName("kick");
// clang-format on
}  // namespace AnimationType

// Plays the hero's animations. Those of an owned hero are synced to its copies on other peers.
class HeroAnimation : public HeroPart {
 public:
  using HeroPart::HeroPart;

  bool IsGesture(rt::NameHash animation) const;  // whether the animator has a transition named "gesture" to it
  bool NeedsHands(rt::NameHash animation) const;

  void Init();
  rt::Animator& animator() const { return *m_animator; }

  void PlayAnim(rt::NameHash animation);
  // May be called every frame: does nothing if this was the last animation requested.
  void KeepPlaying(rt::NameHash animation);

  bool IsInAnimState(rt::NameHash animation) const;  // the animation plays, or is about to
  rt::NameHash tag() const;  // tag of the animation that is playing, even if it wasn't requested here

 private:
  rt::Ref<rt::Animator> m_animator;
  rt::NameHash m_requestedAnimation = 0;
};

}  // namespace rpg::gameobject
