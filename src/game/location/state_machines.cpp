#include "game/location/state_machines.h"

#include <charconv>

#include "data/plain_items.h"
#include "game/events/game_events.h"
#include "game/events/things.h"

RT_DESCRIBE(rpg::location::Interactable_StateMachine) {
  type.stored("sms", &Interactable_StateMachine::m_state).stored("smis", &Interactable_StateMachine::m_inInitialState);
}
RT_DESCRIBE(rpg::location::Interactable_Gate) {}
RT_DESCRIBE(rpg::location::Interactable_Door) {}
RT_DESCRIBE(rpg::location::Interactable_Switch) {}
RT_DESCRIBE(rpg::location::Interactable_Cage) {}

namespace rpg::location {

// --- Interactable_StateMachine

void Interactable_StateMachine::OnInit(ILocationObjectParams* params) {
  Interactable::OnInit(params);
  if (params) SetInitialState(params->Get<std::string>("initialState"));
  using Self = Interactable_StateMachine;
  game::GameEvents::SubscribeForReceiver<&Self::OnSetState, &Self::OnEvent>(loid(), this);
}

void Interactable_StateMachine::OnSetState(const ev::M2M_SMSetState& e) {
  SetState(e.data());
}

void Interactable_StateMachine::SetInitialState(std::string state) {
  m_state = std::move(state);
  m_inInitialState = true;
}

void Interactable_StateMachine::SetState(std::string_view newState) {
  if (newState == m_state) return;
  m_state = newState;
  m_inInitialState = false;
  game::TQEvents::SendM2A_SMStateSet(loid(), m_state);
}

// --- Interactable_Door

void Interactable_Door::CompleteInteraction(Interaction& i) {
  Interactable::CompleteInteraction(i);
  SendAvailability();
  SetState("open");
}

// --- Interactable_Switch

int Interactable_Switch::positionCount() const {
  return int(interactable().value());
}

int Interactable_Switch::GetPosition(std::string_view state) const {
  int position = -1;
  const char* end = state.data() + state.size();
  bool isNumber = std::from_chars(state.data(), end, position).ptr == end;
  return isNumber && position >= 0 && position < positionCount() ? position : -1;
}

void Interactable_Switch::CompleteInteraction(Interaction& i) {
  Interactable::CompleteInteraction(i);
  int next = switchPosition() + 1;
  SetState(std::to_string(next < positionCount() ? next : 0));
}

// --- Interactable_Cage

void Interactable_Cage::OnInit(ILocationObjectParams* params) {
  Interactable_StateMachine::OnInit(params);
  InitTarget(interactable());
}

void Interactable_Cage::OnEvent(const game::IEvent& e) {
  if (ev::M2A_OnTriggerEnter::Is(e) && state() == STATE_OPEN) SetState(STATE_CLOSED);
}

float Interactable_Cage::CalculateReceivedDamage(float damage, game::DamageType, game::ITransformation*,
                                                 float& blockedDamage) const {
  blockedDamage = closed() ? 0 : damage;
  return closed() ? damage : 0;
}

void Interactable_Cage::OnDamage(float damage, game::DamageType) {
  if (!closed()) return;
  m_health -= damage;
  if (m_health > 0) return;
  m_health = maxHealth();
  SetState(STATE_BROKEN);
}

}  // namespace rpg::location
