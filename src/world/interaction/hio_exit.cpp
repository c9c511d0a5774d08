#include "world/interaction/hio_exit.h"

#include "game/location/behavior.h"
#include "runtime/physics/collider.h"
#include "runtime/scene/scene_object.h"

RT_DESCRIBE(rpg::gameobject::HIO_Exit) {}

namespace rpg::gameobject {

using rt::Vec3;

constexpr float kAskAgainDistance = 0.5f;  // metres; asks again when the hero is this much further out
constexpr float kForgetDistance = 4;  // metres; beyond this distance the hero is forgotten, and asked anew on return

Vec3 HIO_Exit::OffsetFromCenter(const GameItemObject& gio) const {
  return transform().ToLocal(gio.transform().position()) - Get<rt::BoxCollider>()->center();
}

Vec3 HIO_Exit::ExitDirection(const GameItemObject& gio) const {
  const Vec3 place = OffsetFromCenter(gio), size = Get<rt::BoxCollider>()->size();
  if (std::abs(place.x) / size.x > std::abs(place.z) / size.z) return {place.x < 0 ? 1.0f : -1.0f, 0, 0};
  return {0, 0, place.z < 0 ? 1.0f : -1.0f};
}

void HIO_Exit::OnTriggerEnter(rt::Collider& other) {
  auto* gio = other.Get<GameItemObject>();
  if (!gio || !gio->behavior() || gio->behavior()->behaviorType() != location::BehaviorType::Hero)
    return HIO_Trigger::OnTriggerEnter(other);
  auto known = std::ranges::find_if(m_visitors, [&](const Visitor& visitor) { return visitor.gio == gio; });
  if (known != m_visitors.end()) {
    known->inside = true;
    return;
  }
  const Vec3 outward = ExitDirection(*gio);
  m_visitors.push_back({gio, outward, Dot(OffsetFromCenter(*gio), outward)});
  // Asks only a hero who walks into the exit himself: foes may also push one there.
  if (gio->IsWalkingTowards(transform().DirectionToWorld(outward))) Report(*this, *gio, true);
}

void HIO_Exit::OnTriggerExit(rt::Collider& other) {
  HIO_Trigger::OnTriggerExit(other);
  for (Visitor& visitor : m_visitors)
    if (visitor.gio == other.Get<GameItemObject>()) visitor.inside = false;
}

bool HIO_Exit::HasLeft(const Visitor& visitor) const {
  if (!visitor.gio) return true;
  if (visitor.inside) return false;
  const Vec3 place = OffsetFromCenter(*visitor.gio), size = Get<rt::BoxCollider>()->size();
  const bool hasLeftSideways = visitor.outward.x != 0 ? std::abs(place.z) > size.z : std::abs(place.x) > size.x;
  return hasLeftSideways || Dot(place, visitor.outward) < 0 || place.Length() > kForgetDistance;
}

void HIO_Exit::OnUpdate() {
  std::erase_if(m_visitors, [this](const Visitor& visitor) { return HasLeft(visitor); });
  for (Visitor& visitor : m_visitors) {
    const float distance = Dot(OffsetFromCenter(*visitor.gio), visitor.outward);
    if (!visitor.gio->IsWalkingTowards(transform().DirectionToWorld(visitor.outward)))
      visitor.lastAskedDistance = distance;
    if (distance < visitor.lastAskedDistance + kAskAgainDistance) continue;
    visitor.lastAskedDistance = distance;
    Report(*this, *visitor.gio, true);
  }
}

}  // namespace rpg::gameobject
