#include "characters/hero/parts/hero_animation.h"

#include "engine/animation/animator_state.h"
#include "runtime/anim/animator.h"

namespace rpg::gameobject {

bool HeroAnimation::IsGesture(rt::NameHash animation) const {
  return std::ranges::any_of(m_animator->controller()->transitions, [&](const auto& transition) {
    return transition.name == "gesture" && rt::HashName(transition.trigger) == animation;
  });
}

bool HeroAnimation::NeedsHands(rt::NameHash animation) const {
  using namespace AnimationType;
  static constexpr rt::NameHash kAnimationsWithHands[] = {dig,      action,       talk,    idleCarry,
                                                          runCarry, idlePushPull, runPull, runPush};
  return std::ranges::count(kAnimationsWithHands, animation) > 0 || IsGesture(animation);
}

void HeroAnimation::Init() {
  m_animator = m_hero.Get<rt::Animator>();
}

void HeroAnimation::PlayAnim(rt::NameHash animation) {
  m_requestedAnimation = animation;
  AnimatorState::SetState(m_animator, animation, m_hero.isOwned());
}

void HeroAnimation::KeepPlaying(rt::NameHash animation) {
  if (animation != m_requestedAnimation) PlayAnim(animation);
}

bool HeroAnimation::IsInAnimState(rt::NameHash animation) const {
  return AnimatorState::GetStateHash(m_animator) == animation;
}

rt::NameHash HeroAnimation::tag() const {
  return m_animator ? m_animator->state().tagHash : 0;
}

}  // namespace rpg::gameobject
