#include "runtime/physics/physics.h"

#include "runtime/physics/simulation.h"
#include "runtime/scene/scene_object.h"

namespace rt {

using physics::Simulation;

template <class T>
static std::span<T> CopyToBuffer(std::span<T> buffer, std::span<const T> found) {
  buffer = buffer.first(std::min(buffer.size(), found.size()));
  std::copy_n(found.begin(), buffer.size(), buffer.begin());
  return buffer;
}

template <class T>
static std::span<T> CopyToBuffer(std::vector<T>& buffer, std::span<const T> found) {
  buffer.assign(found.begin(), found.end());
  return buffer;
}

std::optional<CastHit> Physics::Cast(const Shape& shape, Vec3 direction, float distance, LayerMask mask,
                                     Triggers triggers) {
  for (const CastHit& hit : Simulation::current().space.Cast(shape, direction, distance, mask, triggers, true))
    if (!hit.inside) return hit;
  return std::nullopt;
}

std::optional<CastHit> Physics::Cast(const Shape& shape, Vec3 direction, float distance, const Collider& collider) {
  LayerMask mask = 1u << collider.object().layer();
  for (const CastHit& hit : Simulation::current().space.Cast(shape, direction, distance, mask, Triggers::Include))
    if (!hit.inside && hit.collider == &collider) return hit;
  return std::nullopt;
}

std::span<CastHit> Physics::CastAll(const Shape& shape, Vec3 direction, float distance, std::span<CastHit> buffer,
                                    LayerMask mask, Triggers triggers) {
  return CopyToBuffer(buffer, Simulation::current().space.Cast(shape, direction, distance, mask, triggers));
}

std::span<CastHit> Physics::CastAll(const Shape& shape, Vec3 direction, float distance, std::vector<CastHit>& buffer,
                                    LayerMask mask, Triggers triggers) {
  return CopyToBuffer(buffer, Simulation::current().space.Cast(shape, direction, distance, mask, triggers));
}

std::span<Collider*> Physics::Overlap(const Shape& shape, std::span<Collider*> buffer, LayerMask mask,
                                      Triggers triggers) {
  return CopyToBuffer(buffer, Simulation::current().space.Overlap(shape, mask, triggers));
}

std::span<Collider*> Physics::Overlap(const Shape& shape, std::vector<Collider*>& buffer, LayerMask mask,
                                      Triggers triggers) {
  return CopyToBuffer(buffer, Simulation::current().space.Overlap(shape, mask, triggers));
}

void Physics::DisableColliders(SceneObject& object) {
  Simulation::current().DisableColliders(object);
}

}  // namespace rt
