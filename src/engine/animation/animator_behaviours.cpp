#include "engine/animation/animator_behaviours.h"

#include "foundation/random.h"
#include "runtime/scene/scene_object.h"

RT_DESCRIBE(vald::engine::AnimationEventRouter) {
  RT_CALL(OnAnimationEvent);
}

RT_DESCRIBE(vald::engine::AnimatorParameterOverride) {
  RT_EDITOR(_Animator, _Parameters);
}

RT_DESCRIBE(vald::engine::AnimatorRandomAnimation) {
  RT_EDITOR(_AnimationCount, _AnimationIndexParamName);
}

RT_DESCRIBE_NESTED(vald::engine::AnimatorStateActions, Actions) {
  RT_EDITOR(_Name, _EnterStateActions, _ExitStateActions);
}

RT_DESCRIBE(vald::engine::AnimatorStateActions) {
  RT_EDITOR(_Actions);
}

RT_DESCRIBE(vald::engine::AnimatorStateMachineActions) {}

namespace vald::engine {

void AnimationEventRouter::OnAnimationEvent(const std::string& data) {
  if (std::exchange(m_onEvent, true)) return;
  object().SendUpwards("OnAnimationEvent", data);
  m_onEvent = false;
}

void AnimatorParameterOverride::OnCreate() {
  rt::Animator* animator = _Animator ? _Animator.get() : object().GetInChildren<rt::Animator>();
  if (!animator) return;
  using enum EngineParameter::Type;
  for (const EngineParameter& parameter : _Parameters) {
    if (parameter.name().empty()) continue;
    if (parameter.paramType() == Float) animator->SetFloat(parameter.name(), parameter.floatValue());
    if (parameter.paramType() == Int) animator->SetInt(parameter.name(), parameter.intValue());
    if (parameter.paramType() == Bool) animator->SetBool(parameter.name(), parameter.boolValue());
  }
}

void AnimatorRandomAnimation::OnStateEnter(rt::Animator& animator, const rt::StateInfo&) {
  animator.SetInt(_AnimationIndexParamName, math::Random::Default.Next(_AnimationCount));
}

void AnimatorStateActions::OnCreate() {
  for (Actions& actions : _Actions) actions.nameHash = rt::HashName(actions._Name);
}

const AnimatorStateActions::Actions* AnimatorStateActions::GetActions(rt::NameHash hash) const {
  auto found = std::ranges::find(_Actions, hash, &Actions::nameHash);
  return found == _Actions.end() ? nullptr : &*found;
}

void AnimatorStateActions::OnStateEnter(const rt::StateInfo& stateInfo) const {
  if (const Actions* actions = GetActions(stateInfo.nameHash)) actions->_EnterStateActions.Invoke();
}

void AnimatorStateActions::OnStateExit(const rt::StateInfo& stateInfo) const {
  if (const Actions* actions = GetActions(stateInfo.nameHash)) actions->_ExitStateActions.Invoke();
}

AnimatorStateActions* AnimatorStateMachineActions::ActionsOf(rt::Animator& animator) {
  if (!m_actions) m_actions = animator.Get<AnimatorStateActions>();
  return m_actions.get();
}

void AnimatorStateMachineActions::OnStateEnter(rt::Animator& animator, const rt::StateInfo& stateInfo) {
  if (AnimatorStateActions* actions = ActionsOf(animator)) actions->OnStateEnter(stateInfo);
}

void AnimatorStateMachineActions::OnStateExit(rt::Animator& animator, const rt::StateInfo& stateInfo) {
  if (AnimatorStateActions* actions = ActionsOf(animator)) actions->OnStateExit(stateInfo);
}

}  // namespace vald::engine
