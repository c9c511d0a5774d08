#pragma once

#include "characters/hero/parts/hero_action_button.h"
#include "characters/hero/parts/hero_animation.h"
#include "characters/hero/parts/hero_body.h"
#include "characters/hero/parts/hero_combat.h"
#include "characters/hero/parts/hero_dig_and_push.h"
#include "characters/hero/parts/hero_hands.h"
#include "characters/hero/parts/hero_idling.h"
#include "characters/hero/parts/hero_input_buffer.h"
#include "characters/hero/parts/hero_interactions.h"
#include "characters/hero/parts/hero_life.h"
#include "characters/hero/parts/hero_look.h"
#include "characters/hero/parts/hero_movement.h"
#include "characters/hero/parts/hero_pickups.h"
#include "characters/hero/parts/hero_skills.h"
#include "characters/hero/parts/hero_social.h"
#include "characters/hero/parts/hero_sounds.h"
#include "characters/hero/parts/hero_targets.h"
#include "foundation/state_machine.h"

namespace rpg::gameobject {

// A hero's private state, shared by its parts.
struct HeroParts {
  using State = Hero::State;

  explicit HeroParts(Hero& of) : hero(of) {}

  Hero& hero;
  std::shared_ptr<gameitem::Hero> item;  // null until the hero is set up, and for the Hero of an avatar
  bool isOwned = false;
  vald::StateMachine<State> states{State::None};  // hero.cpp has the allowed transitions

  HeroAnimation animation{hero, *this};
  HeroSounds sounds{hero, *this};
  HeroLook look{hero, *this};
  HeroBody body{hero, *this};
  HeroTargets targets{hero, *this};
  HeroActionButton actionButton{hero, *this};
  HeroPickups pickups{hero, *this};
  HeroInputBuffer inputBuffer{hero, *this};
  HeroIdling idling{hero, *this};              // Idle, Lie, GetUp
  HeroMovement movement{hero, *this};          // Move, Approach, Fall
  HeroCombat combat{hero, *this};              // Attack, Block, Kick
  HeroInteractions interactions{hero, *this};  // Action
  HeroHands hands{hero, *this};                // Taken
  HeroDigAndPush digAndPush{hero, *this};      // Dig, PushPull
  HeroSkills skills{hero, *this};              // AttackSkill, CastSkill, UsePotion
  HeroSocial social{hero, *this};              // Gesture
  HeroLife life{hero, *this};                  // Die, Dead

  template <class... States>
  bool IsIn(States... any) const {
    return ((states.state() == any) || ...);
  }
  // Requests a state. If the current one can't change to it directly, the hero goes to Idle first: `states.SetState`
  // alone would do nothing then. Returns false if the hero can't enter the state now.
  template <class... Values>
  bool ChangeTo(State next, Values... values) {
    const bool works = IsIn(State::Move, State::Action, State::Attack, State::PushPull, State::Dig) && !IsIn(next);
    if (works && !states.CanSetNewStateTo(next)) idling.Idle();
    const bool can = states.CanSetNewStateTo(next);
    states.SetState(next, std::move(values)...);
    return can;
  }
  // Like ChangeTo, but enters the state at once, so no later command of this frame can replace the request.
  template <class... Values>
  void ChangeNowTo(State next, Values... values) {
    ChangeTo(next, std::move(values)...);
    states.ManualUpdate(0);
  }

  bool canTakeCommands() const { return item && !IsIn(State::AttackSkill, State::CastSkill, State::UsePotion); }
};

}  // namespace rpg::gameobject
