#pragma once

#include "foundation/state_machine.h"
#include "levels/arenas/attackers.h"
#include "levels/arenas/wave_spawner.h"
#include "levels/level.h"

namespace rpg::ev {
struct M2A_GameItemAdded;
}

namespace rpg {

// The base of the two kinds of stronghold.
class Level_Stronghold : public Level {
  RT_CLASS(Level_Stronghold, Level)
 public:
  std::vector<rt::Ref<SurvivalSpawn>> _SpawnPoints;
  float _ShowWinScreenDelay = 0;
  bool _BuildCustomNavmesh = false;
  int _NavMeshTileSizeOverride = 0;

  bool hasCustomNavmesh() const override { return _BuildCustomNavmesh; }
  int navMeshTileSizeOverride() const override { return _NavMeshTileSizeOverride; }
  void Init() override;
  void OnWin(bool goToMainMenu);  // Shows the win screen, once. The game's own rules never call it.

 protected:
  WaveSpawner m_spawner;
  Attackers m_attackers;

 private:
  bool m_win = false;
};

// The heroes build the citadel up by day and defend it by night, without end. Night n is wave n of the spawn points. At
// dawn, creatures that are still alive stay, and dead heroes are revived.
class Level_Citadel : public Level_Stronghold {
  RT_CLASS(Level_Citadel, Level_Stronghold)
 public:
  static constexpr int MAX_ENEMIES = 40;
  enum class State { None, Day, Night };
  RT_NESTED_ENUM(State, None, Day, Night)

  struct DayParam {
    RT_STRUCT(DayParam)
    float _DayDuration = 100, _NightDuration = 50;  // seconds
  };
  DayParam _Day;

  bool isDay() const { return m_stateMachine.state() == State::Day; }
  bool isNight() const { return m_stateMachine.state() == State::Night; }
  int dayNumber() const { return m_dayNumber; }  // how many nights are over
  // Seconds, of the day or night that is running
  float currentTime() const { return float(m_stateMachine.stateTime()); }
  float currentDuration() const { return isNight() ? _Day._NightDuration : _Day._DayDuration; }

  void Day() { m_stateMachine.SetState(State::Day); }
  void Night() { m_stateMachine.SetState(State::Night); }

  void Init() override;
  void OnUpdate() override;

 private:
  void OnGameItemAdded(const ev::M2A_GameItemAdded& e) { m_attackers.ExpectIfCreature(e); }
  void Day_Update(float dt);
  void Night_Enter() { m_spawner.BeginWave(m_dayNumber, 0); }
  void Night_Update(float dt);
  void Night_Leave();
  void RetargetBlockedAttackers();

  vald::StateMachine<State, Level_Citadel> m_stateMachine{*this, State::None};
  int m_dayNumber = 0;
};

}  // namespace rpg
