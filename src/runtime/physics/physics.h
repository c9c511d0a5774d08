#pragma once

#include <optional>
#include <span>
#include <vector>

#include "runtime/physics/collider.h"
#include "runtime/physics/layer_table.h"

namespace rt {

struct CastHit {
  Collider* collider = nullptr;
  float distance = 0;   // how far the shape has travelled
  Vec3 point;           // on the collider
  Vec3 normal;          // the surface's normal; if the cast starts inside, the direction of the shortest way out
  Vec2 uv;              // texture coordinates, when a ray hits the triangles of a mesh
  bool inside = false;  // the cast began inside the collider
};

enum class Triggers { Include, Ignore };

// Raycasts, shape casts and overlap queries against the scene as it is at the call. A collider is found at most once.
// Directions may have any length except 0, which finds nothing. Nothing is allocated, unless a vector has to grow.
//
//   CastHit buffer[8];
//   for (CastHit& hit : Physics::CastAll(Shape::Sphere(foot, 0.3f), -kUp, 0.5f, buffer, ground, Triggers::Ignore))
class Physics {
 public:
  // The nearest hit. Ignores the colliders that the shape starts in.
  static std::optional<CastHit> Cast(const Shape& shape, Vec3 direction, float distance, LayerMask mask = kAllLayers,
                                     Triggers triggers = Triggers::Include);
  // The same against one collider alone.
  static std::optional<CastHit> Cast(const Shape& shape, Vec3 direction, float distance, const Collider& collider);

  // All hits, nearest first; colliders that the shape starts in have distance 0. Returns the part of the buffer that it
  // has filled: an array that is too small gets the nearest hits, a vector gets all.
  static std::span<CastHit> CastAll(const Shape& shape, Vec3 direction, float distance, std::span<CastHit> buffer,
                                    LayerMask mask = kAllLayers, Triggers triggers = Triggers::Include);
  static std::span<CastHit> CastAll(const Shape& shape, Vec3 direction, float distance, std::vector<CastHit>& buffer,
                                    LayerMask mask = kAllLayers, Triggers triggers = Triggers::Include);

  // The colliders that the shape touches, in the order in which they were enabled.
  static std::span<Collider*> Overlap(const Shape& shape, std::span<Collider*> buffer, LayerMask mask = kAllLayers,
                                      Triggers triggers = Triggers::Include);
  static std::span<Collider*> Overlap(const Shape& shape, std::vector<Collider*>& buffer, LayerMask mask = kAllLayers,
                                      Triggers triggers = Triggers::Include);

  // Disables all colliders of an object for good, as when a character dies. Whatever overlapped them as a trigger pair
  // gets its OnTriggerExit during the call, which disabling alone never sends; the object's own components get none.
  static void DisableColliders(SceneObject& object);
};

}  // namespace rt
