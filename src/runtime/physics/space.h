#pragma once

#include "runtime/physics/geometry.h"

struct btDbvtNode;

namespace rt::physics {

class Contact;

// What the space knows of a running collider. Up to date after Space::Refresh.
struct Proxy {
  Collider* collider = nullptr;  // null once it has been disabled
  std::uint32_t id = 0;          // 0 while nothing can find it; a greater one each time that it comes back
  std::uint32_t updates = 0;

  Geometry geometry;
  Ref<RigidBody> body;
  int layer = 0;
  LayerMask met = 0;  // by its layer
  bool trigger = false;
  bool dynamic = false;  // its body is moved by the simulation

  // A solid one as its dynamic body sees it, or else the world. When that changes, its contacts begin anew.
  Shape mounted;
  std::uint32_t mountings = 0;

  btDbvtNode* leaf = nullptr;
  bool outdated = false, searching = false;  // waits in the list of that name
};

// Two proxies that are close to each other and would care if they touched.
struct Pair {
  Proxy *a, *b;            // the older one first
  std::uint64_t key = 0;   // their ids
  std::uint32_t seen = 0;  // triggers: the sum of their updates at the last test
  bool touching = false;   // an enter went out, and no exit yet
  std::shared_ptr<Contact> contact;

  static std::uint64_t Key(const Proxy& a, const Proxy& b) { return std::uint64_t(a.id) << 32 | b.id; }
  bool broken() const { return key != Key(*a, *b); }  // one of them has left since
  bool trigger() const { return a->trigger || b->trigger; }
};

// Whether two proxies take notice of each other, by their layers, bodies and kinds.
bool Interact(const Proxy& a, const Proxy& b);

// All running colliders, in Bullet's trees of boxes. Changes are only noted, and worked in before the next question.
class Space {
 public:
  Space();
  ~Space();

  std::unique_ptr<Proxy> Add(Collider& collider);
  void Remove(std::unique_ptr<Proxy> proxy);  // keeps its memory until DropPairs
  void Outdate(Proxy& proxy);
  void Refresh();

  // The answers last until the next question. With `toFirst`, those behind the first that the shape runs into may be
  // missing.
  std::span<const CastHit> Cast(const Shape& shape, Vec3 direction, float distance, LayerMask mask, Triggers triggers,
                                bool toFirst = false);
  std::span<Collider* const> Overlap(const Shape& shape, LayerMask mask, Triggers triggers);

  // Ordered by their keys. Only the two operations below change the list, so callbacks may run during a walk over it.
  std::span<Pair> pairs() { return m_pairs; }
  void FindPairs();
  void DropPairs();  // the broken ones, and those that have parted; nothing may have changed since FindPairs

 private:
  void Update(Proxy& proxy);
  void Place(Proxy& proxy);
  void TakeOut(Proxy& proxy);
  void Search(Proxy& proxy);
  struct Tree;
  Tree& TreeOf(const Proxy& proxy) { return proxy.trigger ? *m_triggers : *m_solids; }
  std::span<Proxy* const> Candidates(LayerMask mask, Triggers triggers, auto find);

  std::vector<Proxy*> m_found;
  std::unique_ptr<Tree> m_solids, m_triggers;  // many triggers are wide, and most questions ask for none
  std::uint32_t m_lastId = 0;
  std::vector<Proxy*> m_outdated;
  std::vector<Proxy*> m_searching;  // may have new neighbours
  std::vector<std::unique_ptr<Proxy>> m_removed;
  std::vector<Pair> m_pairs, m_newPairs;

  std::vector<CastHit> m_hits;
  std::vector<Collider*> m_overlaps;
};

}  // namespace rt::physics
