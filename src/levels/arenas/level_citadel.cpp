#include "levels/arenas/level_citadel.h"

#include "characters/creatures/enemy_bt.h"
#include "foundation/game_time.h"
#include "game/events/game_events.h"
#include "game/events/things.h"
#include "game/location/location_object.h"
#include "levels/scenery/fixtures.h"
#include "runtime/nav/nav_agent.h"
#include "services/analytics/stat.h"
#include "shell/client_events.h"

RT_DESCRIBE(rpg::Level_Stronghold) {
  RT_EDITOR(_SpawnPoints, _ShowWinScreenDelay, _BuildCustomNavmesh, _NavMeshTileSizeOverride);
}
RT_DESCRIBE_NESTED(rpg::Level_Citadel, DayParam) {
  RT_EDITOR(_DayDuration, _NightDuration);
}
RT_DESCRIBE(rpg::Level_Citadel) {
  RT_EDITOR(_Day);
}

namespace rpg {

using gameobject::GameItemObject;

void Level_Stronghold::Init() {
  Level::Init();
  STAT::OnEventStarted("citadel");
  m_spawner.Load(_SpawnPoints, type().name.substr(type().name.rfind('.') + 1));
}

void Level_Stronghold::OnWin(bool goToMainMenu) {
  if (std::exchange(m_win, true)) return;
  RunAfter(_ShowWinScreenDelay, [=] { ClientEvents::SendEvent("show_survival_win_window", goToMainMenu); });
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
  RetargetBlockedAttackers();
  m_stateMachine.ManualUpdate(vald::GameTime::gameDeltaTime());
}

static GameItemObject* NearestDefence(rt::Vec3 to, float within) {
  GameItemObject* nearest = nullptr;
  GameItemObject::EnumAllGIOs([&](GameItemObject& gio) {
    const float distance = Distance(gio.transform().position(), to);
    if (distance > within || !gio.gameItem()->isDefense() || !gio.sceneTarget()) return;
    nearest = &gio;
    within = distance;
  });
  return nearest;
}

// If an attacker's path to a hero ends at a barricade or a tower, makes it attack that defence. Otherwise the defence
// would hold it back for good: creatures only look for a way round.
void Level_Citadel::RetargetBlockedAttackers() {
  constexpr float kMaxBlockingDistance = 2.5f;  // metres from the end of the path to the middle of the defence
  for (const auto& enemy : m_attackers.living()) {
    const rt::Vec3 place = enemy->transform().position();
    // The attacker has destroyed a defence: sends it on to a hero. There may be another defence on the path.
    if (!enemy->target()) {
      GameItemObject* hero = Attackers::NearestHero(place);
      if (hero->sceneTarget()) enemy->SetTarget(hero->sceneTarget());
    } else if (!enemy->target().lo()->gameItem()->isDefense() && enemy->agent()) {
      const rt::NavPath& path = enemy->agent()->path();
      if (path.status() != rt::NavPath::Status::Partial) continue;
      if (const GameItemObject* defence = NearestDefence(path.corners().back(), kMaxBlockingDistance))
        enemy->SetTarget(defence->sceneTarget());
    }
  }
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
  Attackers::ReviveDeadHeroes();
}

}  // namespace rpg
