#pragma once

#include "world/interaction/hero_interaction_object.h"

namespace rpg::ev {
struct M2A_SMStateSet;
}

namespace rpg::gameobject {

// Shows the named states that the master switches: a gate, a door, a lever.
class HIO_StateMachine : public HeroInteractionObject {
  RT_CLASS(HIO_StateMachine, HeroInteractionObject)
 public:
  struct State {
    RT_STRUCT(State)
    std::string _Name;
    rt::Actions _Set;   // when it is switched into this state
    rt::Actions _Init;  // when it starts in it
  };
  std::vector<State> _States;
  std::string _InitialState;  // a note: the first state is the location object's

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
