#pragma once

#include "runtime/physics/geometry.h"

struct btDbvtNode;

namespace rt::physics {

class Contact;

// The space's record of a running collider. Up to date after Space::Refresh.
struct Proxy {
  Collider* collider = nullptr;  // null once the collider has been disabled
  std::uint32_t id = 0;          // 0 while queries can't find it; a new, greater one each time that it comes back
  std::uint32_t updates = 0;

  Geometry geometry;
  Ref<RigidBody> body;
  int layer = 0;
  LayerMask collisionMask = 0;  // the layers that the collider's own layer meets
  bool trigger = false;
  bool dynamic = false;  // the simulation moves the collider's body

  // Only for solid colliders: the shape in the space of its dynamic body, or else in world space. When it changes,
  // `shapeVersion` grows and its contacts start anew.
  Shape localShape;
  std::uint32_t shapeVersion = 0;

  btDbvtNode* leaf = nullptr;
  bool outdated = false, searching = false;  // is in the list m_outdated or m_searching
};

// Two proxies that are close to each other and interact.
struct Pair {
  Proxy *a, *b;            // the older one first
  std::uint64_t key = 0;   // made of both ids
  std::uint32_t seen = 0;  // triggers: the sum of their updates at the last test
  bool touching = false;   // an enter event was sent, and no exit event yet
  std::shared_ptr<Contact> contact;

  static std::uint64_t Key(const Proxy& a, const Proxy& b) { return std::uint64_t(a.id) << 32 | b.id; }
  bool isOutdated() const { return key != Key(*a, *b); }  // whether one of the two has been removed since
  bool trigger() const { return a->trigger || b->trigger; }
};

// Whether two proxies can collide or trigger each other, by their layers, bodies and kinds.
bool Interact(const Proxy& a, const Proxy& b);

// The broadphase: all running colliders, in Bullet's trees of bounding boxes. Changes are only queued, and applied
// before the next query.
class Space {
 public:
  Space();
  ~Space();

  std::unique_ptr<Proxy> Add(Collider& collider);
  void Remove(std::unique_ptr<Proxy> proxy);  // the proxy's memory stays until DropPairs, since pairs refer to it
  void MarkOutdated(Proxy& proxy);
  void Refresh();

  // The results are valid until the next query. With `toFirst`, hits behind the first collider that the shape runs into
  // may be missing.
  std::span<const CastHit> Cast(const Shape& shape, Vec3 direction, float distance, LayerMask mask, Triggers triggers,
                                bool toFirst = false);
  std::span<Collider* const> Overlap(const Shape& shape, LayerMask mask, Triggers triggers);

  // Sorted by key. Only the two functions below change the list, so callbacks may run while somebody iterates over it.
  std::span<Pair> pairs() { return m_pairs; }
  void FindPairs();
  void DropPairs();  // Removes broken pairs, and those that have moved apart. Nothing may have changed since FindPairs.

 private:
  void Update(Proxy& proxy);
  void Place(Proxy& proxy);
  void RemoveFromTree(Proxy& proxy);
  void Search(Proxy& proxy);
  struct Tree;
  Tree& TreeOf(const Proxy& proxy) { return proxy.trigger ? *m_triggers : *m_solids; }
  std::span<Proxy* const> Candidates(LayerMask mask, Triggers triggers, auto find);

  std::vector<Proxy*> m_found;
  std::unique_ptr<Tree> m_solids, m_triggers;  // apart, since many triggers are wide and most queries ignore them
  std::uint32_t m_lastId = 0;
  std::vector<Proxy*> m_outdated;
  std::vector<Proxy*> m_searching;  // may have new neighbours
  std::vector<std::unique_ptr<Proxy>> m_removed;
  std::vector<Pair> m_pairs, m_newPairs;

  std::vector<CastHit> m_hits;
  std::vector<Collider*> m_overlaps;
};

}  // namespace rt::physics
