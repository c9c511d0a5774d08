#include "levels/arenas/level_gf_citadel.h"

#include <ranges>

#include "characters/creatures/auto_behavior_tree.h"
#include "characters/creatures/enemy_bt.h"
#include "foundation/game_time.h"
#include "game/events/game_events.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "game/game.h"
#include "runtime/scene/world.h"
#include "shell/app.h"
#include "shell/client_events.h"
#include "shell/saves/save_lock.h"
#include "shell/saves/saves.h"
#include "world/effects/net_object.h"
#include "world/hazards/hp_object.h"
#include "world/late_guests.h"

RT_DESCRIBE_NESTED(rpg::Level_GFCitadel, Wave) {
  RT_EDITOR(_Duration);
}
RT_DESCRIBE(rpg::Level_GFCitadel) {
  RT_EDITOR(_Waves, _InvasionPumpkins, _DefaultPumpkins, _RemoveDefenceItemsEffect, _Bell);
}

namespace rpg {

using gameobject::Enemy_BT;
using gameobject::GameItemObject;
using gameobject::SceneTarget;

namespace {

// Events that sync the siege to the guests, since only the master runs the waves. Without them a guest would stay at
// peace, or would stay besieged.
constexpr std::string_view kSiegeBegins = "start_first_wave", kSiegeOver = "siege_over";

// Seconds after which a guest's game is saved again. A dishonest host can let a siege go on for ever, or never go on
// after a defeat: his guests lose no more than this.
constexpr double kMaxSiegeSeconds = 1800;

rt::PerPeer<rt::Ref<Level_GFCitadel>> s_besiegedVillage;

}  // namespace

Level_GFCitadel* Level_GFCitadel::instance() {
  return s_besiegedVillage->get();
}

void Level_GFCitadel::Init() {
  Level_Stronghold::Init();
  using Self = Level_GFCitadel;
  m_stateMachine.Bind<&Self::Prepare_Enter>(State::Prepare);
  m_stateMachine.Bind<&Self::Invasion_Enter, &Self::Invasion_Update, &Self::Invasion_Leave>(State::Invasion);
  m_stateMachine.Bind<&Self::Victory_Enter>(State::Victory);
  m_stateMachine.Bind<&Self::PumpkinDeath_Enter>(State::PumpkinDeath);
  m_stateMachine.AddTransition(State::None, State::Prepare);
  m_stateMachine.AddTransition(State::Prepare, State::Invasion);
  m_stateMachine.AddTransition(State::Invasion, State::Prepare);
  m_stateMachine.AddTransition(State::Invasion, State::Victory);
  m_stateMachine.AllowTransitionsFromAny(State::PumpkinDeath);

  if (_InvasionPumpkins) {
    _InvasionPumpkins->SetActive(true);  // so that the pumpkins are bound to their location objects, too
    for (auto* pumpkin : _InvasionPumpkins->GetAllInChildren<gameobject::HPObject>()) m_pumpkins.emplace_back(pumpkin);
  }
  Prepare();

  game::GameEvents::Subscribe<&Self::OnDecorationEvent>(this);
  if (App::isMaster() && !_Bell.empty()) game::GameEvents::SubscribeForReceiver<&Self::OnBellTouched>(_Bell, this);
  gameobject::RepeatForLateGuests(this, [this] {
    if (state() == State::Invasion) game::TQEvents::SendM2A_DecorationEvent(kSiegeBegins);
  });
  *s_besiegedVillage = this;
  GameHelpers::SetGFCitadelDisableSaves([] {
    return instance() && instance()->disableSaves && (App::isMaster() || App::secondsSinceSave() < kMaxSiegeSeconds);
  });
}

void Level_GFCitadel::OnUpdate() {
  Level::OnUpdate();
  if (!ready()) return;
  if (!m_bellRingerID.empty()) SaveAtBell();
  m_stateMachine.ManualUpdate(vald::GameTime::gameDeltaTime());
}

void Level_GFCitadel::OnBellTouched(const ev::M2A_OnInteraction& e) {
  constexpr double kMinBellInterval = 2;  // seconds: a rate limit for guests, who can touch the bell again and again
  if (App::game()->IsLocalHero(e.data()) || App::secondsSinceSave() > kMinBellInterval) m_bellRingerID = e.data();
}

// Saves while the bell's rope is being pulled: once it has rung, the quests would begin the siege in the loaded game,
// too.
void Level_GFCitadel::SaveAtBell() {
  App::UpdateGameBeforeSave();
  App::SaveCurrentLocationState(std::exchange(m_bellRingerID, {}));
  App::Save();
}

void Level_GFCitadel::OnDecorationEvent(const ev::M2A_DecorationEvent& e) {
  if (e.data() == "save_game") {
    constexpr double kMinSaveInterval = 2;  // seconds: a rate limit for saves that another peer asks for
    if (e.senderID() == 0 || App::secondsSinceSave() > kMinSaveInterval) App::SaveGame();
  } else if (e.data() == kSiegeBegins) Invasion();
  else if (e.data() == kSiegeOver && !App::isMaster()) Victory();
}

void Level_GFCitadel::ShowPumpkins(bool invasion) const {
  if (_InvasionPumpkins) _InvasionPumpkins->SetActive(invasion);
  if (_DefaultPumpkins) _DefaultPumpkins->SetActive(!invasion);
}

// --- The invasion

void Level_GFCitadel::Invasion_Enter(InvasionParams&) {
  disableSaves = App::isMaster();
  if (!App::isMaster()) {
    App::SaveCoop();
    m_heroBeforeSiege = App::LoadHeroFromSave(App::currentSaveIndex());
  }
  ShowPumpkins(true);
}

void Level_GFCitadel::Invasion_Update(float dt, InvasionParams& p) {
  if (m_stateMachine.stateTime() > kMaxSiegeSeconds) m_heroBeforeSiege = nullptr;
  if (!NearestPumpkin({})) return PumpkinDeath();
  if (!App::isMaster()) return;
  RunWaves(dt, p);
  AimAttackers();
}

void Level_GFCitadel::RunWaves(float dt, InvasionParams& p) {
  using enum InvasionParams::State;
  if (p.state == NewWave) {
    const bool another = m_currentWaveIndex + 1 < std::ssize(_Waves);
    if (another) m_spawner.BeginWave(++m_currentWaveIndex, 0);
    p = {another ? Wave : WaitForKillingAll};
  } else if (p.state == WaitForKillingAll) {
    if (m_attackers.areAllDead()) Victory();
  } else if (p.stateTime + dt >= _Waves[m_currentWaveIndex]._Duration) {
    p = {NewWave};
  } else if (std::ssize(m_attackers.living()) < MAX_ENEMIES) {  // with more attackers, the wave's time stands still
    p.stateTime += dt;
    SendGroups(dt);
  }
}

void Level_GFCitadel::SendGroups(float dt) {
  m_spawner.Update(dt, [this](WaveSpawner::SpawnPoint& point) {
    const std::vector<std::string> group = point.SendGroup();
    for (const std::string& loid : group) m_attackers.ExpectCreature(loid);
    return std::ssize(m_attackers.living()) + std::ssize(group) < MAX_ENEMIES;
  });
}

void Level_GFCitadel::AimAttackers() {
  if (!Attackers::NearestHero({})) return;
  m_attackers.SetUp([](Enemy_BT& enemy) {
    enemy.forceUpdate = true;
    enemy.runner()->UpdateBehaviorExecution();
  });
  for (const auto& enemy : m_attackers.living() | std::views::reverse) {
    const bool lostItsTarget = enemy->target().target() && !enemy->target();
    if (enemy->enemyState() != bt::EnemyState::Idle && !lostItsTarget) continue;
    const rt::Vec3 place = enemy->transform().position();
    const SceneTarget* pumpkin = NearestPumpkin(place);
    enemy->SetTarget(pumpkin ? *pumpkin : Attackers::NearestHero(place)->sceneTarget());
  }
}

const SceneTarget* Level_GFCitadel::NearestPumpkin(rt::Vec3 to) const {
  const SceneTarget* nearest = nullptr;
  float minDistance = std::numeric_limits<float>::max();
  for (const auto& pumpkin : m_pumpkins) {
    if (!pumpkin || !pumpkin->sceneTarget()) continue;
    const float distance = (pumpkin->transform().position() - to).LengthSquared();
    if (distance > minDistance) continue;
    minDistance = distance;
    nearest = &pumpkin->sceneTarget();
  }
  return nearest;
}

// --- Its end

void Level_GFCitadel::Victory_Enter() {
  if (!App::isMaster()) return;
  game::TQEvents::SendM2M_QuestEvent("victory");
  game::TQEvents::SendM2A_DecorationEvent(kSiegeOver);
  std::vector<GameItemObject*> defences;
  GameItemObject::EnumAllGIOs([&](GameItemObject& gio) {
    if (gio.gameItem()->isDefense()) defences.push_back(&gio);
  });
  for (GameItemObject* gio : defences) {
    App::game()->RemoveFromLocation(gio->loid());
    if (!_RemoveDefenceItemsEffect.empty())
      gameobject::NetObject::Create<rt::SceneObject>(_RemoveDefenceItemsEffect, gio->transform().position(),
                                                     gio->transform().rotation());
    rt::Destroy(&gio->object());
  }
}

void Level_GFCitadel::PumpkinDeath_Enter() {
  disableSaves = true;
  if (m_heroBeforeSiege) {
    App::SaveHero(m_heroBeforeSiege.get(), App::CreateSaveProvider(App::currentSaveIndex()).get(), false);
    App::SaveToFile();
  }
  ClientEvents::SendEvent("show_gfcitadel_death_window");
}

}  // namespace rpg
