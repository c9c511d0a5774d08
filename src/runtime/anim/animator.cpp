/*
 * Runs the state machine of an AnimatorController on top of AnimationPlayer. Setters and Play only
 * store values in m_machine; Advance acts on them once a frame, by changing the state, moving its
 * clip, looping or following a transition at its end, and showing the pose. Behaviours and event
 * handlers run in the middle of this and may replace the controller, so after each of them the
 * code checks whether the machine still runs before it touches the controller again.
 */
#include "runtime/anim/animator.h"

#include "runtime/core/log.h"
#include "runtime/scene/scene_object.h"

namespace rt {

RT_DESCRIBE(rt::Animator) {
  type.editor("_Controller", &Animator::m_controller).call("SetTrigger", &Animator::SetOnlyTrigger);
  RT_CALL(Play);
}

void Animator::SetController(AnimatorController* controller) {
  m_controller = controller;
  // Also clears `started`, which tells a running Advance to stop and the next one to start the new
  // controller.
  m_machine = {};
  Begin(nullptr, 0);
}

// --- parameters

std::span<const Animator::Parameter> Animator::parameters() const {
  return m_controller ? m_controller->parameters : std::span<const Parameter>();
}

void Animator::Set(NameHash name, Parameter::Kind kind, double value) {
  auto index = m_controller ? m_controller->FindParameter(name) : std::nullopt;
  if (!index || parameters()[*index].type != kind) return;
  // The first change copies all starting values, so that indexes into `values` match those of the
  // parameters.
  if (m_machine.values.empty())
    for (const Parameter& parameter : parameters()) m_machine.values.push_back(parameter.value);
  m_machine.values[*index] = value;
}

double Animator::Read(NameHash name, Parameter::Kind kind) const {
  auto index = m_controller ? m_controller->FindParameter(name) : std::nullopt;
  return index && parameters()[*index].type == kind ? ValueOf(*index) : 0;
}

double Animator::ValueOf(std::size_t parameter) const {
  return m_machine.values.empty() ? parameters()[parameter].value : m_machine.values[parameter];
}

void Animator::SetOnlyTrigger(std::string_view name) {
  // Set ignores parameters of another kind, so flags and numbers keep their values.
  for (const Parameter& parameter : parameters()) ResetTrigger(parameter.nameHash);
  SetTrigger(name);
}

// --- states

void Animator::Play(std::string_view state) {
  if (!m_controller) return;
  // Only noted here; of several calls before the next Advance, the last one counts.
  if (auto index = m_controller->FindState(HashName(state))) m_machine.requestedState = index;
  else LogWarning("the animator of {} has no state {}", object().path(), state);
}

StateInfo Animator::state() const {
  if (!m_controller) return {};
  const AnimatorController::State& state = m_controller->states[m_machine.state];
  float length = state.clip ? state.clip->length : 0;
  // After 2 loops, 0.3 seconds into a clip of 0.6, this gives 2.5. A state without length reports
  // 1, its end.
  return {state.nameHash, state.tagHash, length, length > 0 ? float(m_machine.loopCount) + m_time / length : 1};
}

bool Animator::InTransition(std::string_view name) const {
  return inTransition() && m_machine.transition && m_machine.transition == HashName(name);
}

void Animator::Advance(float seconds) {
  // Ask this after every handler: it may have destroyed or disabled the animator, or given it another controller.
  auto isStillRunning = [&] { return isRunning() && m_controller && m_machine.started; };
  if (m_controller && !m_machine.started) StartMachine();
  if (!isStillRunning()) return ShowPose(seconds);

  auto requestedState = std::exchange(m_machine.requestedState, {});
  if (requestedState) ChangeState(*requestedState, nullptr);
  // A state asked for by Play uses up the frame's one change, so no transition is tried after it.
  bool changed = requestedState || TakeTransition(false);
  float left = seconds;
  while (isStillRunning()) {
    const AnimatorController::State& state = m_controller->states[m_machine.state];
    // Kept in a local, because a handler in AdvanceClip may change the parameter or the controller
    // before the division.
    const float speed = state.speed * float(state.speedParameter ? ValueOf(*state.speedParameter) : 1);
    // The clip runs in scaled time, and `left` is in the player's. At speed 2, a frame of 0.1
    // moves a clip of length 0.6 from 0.5 to its end with 0.1 left over, which is 0.05 of the
    // frame.
    left = AdvanceClip(left * speed) / speed;
    if (!isStillRunning() || !atEnd()) break;
    if (!changed && TakeTransition(true)) {
      changed = true;
      seconds = left;  // the fade begins here
    } else if (Repeat()) {
      // The rest of the frame goes into the next round; a short clip can loop several times in one
      // frame.
      ++m_machine.loopCount;
    } else {
      break;
    }
  }
  ShowPose(seconds);
}

static std::shared_ptr<StateBehaviour> CopyOf(StateBehaviour& original) {
  const Type& type = original.type();
  auto copy = std::static_pointer_cast<StateBehaviour>(type.make());
  auto *from = static_cast<char*>(type.self(&original)), *to = static_cast<char*>(type.self(copy.get()));
  // Copies the members that the type describes; others keep what the constructor gave them.
  for (const Member& member : type.members) member.type->assign(to + member.offset, from + member.offset);
  return copy;
}

void Animator::StartMachine() {
  // Set first, since CallBehaviours takes a machine that isn't started for one that was replaced.
  m_machine.started = true;
  for (std::size_t state = 0; state < m_controller->states.size(); ++state)
    for (auto& behaviour : m_controller->states[state].behaviours)
      m_machine.behaviours.emplace_back(state, CopyOf(*behaviour));
  // Added last, so that they are called after a state's own behaviours.
  for (auto& behaviour : m_controller->behaviours) m_machine.behaviours.emplace_back(std::nullopt, CopyOf(*behaviour));
  Begin(m_controller->states[0].clip.get(), 0);
  ShowPose(0);  // the first transition fades from this pose: otherwise from a figure that spreads its arms
  CallBehaviours(&StateBehaviour::OnStateEnter);
}

bool Animator::TakeTransition(bool atEnd) {
  auto holds = [&](const AnimatorController::Condition& condition) {
    return condition.Holds(ValueOf(condition.parameter));
  };
  for (const AnimatorController::Transition& transition : m_controller->transitions) {
    // A transition from any state skips its own target, unless it may restart it.
    bool leadsFromHere = transition.fromState ? transition.fromState == m_machine.state
                                              : transition.restarts || transition.toState != m_machine.state;
    if (!leadsFromHere || transition.atEnd != atEnd || !std::ranges::all_of(transition.conditions, holds)) continue;
    // Set touches only triggers here, so a flag in the conditions stays as it is. Resetting before
    // ChangeState lets a behaviour set the trigger anew for a later frame.
    for (auto& condition : transition.conditions) ResetTrigger(parameters()[condition.parameter].nameHash);
    ChangeState(transition.toState, &transition);
    return true;
  }
  return false;
}

void Animator::ChangeState(std::size_t state, const AnimatorController::Transition* by) {
  // Runs while the old state is still current, so that its behaviours are chosen and told about
  // it.
  if (!CallBehaviours(&StateBehaviour::OnStateExit)) return;
  m_machine.state = state;
  m_machine.loopCount = 0;
  m_machine.transition = by ? HashName(by->name) : 0;
  Begin(m_controller->states[state].clip.get(), by ? by->duration : 0);
  CallBehaviours(&StateBehaviour::OnStateEnter);
}

// Calls the behaviours of the current state. Returns false when one of them has destroyed the animator or changed its
// controller.
bool Animator::CallBehaviours(void (StateBehaviour::*operation)(Animator&, const StateInfo&)) {
  const StateInfo info = state();
  for (std::size_t i = 0; i < m_machine.behaviours.size(); ++i) {
    // A copy, which keeps the behaviour alive if its call replaces the controller and empties the
    // list.
    auto [state, behaviour] = m_machine.behaviours[i];
    if (state && state != m_machine.state) continue;
    CatchAndLog(behaviour->type().name, [&] { (*behaviour.*operation)(*this, info); });
    if (!alive() || !m_controller || !m_machine.started) return false;
  }
  return true;
}

}  // namespace rt
