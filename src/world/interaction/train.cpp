#include "world/interaction/train.h"

#include "engine/animation/animator_state.h"
#include "engine/effects/auto_effect.h"
#include "foundation/log.h"
#include "game/events/custom.h"
#include "game/events/fights.h"
#include "game/events/game_events.h"
#include "game/events/story.h"
#include "game/location/train.h"
#include "runtime/anim/animator.h"
#include "runtime/audio/audio_source.h"
#include "runtime/render/particle_system.h"
#include "runtime/scene/spline.h"
#include "shell/app.h"
#include "stage/targets/trigger_game_object_detector.h"
#include "world/hazards/hp_object.h"
#include "world/interaction/hio_state_machine.h"
#include "world/interaction/platform_object.h"
#include "world/late_guests.h"

RT_DESCRIBE(rpg::gameobject::Train) {
  RT_EDITOR(_TrainSpeed);
  RT_EDITOR(_FuelConsumptionPerSecond, _LandingPoint, _FlySpeed);
  RT_EDITOR(_HighlightRenderers, _RepairSignPoint, _RepairingSound, _TrainSound);
  RT_EDITOR(_FuelDetector);
  RT_EDITOR(_ObstacleDetector, _RailsCurve);
  RT_EDITOR(_WorkingParticles, _SmokeParticles, _FuelEffect, _DestroyEffect, _RepairEffect, _SmokeColor100,
            _SmokeColor0, _DamageSound);
}

namespace rpg::gameobject {

using game::GameEvents;
namespace TQEvents = game::TQEvents;

namespace {

// The animator's state for each State; empty: it doesn't change.
constexpr std::string_view kAnimations[] = {"", "noFuel", "stop", "move", "destroy", "repair", "", "noFuel"};

bool IsObstacle(const GameItemObject& gio) {
  using Type = gameitem::GameItem::Type;
  Type kind = gio.gameItem() ? gio.gameItem()->gameItemType() : Type::None;
  if (kind != Type::Interactable) return kind == Type::Hero || kind == Type::Enemy || kind == Type::HP;
  if (auto* item = dynamic_cast<const HIO_PlatformItem*>(&gio)) return item->isFirewood();
  if (auto* gap = dynamic_cast<const PlatformObject*>(&gio)) return !gap->item();
  return dynamic_cast<const HIO_StateMachine*>(&gio) != nullptr;
}

void SetPlaying(const rt::Ref<rt::AudioSource>& sound, bool on) {
  if (!sound || sound->isPlaying() == on) return;
  if (on) sound->Play();
  else sound->Stop();
}

}  // namespace

void Train::Init() {
  HeroInteractionObject::Init();
  m_cursor = _RailsCurve ? _RailsCurve->Get<rt::SplineCursor>() : nullptr;
  if (!m_cursor) return LogMistake("it has no rails");
  m_train = RequireBehavior<location::Interactable_Train>();
  if (!m_train) return;
  if (!_LandingPoint) _LandingPoint = &transform();
  if (_FlySpeed <= 0) LogMistake(ItemFlight::kNoSpeedError);
  if (m_train->maxHealth() <= 0) LogMistake("its health must be above 0");

  m_cursor->_Speed = _TrainSpeed;
  m_cursor->_Stopped = true;
  m_cursor->SetDistance(m_train->distance);
  m_flash.Init(_HighlightRenderers);
  if (isMaster()) UpdateTrainPosition();
  UpdateHealthBar();
  GameEvents::Subscribe<&Train::OnDecoration>(this);
  RepeatForLateGuests(this, [this] { AnnounceState(); });
  SetState(m_train->goAwayMode() ? State::GoAway : State::NoFuel);
}

void Train::OnDestruction() {
  HeroInteractionObject::OnDestruction();
  m_repairSign.Destroy();
}

// --- Events

void Train::OnGameEvent(const game::IEvent& e) {
  HeroInteractionObject::OnGameEvent(e);
  GameEvents::Dispatch<&Train::OnGotFuel, &Train::OnState, &Train::OnDamaged>(e, this);
}

void Train::OnDecoration(const ev::M2A_DecorationEvent& e) {
  if (e.data() == "go_away") SetState(State::GoAway);
}

void Train::OnGotFuel(const ev::TrainGotFuel&) {
  AutoEffect::CreateParented(_FuelEffect, &transform());
}

void Train::OnState(const ev::TrainState& e) {
  if (e->param >= 0 && e->param <= int(State::Finished)) SetState(State(e->param));
  else vald::LOG::Warning(fmt::format("Train {0}: refused the state {1}", loid(), e->param));
}

void Train::OnDamaged(const ev::S2S_Damaged&) {
  m_flash.Show(_DamageSound.get(), transform().position());
}

// --- States

void Train::SetState(State state) {
  if (state == m_state || !m_train) return;
  if (state == State::GoAway) {
    if (m_state == State::Broken) SetState(State::Repair);
    SetState(State::Moving);
    m_train->SetGoAwayMode();
  } else {
    Leave(state);
    Enter(state);
  }

  std::string_view animation = kAnimations[int(state)];
  if (isMaster() && !animation.empty()) AnimatorState::SetState(Get<rt::Animator>(), rt::HashName(animation), true);
  m_state = state;
  if (isMaster() && App::isCoop()) AnnounceState();
}

void Train::AnnounceState() const {
  TQEvents::SendM2O_CustomEvent(loid(), TQEvents::CustomEventIntParams{{ev::TrainState::kName}, int(m_state)});
}

void Train::Leave(State next) {
  if (m_state == State::NoFuel && next != State::Broken) RunEngine(true);
  if (m_state != State::Broken) return;
  AutoEffect::CreateParented(_RepairEffect, &transform());
  ShowRepairSign(false);
  SetPlaying(_RepairingSound, false);
}

void Train::Enter(State state) {
  if (state == State::None || state == State::Repair) return;
  m_cursor->_Stopped = state != State::Moving;
  if (state == State::Moving) SetPlaying(_TrainSound, true);
  else if (state != State::Stopped) RunEngine(false);

  if (state != State::Broken) return;
  m_fuel = 0;
  AutoEffect::CreateParented(_DestroyEffect, &transform());
  ShowRepairSign(true);
}

void Train::RunEngine(bool run) {
  for (auto& particles : _WorkingParticles)
    if (particles) particles->_Emitting = run;
  SetPlaying(_TrainSound, run);
}

void Train::ShowRepairSign(bool show) {
  if (show && !m_repairSign) m_repairSign.Attach(CreateNewQuestSign(), *this, _RepairSignPoint.get(), 1);
  m_repairSign.Show(show);
}

// The colour of the smoke shows the train's health.
void Train::UpdateHealthBar() {
  if (!_SmokeParticles) return;
  float whole = m_train->maxHealth() > 0 ? m_train->health() / m_train->maxHealth() : 0;
  auto mix = [&](float rt::Color::*part) { return rt::Lerp(_SmokeColor0.*part, _SmokeColor100.*part, whole); };
  _SmokeParticles->_StartColor = {mix(&rt::Color::r), mix(&rt::Color::g), mix(&rt::Color::b), mix(&rt::Color::a)};
}

// --- Every frame

void Train::OnUpdate() {
  if (!m_train) return;
  m_flash.Update();
  UpdateHealthBar();
  if (m_state == State::Broken) {
    m_repairSign.Follow();
    SetPlaying(_RepairingSound, onInteraction());
  }
  if (!isMaster()) return;

  float dt = vald::GameTime::gameDeltaTime();
  if (!m_train->alive()) SetState(State::Broken);
  if (m_state == State::Broken) UpdateBroken();
  else Drive(dt);
  for (HIO_PlatformItem* firewood : m_items.Advance(dt, _LandingPoint->position())) OnGetFuel(*firewood);
}

void Train::UpdateBroken() {
  if (!m_train->alive() || !m_train->hasFullHealth()) return;
  SetState(State::Repair);
  SetState(State::NoFuel);
}

void Train::Drive(float dt) {
  if (m_state != State::Repair && m_state != State::Finished)
    for (HIO_PlatformItem* firewood : FuelFlights::FirewoodDroppedIn(_FuelDetector.get())) AddItem(*firewood);

  if (m_state == State::Moving || m_state == State::GoAway) UpdateTrainPosition();
  if (m_state == State::Moving || m_state == State::Stopped) BurnFuel(dt);
  else if (m_state == State::NoFuel && m_fuel > 0) SetState(State::Stopped);
  else if (m_state == State::GoAway && m_cursor->ratio() >= 1) SetState(State::Finished);
}

void Train::BurnFuel(float dt) {
  KnockOverGraves();
  m_fuel = std::max(m_fuel - _FuelConsumptionPerSecond * dt, 0.0f);
  SetState(m_fuel == 0 ? State::NoFuel : hasObstacles() ? State::Stopped : State::Moving);
}

// Destroys the graves on the track: a hero who dies in front of the train gets one there, and it would block the train
// for good.
void Train::KnockOverGraves() const {
  if (!_ObstacleDetector) return;
  for (const auto& gio : _ObstacleDetector->triggedGameObjects())
    if (dynamic_cast<const Grave*>(gio.get())) TQEvents::SendA2A_Die(gio->loid(), game::DamageType::Hit);
}

bool Train::hasObstacles() const {
  return _ObstacleDetector && std::ranges::any_of(_ObstacleDetector->triggedGameObjects(),
                                                  [](auto& gio) { return gio && IsObstacle(*gio); });
}

void Train::AddItem(HIO_PlatformItem& item) {
  m_items.Add(item, _LandingPoint->position(), _FlySpeed);
}

void Train::OnGetFuel(HIO_PlatformItem& firewood) {
  m_fuel += 1;
  firewood.EnablePlatformEffect(true);
  TQEvents::SendM2A_CustomEvent(loid(), ev::TrainGotFuel::kName);
  FuelFlights::Burn(firewood);
}

void Train::UpdateTrainPosition() {
  m_train->distance = m_cursor->distance();
  transform().SetPosition(m_cursor->position());
  transform().SetForward(m_cursor->tangent());
  UpdatePosition();
}

}  // namespace rpg::gameobject
