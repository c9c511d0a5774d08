#pragma once

#include <optional>
#include <span>
#include <vector>

#include "runtime/physics/collider.h"
#include "runtime/physics/layer_table.h"

namespace rt {

struct CastHit {
  Collider* collider = nullptr;
  float distance = 0;   // that the shape has travelled
  Vec3 point;           // on the collider
  Vec3 normal;          // of its surface; from a start inside, the shortest way out
  Vec2 uv;              // a ray on the triangles of a mesh: the texture coordinates there
  bool inside = false;  // the cast began in the collider
};

enum class Triggers { Include, Ignore };

// Asks what is where, as things stand at the call. A collider is found once at most. Directions may have any length;
// one without length finds nothing. Nothing is allocated, but for a vector that has to grow.
//
//   CastHit buffer[8];
//   for (CastHit& hit : Physics::CastAll(Shape::Sphere(foot, 0.3f), -kUp, 0.5f, buffer, ground, Triggers::Ignore))
class Physics {
 public:
  // The nearest hit. Passes over the colliders that the shape starts in.
  static std::optional<CastHit> Cast(const Shape& shape, Vec3 direction, float distance, LayerMask mask = kAllLayers,
                                     Triggers triggers = Triggers::Include);
  // The same against one collider alone.
  static std::optional<CastHit> Cast(const Shape& shape, Vec3 direction, float distance, const Collider& collider);

  // All hits, nearest first, those that the shape starts in at distance 0. Gives the part of the buffer that it has
  // filled: one that is too small gets the nearest; a vector gets all.
  static std::span<CastHit> CastAll(const Shape& shape, Vec3 direction, float distance, std::span<CastHit> buffer,
                                    LayerMask mask = kAllLayers, Triggers triggers = Triggers::Include);
  static std::span<CastHit> CastAll(const Shape& shape, Vec3 direction, float distance, std::vector<CastHit>& buffer,
                                    LayerMask mask = kAllLayers, Triggers triggers = Triggers::Include);

  // What the shape touches, in the order in which the colliders were enabled.
  static std::span<Collider*> Overlap(const Shape& shape, std::span<Collider*> buffer, LayerMask mask = kAllLayers,
                                      Triggers triggers = Triggers::Include);
  static std::span<Collider*> Overlap(const Shape& shape, std::vector<Collider*>& buffer, LayerMask mask = kAllLayers,
                                      Triggers triggers = Triggers::Include);

  // Disables all colliders of an object that leaves for good, as the dead do. What it was inside gets its exit in the
  // call, which disabling alone never gives; its own components hear nothing.
  static void TakeOut(SceneObject& object);
};

}  // namespace rt
