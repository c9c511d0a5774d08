#include "levels/arenas/level_citadel.h"

#include "foundation/game_time.h"
#include "game/events/game_events.h"
#include "game/events/things.h"
#include "levels/scenery/fixtures.h"
#include "services/analytics/stat.h"
#include "shell/client_events.h"

RT_DESCRIBE(rpg::Level_Stronghold) {
  type.editor("_SpawnPoints", &Level_Stronghold::_SpawnPoints)
      .editor("_ShowWinScreenDelay", &Level_Stronghold::_ShowWinScreenDelay)
      .editor("_BuildCustomNavmesh", &Level_Stronghold::_BuildCustomNavmesh)
      .editor("_NavMeshTileSizeOverride", &Level_Stronghold::_NavMeshTileSizeOverride);
}
RT_DESCRIBE_NESTED(rpg::Level_Citadel, DayParam) {
  type.editor("_DayDuration", &DayParam::_DayDuration).editor("_NightDuration", &DayParam::_NightDuration);
}
RT_DESCRIBE(rpg::Level_Citadel) {
  type.editor("_Day", &Level_Citadel::_Day);
}

namespace rpg {

void Level_Stronghold::Init() {
  Level::Init();
  STAT::OnEventStarted("citadel");
  m_spawner.Load(_SpawnPoints, type().name.substr(type().name.rfind('.') + 1));
}

void Level_Stronghold::OnWin(bool goToMainMenu) {
  if (std::exchange(m_win, true)) return;
  After(_ShowWinScreenDelay, [=] { ClientEvents::SendEvent("show_survival_win_window", goToMainMenu); });
}

void Level_Citadel::Init() {
  Level_Stronghold::Init();
  using Self = Level_Citadel;
  m_stateMachine.Bind<nullptr, &Self::Day_Update>(State::Day);
  m_stateMachine.Bind<&Self::Night_Enter, &Self::Night_Update, &Self::Night_Leave>(State::Night);
  m_stateMachine.AddTransition(State::None, State::Day);
  m_stateMachine.AddTransition(State::Day, State::Night);
  m_stateMachine.AddTransition(State::Night, State::Day);
  Day();
  game::GameEvents::Subscribe<&Self::OnGameItemAdded>(this);
}

void Level_Citadel::OnUpdate() {
  Level::OnUpdate();
  if (!ready() || !m_attackers.SendAtHeroes()) return;
  m_attackers.Forget();  // nothing here waits for their death
  m_stateMachine.ManualUpdate(vald::GameTime::gameDeltaTime());
}

void Level_Citadel::Day_Update(float) {
  if (currentTime() >= currentDuration()) Night();
}

void Level_Citadel::Night_Update(float dt) {
  if (currentTime() >= currentDuration()) Day();
  m_spawner.Update(dt, MAX_ENEMIES);
}

void Level_Citadel::Night_Leave() {
  ++m_dayNumber;
  Attackers::WakeTheFallen();
}

}  // namespace rpg
