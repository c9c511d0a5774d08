#include "world/interaction/hio_kinds.h"

#include "engine/components/trigger_actions.h"
#include "engine/effects/auto_effect.h"
#include "engine/sound/sound.h"
#include "game/events/custom.h"
#include "game/events/things.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/core/clock.h"
#include "runtime/physics/collider.h"
#include "runtime/scene/world.h"
#include "runtime/tree/behavior_tree.h"
#include "runtime/tree/tree_asset.h"
#include "shell/client_events.h"
#include "stage/behavior_tree_params.h"
#include "world/late_guests.h"

RT_DESCRIBE(rpg::gameobject::HIO_Torch) {}

RT_DESCRIBE(rpg::gameobject::HIO_Tomb) {
  RT_EDITOR(_SpawnProbability, _SpawnPoint, _SpawnType);
}

RT_DESCRIBE(rpg::gameobject::HIO_BehaviorTree) {
  RT_EDITOR(_Behavior);
}

RT_DESCRIBE(rpg::gameobject::HIO_Trigger) {}

RT_DESCRIBE(rpg::gameobject::HIO_LocationDoor) {
  RT_EDITOR(_CloseActions, _Trigger);
  RT_CALL(Close);
}

RT_DESCRIBE(rpg::gameobject::HIO_GameResource) {
  RT_EDITOR(_Type, _Amount, _MinePower, _MineSound, _MineEffect, _MinedResource);
  RT_CALL(Mine);
}

namespace rpg::gameobject {

// --- HIO_BehaviorTree

void HIO_BehaviorTree::Init() {
  HeroInteractionObject::Init();
  if (!_Behavior) return;
  auto& tree = object().Add<rt::BehaviorTree>();
  if (auto* params = Get<BehaviorTreeParams>())
    tree.onStart.Add(params, [params, &tree] { params->SetParameters(tree); });
  tree.Run(_Behavior.get());
}

// --- HIO_Trigger

void HIO_Trigger::Report(const GameItemObject& trigger, const GameItemObject& visitor, bool inside) {
  auto send = inside ? &game::TQEvents::SendM2A_OnTriggerEnter : &game::TQEvents::SendM2A_OnTriggerExit;
  send(trigger.loid(), {visitor.loid(), visitor.itemID()});
}

void HIO_Trigger::OnTriggerEnter(rt::Collider& other) {
  if (auto* visitor = other.Get<GameItemObject>()) Report(*this, *visitor, true);
}

void HIO_Trigger::OnTriggerExit(rt::Collider& other) {
  if (auto* visitor = other.Get<GameItemObject>()) Report(*this, *visitor, false);
}

// --- HIO_LocationDoor

void HIO_LocationDoor::Init() {
  HeroInteractionObject::Init();
  ClientEvents::Subscribe(loid(), {"locationExit_closed"});
  RepeatForLateGuests(this, [this] {
    if (m_open) game::TQEvents::SendM2A_CustomEvent(loid(), ev::DoorStandsOpen::kName);
  });
}

void HIO_LocationDoor::OnGameEvent(const game::IEvent& e) {
  if (ev::DoorStandsOpen::Is(e) && !m_open) OnInteraction({});
  if (ev::DoorShuts::Is(e) && m_open) Close();
  HeroInteractionObject::OnGameEvent(e);
}

void HIO_LocationDoor::OnInteraction(std::string_view actorID) {
  m_open = true;
  m_openedAt = rt::Clock::current().time;
  LockInteraction(true);  // an open door is walked through, not used
  HeroInteractionObject::OnInteraction(actorID);
}

void HIO_LocationDoor::OnUpdate() {
  // The door stays open for at least this long, in seconds. A guest's position arrives after his key press, so the
  // trigger looks empty at first.
  constexpr double kMinOpenSeconds = 1;
  const double now = rt::Clock::current().time;
  if (!isMaster() || !m_open || now < m_openedAt + kMinOpenSeconds) return;
  if (!_Trigger || _Trigger->triggedGameObjectCount() > 0) return;
  m_openedAt = now;  // so that the next event is sent a second later, if at all
  game::TQEvents::SendM2A_CustomEvent(loid(), ev::DoorShuts::kName);
}

void HIO_LocationDoor::Close() {
  _CloseActions.Invoke();
  LockInteraction(false);
  m_open = false;
}

void HIO_LocationDoor::OnUIClosed(const rt::Value& /*data*/) {
  if (m_open) Close();
}

// --- HIO_GameResource

void HIO_GameResource::Init() {
  HeroInteractionObject::Init();
  m_amount = _Amount;
  if (_MinePower <= 0) LogMistake("_MinePower must be above 0");
}

int HIO_GameResource::Mine(float power) {
  if (!(power > 0) || !initialized() || object().isDestroyed()) return 0;
  m_powerDone += power;
  int mined = _MinePower > 0 ? int(std::min(float(m_amount), std::floor(m_powerDone / _MinePower))) : m_amount;
  m_amount -= mined;
  m_powerDone -= _MinePower * float(mined);

  rt::Transform& at = transform();
  if (mined > 0) {
    AutoEffect::Create(_MineEffect, &at);
    Sound::PlaySoundAtPoint(_MineSound.get(), at.position());
  }
  if (m_amount < 1) {
    if (_MinedResource) rt::World::current().Copy(*_MinedResource, at.position(), at.rotation(), at.parent());
    rt::Destroy(&object());
  }
  return mined;
}

}  // namespace rpg::gameobject
