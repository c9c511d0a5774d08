#pragma once

#include "levels/arenas/level_citadel.h"

namespace rpg::ev {
struct M2A_DecorationEvent;
}

namespace rpg {

namespace gameobject {
class HPObject;
class SceneTarget;
}  // namespace gameobject

// The village of Gloamfen: an ordinary place until its script says "start_first_wave". The master then sends wave after
// wave against the pumpkins, and tells the script "victory" when all have come and died. Every peer sees for itself
// when the last pumpkin is gone.
//
//   Prepare -> Invasion (NewWave <-> Wave, then WaitForKillingAll) -> Victory, or PumpkinDeath
//
// The pumpkins must be no sources of navigation, or no creature finds a way to them.
class Level_GFCitadel : public Level_Stronghold {
  RT_CLASS(Level_GFCitadel, Level_Stronghold)
 public:
  static constexpr int MAX_ENEMIES = 80;
  enum class State { None, Prepare, Invasion, Victory, PumpkinDeath };
  RT_NESTED_ENUM(State, None, Prepare, Invasion, Victory, PumpkinDeath)

  struct Wave {
    RT_STRUCT(Wave)
    float _Duration = 1;  // seconds in which creatures come
  };

  std::vector<Wave> _Waves;
  rt::Ref<rt::SceneObject> _InvasionPumpkins;  // the parent of what is defended
  rt::Ref<rt::SceneObject> _DefaultPumpkins;   // shown in its place in times of peace
  std::string _RemoveDefenceItemsEffect;       // a path

  bool disableSaves = false;  // while the invasion runs, and when it is lost

  static Level_GFCitadel* instance();  // of the running scene
  State state() const { return m_stateMachine.state(); }

  void Prepare() { m_stateMachine.SetState(State::Prepare); }
  void Invasion() { m_stateMachine.SetState(State::Invasion, InvasionParams()); }
  void Victory() { m_stateMachine.SetState(State::Victory); }
  void PumpkinDeath() { m_stateMachine.SetState(State::PumpkinDeath); }

  void Init() override;
  void OnUpdate() override;

 private:
  struct InvasionParams {
    enum class State { NewWave, Wave, WaitForKillingAll };
    State state = State::NewWave;
    double stateTime = 0;
  };

  void OnDecorationEvent(const ev::M2A_DecorationEvent& e);
  void ShowPumpkins(bool invasion) const;
  void Prepare_Enter() { ShowPumpkins(false); }
  void Invasion_Enter(InvasionParams&);
  void Invasion_Update(float dt, InvasionParams& p);
  void Invasion_Leave(InvasionParams&) { disableSaves = false; }
  void Victory_Enter();
  void PumpkinDeath_Enter();

  void RunWaves(float dt, InvasionParams& p);
  void SendGroups(float dt);
  void AimAttackers();
  const gameobject::SceneTarget* NearestPumpkin(rt::Vec3 to) const;  // that lives

  vald::StateMachine<State, Level_GFCitadel> m_stateMachine{*this, State::None};
  std::vector<rt::Ref<gameobject::HPObject>> m_pumpkins;
  int m_currentWaveIndex = -1;
};

}  // namespace rpg
