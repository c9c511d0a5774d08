#include "world/interaction/hio_state_machine.h"

#include "game/events/game_events.h"
#include "game/events/things.h"
#include "game/location/state_machines.h"

RT_DESCRIBE_NESTED(rpg::gameobject::HIO_StateMachine, State) {
  RT_EDITOR(_Name, _Set, _Init);
}

RT_DESCRIBE(rpg::gameobject::HIO_StateMachine) {
  RT_EDITOR(_States, _InitialState);
}

namespace rpg::gameobject {

void HIO_StateMachine::Init() {
  HeroInteractionObject::Init();
  auto* machine = RequireBehavior<location::Interactable_StateMachine>();
  if (!machine) return;
  m_currentState = machine->state();
  if (const State* state = GetState(m_currentState)) state->_Init.Invoke();
}

const HIO_StateMachine::State* HIO_StateMachine::GetState(std::string_view name) const {
  auto found = std::ranges::find(_States, name, &State::_Name);
  return found == _States.end() ? nullptr : &*found;
}

void HIO_StateMachine::OnGameEvent(const game::IEvent& e) {
  game::GameEvents::Dispatch<&HIO_StateMachine::OnStateSet>(e, this);
  HeroInteractionObject::OnGameEvent(e);
}

void HIO_StateMachine::OnStateSet(const ev::M2A_SMStateSet& e) {
  if (e.data() == m_currentState) return;
  m_currentState = e.data();
  if (const State* state = GetState(m_currentState)) state->_Set.Invoke();
}

}  // namespace rpg::gameobject
