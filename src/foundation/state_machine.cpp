/*
 * Holds at most one queued state and one current state, and turns the first into the second.
 * SetState only stores the request; SetNewState, run from ManualUpdate, calls the leave handler,
 * then enter, then looks up the update handler to keep for the coming frames.
 */
#include "foundation/state_machine.h"

#include <algorithm>

#include "foundation/log.h"

namespace vald {

StateMachineBase::StateMachineBase(const rt::Type& states, int noneState) : m_states(states), m_noneState(noneState) {}

StateMachineBase::~StateMachineBase() = default;

void StateMachineBase::AddTransition(int from, int to) {
  if (std::ranges::count(m_transitions, std::pair(from, to)) == 0) m_transitions.emplace_back(from, to);
}

bool StateMachineBase::CanSetNewStateTo(int to) const {
  int from = m_newState ? m_newState->state : state();
  return allowAllTransitions || std::ranges::count(m_transitions, std::pair(from, to)) > 0;
}

void StateMachineBase::SetState(int state, std::vector<StateParam> params) {
  m_newState = std::make_unique<State>(state, std::move(params));
}

const StateParam* StateMachineBase::CurrentParam(int paramIndex) const {
  if (!m_currentState || paramIndex < 0 || paramIndex >= std::ssize(m_currentState->params)) return nullptr;
  return &m_currentState->params[paramIndex];
}

void StateMachineBase::SetNewState() {
  // Emptying m_newState before any handler runs lets a leave or enter handler queue a further
  // change without it being lost here.
  std::unique_ptr<State> next = std::move(m_newState);
  if (m_currentState && !RunHandler(*m_currentState, &Handlers::leave, "leave")) return;
  // Frees the old parameters, so m_updateArguments may dangle if enter fails. ManualUpdate doesn't
  // reach them, as it stops when there is no current state.
  m_currentState = nullptr;
  m_stateTime = 0;
  if (!RunHandler(*next, &Handlers::enter, "enter")) return;
  m_currentState = std::move(next);
  m_update = FindHandler(*m_currentState, &Handlers::update, m_updateArguments);
}

StateMachineBase::Handler StateMachineBase::FindHandler(const State& state, Handler Handlers::*kind,
                                                        Arguments& arguments) const {
  // Tells a state without such a handler, which is fine, from one whose handlers all refuse the
  // values, which is logged. With several bindings for one state, the first that fits wins.
  bool bound = false;
  for (const Handlers& handlers : m_handlers) {
    const Handler& handler = handlers.*kind;
    if (handlers.state != state.state || !handler.run) continue;
    if (handler.match(state.params, arguments)) return handler;
    bound = true;
  }
  if (bound) LOG::ErrorF("StateMachine: no handler fits the values of state={0}", NameOf(state));
  return {};
}

// A missing handler counts as successful.
bool StateMachineBase::RunHandler(const State& state, Handler Handlers::*kind, std::string_view kindName) const {
  Arguments arguments;
  Handler handler = FindHandler(state, kind, arguments);
  try {
    return !handler.run || handler.run(handler.owner, 0, arguments.data());
  } catch (...) {
    LOG::Exception(fmt::format("StateMachine.SetNewState {0} state={1}", kindName, NameOf(state)));
    return false;
  }
}

void StateMachineBase::LogUpdateError() const {
  LOG::Exception(fmt::format("StateMachine.ManualUpdate update state={0}", NameOf(*m_currentState)));
}

}  // namespace vald
