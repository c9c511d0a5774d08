#pragma once

#include "game/location/interactable.h"

namespace rpg::ev {
struct M2M_SMSetState;
}

namespace rpg::game {
class IEvent;
}

namespace rpg::location {

// Has a named state, which quests set with M2M_SMSetState. Every change is announced by M2A_SMStateSet.
class Interactable_StateMachine : public Interactable {
  RPG_BEHAVIOR(Interactable_StateMachine, Interactable, iStateMachine)
 public:
  const std::string& state() const { return m_state; }
  bool inInitialState() const { return m_inInitialState; }
  void SetInitialState(std::string state);
  void SetState(std::string_view newState);
  virtual bool IsValidState(std::string_view state) const { return !state.empty(); }

  bool changed() const override { return interacted() || !m_inInitialState; }
  bool needSave() const override { return Behavior::needSave() || m_inInitialState; }

 protected:
  void OnInit(ILocationObjectParams* params) override;
  virtual void OnEvent(const game::IEvent&) {}  // all other events that are addressed to it

 private:
  void OnSetState(const ev::M2M_SMSetState& e);

  std::string m_state;
  bool m_inInitialState = false;
};

class Interactable_Gate final : public Interactable_StateMachine {
  RPG_BEHAVIOR(Interactable_Gate, Interactable_StateMachine, iGate)
 public:
  bool IsValidState(std::string_view state) const override { return state == "open" || state == "closed"; }
};

// Can be opened once.
class Interactable_Door final : public Interactable_StateMachine {
  RPG_BEHAVIOR(Interactable_Door, Interactable_StateMachine, iDoor)
 public:
  bool availableForInteraction() const override { return !interacted(); }
  bool IsValidState(std::string_view state) const override {
    return availableForInteraction() && (state == "open" || state == "closed");
  }

 private:
  void CompleteInteraction(Interaction& i) override;
};

// Cycles through the states "0", "1", ...; the definition's value is their number.
class Interactable_Switch final : public Interactable_StateMachine {
  RPG_BEHAVIOR(Interactable_Switch, Interactable_StateMachine, iSwitch)
 public:
  int switchPosition() const { return GetPosition(state()); }
  int GetPosition(std::string_view state) const;  // -1 for a state that it doesn't have
  bool IsValidState(std::string_view state) const override { return GetPosition(state) >= 0; }

 private:
  int positionCount() const;
  void CompleteInteraction(Interaction& i) override;
};

// Shuts on whatever walks in, and can then be broken.
class Interactable_Cage final : public InteractableTarget<Interactable_StateMachine> {
  RPG_BEHAVIOR(Interactable_Cage, Interactable_StateMachine, iCage)
 public:
  static constexpr std::string_view STATE_OPEN = "open", STATE_CLOSED = "closed", STATE_BROKEN = "broken";

  bool availableForInteraction() const override { return false; }  // the cage can only be broken
  bool alive() const override { return closed() && m_health > 0; }
  bool stationary() const override { return true; }
  float CalculateReceivedDamage(float damage, game::DamageType damageType, game::ITransformation* attackerTransform,
                                float& blockedDamage) const override;
  void OnDamage(float damage, game::DamageType damageType) override;

 private:
  void OnInit(ILocationObjectParams* params) override;
  void OnEvent(const game::IEvent& e) override;
  bool closed() const { return state() == STATE_CLOSED; }
};

}  // namespace rpg::location
