#pragma once

#include "foundation/state_machine.h"
#include "levels/arenas/attackers.h"
#include "levels/arenas/level_survival.h"
#include "levels/arenas/wave_spawner.h"

namespace rpg::ev {
struct M2A_GameItemAdded;
struct M2A_Interacted;
}  // namespace rpg::ev

namespace rpg {

class SimpleLight;
namespace gameobject {
class HeroInteractionObject;
class HIO_StateMachine;
}  // namespace gameobject

// Runs an arena, in single player or with couch heroes. The party wins after the last wave but one; the last wave is a
// bonus. If there is a _DestroyToWinObject, the party wins by destroying that instead.
//
//   WaitForWave -lever-> Wave (Starting -gates open-> Wave -> WaitForKillingAll) -> WaitForDoors -reward-> WaitForWave
class Level_Halloween : public Level_Survival {
  RT_CLASS(Level_Halloween, Level_Survival)
 public:
  static constexpr int MAX_ENEMIES = 40;
  enum class State { None, WaitForWave, Wave, WaitForDoors };
  RT_NESTED_ENUM(State, None, WaitForWave, Wave, WaitForDoors)
  using SpawnPoint = WaveSpawner::SpawnPoint;

  struct Wave {
    RT_STRUCT(Wave)
    float _Duration = 1;  // seconds in which enemies spawn
    int _Experience = 0;  // what each hero gets
  };
  struct Chest {
    RT_STRUCT(Chest)
    rt::Ref<gameobject::HeroInteractionObject> _Chest;
    rt::Ref<gameobject::HIO_StateMachine> _Cage;
    rt::Ref<SimpleLight> _Light;  // on while this chest is the latest reward
  };

  std::vector<Wave> _Waves;
  std::vector<rt::Ref<SurvivalSpawn>> _SpawnPoints;
  std::vector<rt::Ref<gameobject::HIO_StateMachine>> _Gates;
  float _GatesOpenDelay = 0;
  rt::Ref<gameobject::HeroInteractionObject> _StartWaveInteractable;  // a switch of two positions
  std::vector<Chest> _Chests;                                         // one for each wave
  float _ShowWinScreenDelay = 0;
  rt::Ref<gameobject::GameItemObject> _DestroyToWinObject;
  bool _IsHalloween = false;  // the arena belongs to the seasonal event
  bool _BuildCustomNavmesh = false;
  int _NavMeshTileSizeOverride = 0;

  State state() const { return m_stateMachine.state(); }
  int currentWave() const override { return m_waveIndex; }  // -1 before the first
  int completedWaveCount() const override { return m_completedWaveCount; }
  bool hasCustomNavmesh() const override { return _BuildCustomNavmesh; }
  int navMeshTileSizeOverride() const override { return _NavMeshTileSizeOverride; }

  void Init() override;
  void OnUpdate() override;

 private:
  struct WaveParams {
    enum class State { Starting, Wave, WaitForKillingAll };
    State state = State::Starting;
    double stateTime = 0;
  };

  void OnInteracted(const ev::M2A_Interacted& e);
  void OnGameItemAdded(const ev::M2A_GameItemAdded& e) { m_attackers.ExpectIfCreature(e); }
  void Wave_Enter(WaveParams&);
  void Wave_Update(float dt, WaveParams& p);
  void Wave_Leave(WaveParams&);
  void WaitForDoors_Enter();
  void WaitForDoors_Update(float dt);
  void WaitForDoors_Leave();
  void SetGates(std::string_view state) const;
  void RewardHeroes() const;
  void ResetLever() const;
  void OpenChest() const;
  void OnWin(bool goToMainMenu);

  vald::StateMachine<State, Level_Halloween> m_stateMachine{*this, State::None};
  WaveSpawner m_spawner;
  Attackers m_attackers;
  int m_waveIndex = -1, m_completedWaveCount = 0;
  bool m_hadObjectToDestroy = false;  // there was a _DestroyToWinObject at the start
  bool m_win = false;
};

}  // namespace rpg
