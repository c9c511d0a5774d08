#include "levels/arenas/level_halloween.h"

#include "data/localization.h"
#include "foundation/game_time.h"
#include "game/events/game_events.h"
#include "game/events/things.h"
#include "game/game.h"
#include "game/location/location.h"
#include "game/location/state_machines.h"
#include "levels/scenery/fixtures.h"
#include "services/analytics/stat.h"
#include "services/social/social.h"
#include "shell/app.h"
#include "shell/client_events.h"
#include "shell/settings.h"
#include "stage/lights/simple_light.h"
#include "ui/framework/game_helpers.h"
#include "world/interaction/hio_state_machine.h"

RT_DESCRIBE_NESTED(rpg::Level_Halloween, Wave) {
  RT_EDITOR(_Duration, _Experience);
}
RT_DESCRIBE_NESTED(rpg::Level_Halloween, Chest) {
  RT_EDITOR(_Chest, _Cage, _Light);
}
RT_DESCRIBE(rpg::Level_Halloween) {
  RT_EDITOR(_Waves, _SpawnPoints, _Gates, _GatesOpenDelay, _StartWaveInteractable, _Chests, _ShowWinScreenDelay,
            _DestroyToWinObject, _IsHalloween, _BuildCustomNavmesh, _NavMeshTileSizeOverride);
}

namespace rpg {

namespace TQEvents = game::TQEvents;

namespace {

constexpr float kFirstGroupDelay = 3;  // seconds after the gates have opened
constexpr float kSecondsToReward = 5;  // seconds from the last creature's death to the reward

}  // namespace

void Level_Halloween::Init() {
  Level::Init();
  STAT::OnEventStarted(_IsHalloween ? "halloween" : "survival");
  m_spawner.Load(_SpawnPoints, "Level_Halloween");
  m_hadObjectToDestroy = bool(_DestroyToWinObject);
  for (const Chest& chest : _Chests) {
    if (chest._Chest) chest._Chest->LockInteraction(true);
    if (chest._Light) chest._Light->SetEnabled(false);
  }

  using Self = Level_Halloween;
  m_stateMachine.Bind<&Self::Wave_Enter, &Self::Wave_Update, &Self::Wave_Leave>(State::Wave);
  m_stateMachine.Bind<&Self::WaitForDoors_Enter, &Self::WaitForDoors_Update, &Self::WaitForDoors_Leave>(
      State::WaitForDoors);
  m_stateMachine.AddTransition(State::None, State::WaitForWave);
  m_stateMachine.AddTransition(State::WaitForWave, State::Wave);
  m_stateMachine.AddTransition(State::Wave, State::WaitForDoors);
  m_stateMachine.AddTransition(State::WaitForDoors, State::WaitForWave);
  m_stateMachine.SetState(State::WaitForWave);
  game::GameEvents::Subscribe<&Self::OnInteracted, &Self::OnGameItemAdded>(this);
}

void Level_Halloween::OnUpdate() {
  Level::OnUpdate();
  if (!ready() || !m_attackers.SendAtHeroes()) return;
  if (m_hadObjectToDestroy && !(_DestroyToWinObject && _DestroyToWinObject->sceneTarget())) OnWin(true);
  m_stateMachine.ManualUpdate(vald::GameTime::gameDeltaTime());
}

void Level_Halloween::OnInteracted(const ev::M2A_Interacted& e) {
  if (!_StartWaveInteractable || e.receiver() != _StartWaveInteractable->loid()) return;
  const auto* lever = dynamic_cast<location::Interactable_StateMachine*>(_StartWaveInteractable->behavior());
  if (!lever) return;
  const bool another = m_waveIndex + 1 < std::ssize(_Waves);
  if (lever->state() == "0") _StartWaveInteractable->LockInteraction(!another);
  if (lever->state() != "1") return;

  if (another && state() == State::WaitForWave) m_stateMachine.SetState(State::Wave, WaveParams());
  _StartWaveInteractable->LockInteraction(true);
  _StartWaveInteractable->ShowUI(false);
}

// --- A wave

void Level_Halloween::Wave_Enter(WaveParams&) {
  m_attackers.Forget();
  m_spawner.BeginWave(++m_waveIndex, kFirstGroupDelay);
  ClientEvents::SendEvent("hide_survival_wave_complete_window");
  ClientEvents::SendEvent("show_survival_wave_window", m_waveIndex + 1);
}

void Level_Halloween::Wave_Update(float dt, WaveParams& p) {
  using enum WaveParams::State;
  p.stateTime += dt;
  if (p.state == Starting && p.stateTime >= _GatesOpenDelay) {
    SetGates("open");
    p = {Wave};
  } else if (p.state == Wave) {
    if (p.stateTime >= _Waves[m_waveIndex]._Duration) p = {WaitForKillingAll};
    else m_spawner.Update(dt, MAX_ENEMIES);
  } else if (p.state == WaitForKillingAll && m_attackers.areAllDead()) {
    m_stateMachine.SetState(State::WaitForDoors);
  }
}

void Level_Halloween::Wave_Leave(WaveParams&) {
  m_attackers.Forget();
  ClientEvents::SendEvent("hide_survival_wave_window");
}

void Level_Halloween::SetGates(std::string_view state) const {
  for (const auto& gate : _Gates)
    if (gate) TQEvents::SendM2M_SMSetState(gate->loid(), state);
}

// --- After it

void Level_Halloween::WaitForDoors_Enter() {
  SetGates("closed");
  if (Social* social = App::social()) social->SendSurvivalScores(_LeaderboardID, GameHelpers::CalculateSurvivalScore());
}

void Level_Halloween::WaitForDoors_Update(float) {
  if (m_stateMachine.stateTime() >= kSecondsToReward) m_stateMachine.SetState(State::WaitForWave);
}

void Level_Halloween::WaitForDoors_Leave() {
  ++m_completedWaveCount;
  RewardHeroes();
  ResetLever();
  OpenChest();
  if (m_waveIndex != std::ssize(_Waves) - 2)
    ClientEvents::SendEvent("show_survival_wave_complete_window", m_waveIndex + 1);
  else if (!m_hadObjectToDestroy) OnWin(false);
}

void Level_Halloween::RewardHeroes() const {
  if (!Attackers::ReviveDeadHeroes()) return;
  for (const auto& hero : App::game()->heroes()) hero->AddExperience(_Waves[m_waveIndex]._Experience);
}

void Level_Halloween::ResetLever() const {
  if (_StartWaveInteractable) TQEvents::SendA2M_Interact(App::game()->firstHeroID(), _StartWaveInteractable->loid());
}

void Level_Halloween::OpenChest() const {
  if (m_waveIndex >= std::ssize(_Chests)) return;
  const Chest& chest = _Chests[m_waveIndex];
  if (chest._Cage) TQEvents::SendM2M_SMSetState(chest._Cage->loid(), "open");
  ClientEvents::SendEvent("notification", Localization::GetUIText("notif_cage_open"));
  if (chest._Chest) chest._Chest->LockInteraction(false);
  if (chest._Light) chest._Light->SetEnabled(true);
  if (m_waveIndex > 0 && _Chests[m_waveIndex - 1]._Light) _Chests[m_waveIndex - 1]._Light->SetEnabled(false);
}

void Level_Halloween::OnWin(bool goToMainMenu) {
  if (std::exchange(m_win, true)) return;
  if (_IsHalloween) {
    App::gameData().SetGameEvent(game::Game::HALLOWEEN_EVENT_NAME);
    App::ForceSaveGameData();
  }
  if (Social* social = App::social()) social->CompleteSurvivalAchievement(_AchievementID);
  RunAfter(_ShowWinScreenDelay, [=] { ClientEvents::SendEvent("show_survival_win_window", goToMainMenu); });
}

}  // namespace rpg
