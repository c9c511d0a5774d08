#include "world/interaction/platform_object.h"

#include "foundation/game_time.h"
#include "game/events/things.h"
#include "runtime/net/view.h"
#include "runtime/physics/collider.h"

RT_DESCRIBE(rpg::gameobject::PlatformObject) {
  RT_EDITOR(_LandingPoint, _FlySpeed, _OrientItem, _PlatformItemType);
}

namespace rpg::gameobject {

using State = HIO_CarriedItem::State;

constexpr float kMinFlightSeconds = 0.1f;  // seconds

void PlatformObject::Init() {
  HIO_Trigger::Init();
  if (_FlySpeed <= 0) LogMistake(ItemFlight::kNoSpeedError);
}

// When two friends put something down here at once, each of them sees his own item come first. The master's choice
// counts.
void PlatformObject::OnGameEvent(const game::IEvent& e) {
  HIO_Trigger::OnGameEvent(e);
  if (isMaster() || !ev::M2A_OnTriggerEnter::Is(e)) return;
  auto* chosen = GetByLOID<HIO_PlatformItem>(ev::M2A_OnTriggerEnter(e)->loid);
  if (!chosen || !item() || chosen == item()) return;
  ExitPlatform();
  SetItem(*chosen);
}

// --- Entering and leaving

bool PlatformObject::Accepts(const HIO_PlatformItem& offered) const {
  return !item() && offered.platformItemType() == _PlatformItemType;
}

void PlatformObject::OnTriggerEnter(rt::Collider& other) {
  auto* offered = other.Get<HIO_PlatformItem>();
  if (!offered) return HIO_Trigger::OnTriggerEnter(other);
  OnTriggerStay(other);
}

// Also takes an item that was put down here while another one occupied the platform.
void PlatformObject::OnTriggerStay(rt::Collider& other) {
  auto* offered = other.Get<HIO_PlatformItem>();
  if (!offered || !Accepts(*offered)) return;
  // An idle item of another peer is taken only if it already lies on the platform. The view would pull any other one
  // back to where its owner has it.
  constexpr float kMaxDistanceOnPlatform = 0.1f;
  const rt::net::View* view = offered->Get<rt::net::View>();
  const bool lies = offered->state() == State::Laying;
  if (lies && view && !view->isMine() &&
      rt::Distance(offered->transform().position(), landing().position()) > kMaxDistanceOnPlatform)
    return;
  if (lies || offered->state() == State::Dropped) SetItem(*offered);
}

void PlatformObject::OnTriggerExit(rt::Collider& other) {
  auto* leaving = other.Get<HIO_PlatformItem>();
  if (!leaving) HIO_Trigger::OnTriggerExit(other);
  else if (leaving == item()) ExitPlatform();
}

// --- Its item

void PlatformObject::SetItem(HIO_PlatformItem& item) {
  m_flight = ItemFlight(item, landing().position(), _FlySpeed);
  m_flyStartRot = item.transform().rotation();
  if (m_flight.duration() < kMinFlightSeconds) return SetLay();
  item.OnControlled();
  m_itemState = ItemState::Fly;
}

void PlatformObject::OnUpdate() {
  if (!item()) return;
  if (item()->state() == State::Taken) return ExitPlatform();
  if (m_itemState != ItemState::Fly) return;
  if (m_flight.Advance(vald::GameTime::gameDeltaTime(), landing().position())) return SetLay();
  if (_OrientItem)
    item()->transform().SetRotation(rt::Quat::Slerp(m_flyStartRot, landing().rotation(), m_flight.progress()));
}

void PlatformObject::SetLay() {
  HIO_PlatformItem* held = item();
  if (!held) return;
  held->transform().SetPlace(landing().position(), (_OrientItem ? landing() : held->transform()).rotation());
  held->EnablePlatformEffect(true);
  if (held->state() != State::Laying) {
    held->OnLay();
    held->PlayOnPlatformSound();
  }
  Report(*this, *held, true);
  m_itemState = ItemState::Lay;
}

void PlatformObject::ExitPlatform() {
  HIO_PlatformItem* held = std::exchange(m_flight, {}).item();
  if (!held) return;
  held->EnablePlatformEffect(false);
  if (held->state() == State::Controlled) held->OnDrop({});
  Report(*this, *held, false);
}

}  // namespace rpg::gameobject
