#pragma once

#include "levels/arenas/level_citadel.h"

namespace rpg::ev {
struct M2A_DecorationEvent;
struct M2A_OnInteraction;
}  // namespace rpg::ev

namespace rpg {

namespace gameobject {
class HPObject;
class SceneTarget;
}  // namespace gameobject
namespace gameitem {
class Hero;
}

// The village of Gloamfen. It is an ordinary place until its script sends "start_first_wave". Then the master spawns
// wave after wave against the pumpkins, and sends the script "victory" when all waves have come and their creatures are
// dead. Every peer notices for itself when the last pumpkin is destroyed.
//
//   Prepare -> Invasion (NewWave <-> Wave, then WaitForKillingAll) -> Victory, or PumpkinDeath
//
// After a defeat the party goes back to the moment when the bell was rung. The game is saved then, and not again until
// the siege is over. Guests are saved all the time, since they keep what they win if the host leaves; only after a
// defeat does a guest's save go back, too.
//
// Pumpkins mustn't have a NavMeshSource, or creatures would find no path to them.
class Level_GFCitadel : public Level_Stronghold {
  RT_CLASS(Level_GFCitadel, Level_Stronghold)
 public:
  static constexpr int MAX_ENEMIES = 80;
  enum class State { None, Prepare, Invasion, Victory, PumpkinDeath };
  RT_NESTED_ENUM(State, None, Prepare, Invasion, Victory, PumpkinDeath)

  struct Wave {
    RT_STRUCT(Wave)
    float _Duration = 1;  // seconds in which enemies spawn
  };

  std::vector<Wave> _Waves;
  rt::Ref<rt::SceneObject> _InvasionPumpkins;  // the parent of the pumpkins to defend
  rt::Ref<rt::SceneObject> _DefaultPumpkins;   // the parent of the pumpkins that are shown in peace instead
  std::string _RemoveDefenceItemsEffect;       // the path of a template
  std::string _Bell;  // the id of the object that begins the invasion; using it must take a moment

  bool disableSaves = false;  // true after the invasion was lost; on the master, already during it

  static Level_GFCitadel* instance();  // null if the running scene is another level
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
  void OnBellTouched(const ev::M2A_OnInteraction& e);
  void SaveAtBell();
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
  const gameobject::SceneTarget* NearestPumpkin(rt::Vec3 to) const;  // the nearest pumpkin that is alive; may be null

  vald::StateMachine<State, Level_GFCitadel> m_stateMachine{*this, State::None};
  std::vector<rt::Ref<gameobject::HPObject>> m_pumpkins;
  int m_currentWaveIndex = -1;
  std::string m_bellRingerID;                         // the hero who has just begun to ring the bell
  std::shared_ptr<gameitem::Hero> m_heroBeforeSiege;  // this guest's hero as he was before the siege
};

}  // namespace rpg
