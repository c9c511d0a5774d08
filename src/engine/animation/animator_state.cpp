#include "engine/animation/animator_state.h"

#include <unordered_map>

#include "runtime/anim/animator.h"
#include "runtime/core/peer.h"
#include "runtime/scene/scene_object.h"

namespace rpg {

namespace {

struct State {
  rt::NameHash stateHash = 0;
  bool started = false;
  std::vector<rt::NameHash> allTriggers;  // the animator's triggers, listed at the first request
};
rt::PerPeer<std::unordered_map<rt::Ref<rt::Animator>, State>> s_states;
rt::PerPeer<rt::Signal<rt::Animator&, rt::NameHash>> s_onCoopNewState;

}  // namespace

void AnimatorState::SetState(const rt::Ref<rt::Animator>& animator, rt::NameHash newStateHash, bool coopSync) {
  if (!newStateHash || !animator) return;
  auto [entry, isNew] = s_states->try_emplace(animator);
  State& state = entry->second;
  if (isNew)
    for (const auto& parameter : animator->parameters())
      if (parameter.type == rt::Animator::Parameter::Kind::Trigger) state.allTriggers.push_back(parameter.nameHash);

  for (rt::NameHash trigger : state.allTriggers) animator->ResetTrigger(trigger);
  state.stateHash = newStateHash;
  state.started = false;
  animator->SetTrigger(newStateHash);
  if (coopSync) onCoopNewState()(*animator, newStateHash);
}

rt::NameHash AnimatorState::GetStateHash(const rt::Ref<rt::Animator>& animator) {
  auto entry = s_states->find(animator);
  if (!animator || entry == s_states->end()) return 0;
  return entry->second.started ? animator->state().tagHash : entry->second.stateHash;
}

rt::Signal<rt::Animator&, rt::NameHash>& AnimatorState::onCoopNewState() {
  return *s_onCoopNewState;
}

void AnimatorState::Update() {
  std::erase_if(*s_states, [](const auto& entry) { return !entry.first; });
  for (auto& [animator, state] : *s_states)
    if (!state.started && animator->object().activeInHierarchy())
      state.started = animator->state().tagHash == state.stateHash;
}

void AnimatorState::Clear() {
  s_states->clear();
}

}  // namespace rpg
