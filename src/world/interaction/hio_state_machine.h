#pragma once

#include "world/interaction/hero_interaction_object.h"

namespace rpg::ev {
struct M2A_SMStateSet;
}

namespace rpg::gameobject {

// Shows one of several named states: a gate, a door, a lever. The master switches them.
class HIO_StateMachine : public HeroInteractionObject {
  RT_CLASS(HIO_StateMachine, HeroInteractionObject)
 public:
  struct State {
    RT_STRUCT(State)
    std::string _Name;
    rt::Actions _Set;   // runs when the machine switches to this state
    rt::Actions _Init;  // runs instead when the location loads in this state
  };
  std::vector<State> _States;
  std::string _InitialState;  // not read by the game: the location object has the initial state

  const std::string& currentState() const { return m_currentState; }
  const State* GetState(std::string_view name) const;

 protected:
  void Init() override;
  void OnGameEvent(const game::IEvent& e) override;

 private:
  void OnStateSet(const ev::M2A_SMStateSet& e);

  std::string m_currentState;
};

}  // namespace rpg::gameobject
