#include "runtime/physics/space.h"

#include <BulletCollision/BroadphaseCollision/btDbvt.h>

#include "runtime/physics/body.h"
#include "runtime/physics/bullet.h"
#include "runtime/scene/scene_object.h"

namespace rt::physics {

constexpr float kTreeMargin = 0.25f;      // how far a proxy can move before its tree is updated
constexpr float kMaxCastDistance = 1e5f;  // stands for an infinite one
constexpr int kReservedResults = 256;     // results for which memory is reserved from the start

static btDbvtVolume ToVolume(const Bounds& bounds, float around) {
  return btDbvtVolume::FromCE(ToBullet(bounds.center), ToBullet(bounds.extents + kOne * around));
}

// Its queries add the proxies whose bounding boxes they hit to `found`.
struct Space::Tree : btDbvt, btDbvt::ICollide {
  std::vector<Proxy*>& found;
  btNodeStack stack;
  int insertedLeaves = 0;  // leaves since the last rebuild

  explicit Tree(std::vector<Proxy*>& found) : found(found) { stack.reserve(kReservedResults); }

  void Process(const btDbvtNode* leaf) override { found.push_back(static_cast<Proxy*>(leaf->data)); }

  void FindIn(const btDbvtVolume& volume) { collideTVNoStackAlloc(m_root, volume, stack, *this); }

  void FindAlong(const Bounds& start, Vec3 direction, float distance) {
    btVector3 from = ToBullet(start.center), half = ToBullet(start.extents), inverse = ToBullet(direction);
    unsigned signs[3];
    for (int i = 0; i < 3; ++i) {
      inverse[i] = inverse[i] == 0 ? BT_LARGE_FLOAT : 1 / inverse[i];
      signs[i] = inverse[i] < 0;
    }
    rayTestInternal(m_root, from, from + ToBullet(direction * distance), inverse, signs, distance, -half, half, stack,
                    *this);
  }

  // Rebuilds the tree after many insertions: leaves that come in rows, as those of a level do, make it lopsided.
  void Balance() {
    if (insertedLeaves <= m_leaves / 2 + 16) return;
    optimizeTopDown(8);
    insertedLeaves = 0;
  }
};

bool Interact(const Proxy& a, const Proxy& b) {
  if (!(a.collisionMask >> b.layer & 1) || !(a.trigger || b.trigger || a.dynamic || b.dynamic)) return false;
  return a.body ? a.body != b.body : &a.collider->object() != &b.collider->object();
}

Space::Space() : m_solids(std::make_unique<Tree>(m_found)), m_triggers(std::make_unique<Tree>(m_found)) {
  m_found.reserve(kReservedResults);
  m_hits.reserve(kReservedResults);
  m_overlaps.reserve(kReservedResults);
}

Space::~Space() = default;

// --- proxies

std::unique_ptr<Proxy> Space::Add(Collider& collider) {
  auto proxy = std::make_unique<Proxy>();
  proxy->collider = &collider;
  proxy->trigger = collider.isTrigger();
  MarkOutdated(*proxy);
  return proxy;
}

void Space::Remove(std::unique_ptr<Proxy> proxy) {
  RemoveFromTree(*proxy);
  proxy->collider = nullptr;
  m_removed.push_back(std::move(proxy));
}

void Space::MarkOutdated(Proxy& proxy) {
  proxy.outdated = true;
  m_outdated.push_back(&proxy);
}

void Space::Refresh() {
  for (Proxy* proxy : m_outdated) {
    proxy->outdated = false;
    if (proxy->collider) Update(*proxy);
  }
  m_outdated.clear();
  m_solids->Balance();
  m_triggers->Balance();
}

static void MarkShapeChanged(Proxy& proxy) {
  ++proxy.shapeVersion;
  if (Body* body = Body::Of(proxy); body && !proxy.trigger) body->MarkShapeDirty();
}

// Compares with a tolerance: rounding alone must not count as a change.
static bool NearlyEqual(const Shape& a, const Shape& b) {
  return (a.center - b.center).LengthSquared() < 1e-6f && a.halfSize() == b.halfSize() &&
         (a.core == Vec3() || a.rotation == b.rotation);
}

static void UpdateLocalShape(Proxy& proxy) {
  Shape localShape = proxy.geometry.shape;
  if (proxy.dynamic) localShape = ToLocalSpace(proxy.body->transform(), localShape);
  if (NearlyEqual(localShape, proxy.localShape)) return;
  proxy.localShape = localShape;
  MarkShapeChanged(proxy);
}

void Space::Update(Proxy& proxy) {
  Collider& collider = *proxy.collider;
  RigidBody* body = collider.body();
  Geometry geometry{collider.shape()};
  if (!geometry.shape.isFinite() || (body && !body->detectsCollisions())) return RemoveFromTree(proxy);
  geometry.mesh = collider.meshShape();
  if (geometry.mesh && !geometry.mesh->shape) return RemoveFromTree(proxy);

  bool dynamic = body && !body->kinematic();
  int layer = collider.object().layer();
  if (!proxy.leaf || proxy.body != body || proxy.dynamic != dynamic || proxy.layer != layer ||
      proxy.geometry.mesh != geometry.mesh) {
    MarkShapeChanged(proxy);  // once for the old body, and below for the new one
    proxy.body = body;
    proxy.dynamic = dynamic;
    proxy.layer = layer;
    proxy.collisionMask = LayerTable::CollisionMask(layer);
    MarkShapeChanged(proxy);
    Search(proxy);
  }
  proxy.geometry = std::move(geometry);
  ++proxy.updates;
  if (!proxy.trigger) UpdateLocalShape(proxy);
  Place(proxy);
}

void Space::Place(Proxy& proxy) {
  Bounds bounds = proxy.geometry.shape.bounds();
  if (proxy.leaf && proxy.leaf->volume.Contain(ToVolume(bounds, kContactDistance))) return;
  btDbvtVolume volume = ToVolume(bounds, kTreeMargin);
  if (proxy.leaf) {
    TreeOf(proxy).update(proxy.leaf, volume);
  } else {
    proxy.leaf = TreeOf(proxy).insert(volume, &proxy);
    proxy.id = ++m_lastId;
    ++TreeOf(proxy).insertedLeaves;
  }
  Search(proxy);
}

void Space::RemoveFromTree(Proxy& proxy) {
  if (!proxy.leaf) return;
  TreeOf(proxy).remove(std::exchange(proxy.leaf, nullptr));
  proxy.id = 0;
  MarkShapeChanged(proxy);
}

// --- questions

// Sorts what the trees find by id: their own order depends on memory addresses.
std::span<Proxy* const> Space::Candidates(LayerMask mask, Triggers triggers, auto find) {
  m_found.clear();
  find(*m_solids);
  if (triggers == Triggers::Include) find(*m_triggers);
  std::erase_if(m_found, [&](Proxy* proxy) { return !(mask >> proxy->layer & 1); });
  std::ranges::sort(m_found, {}, &Proxy::id);
  return m_found;
}

std::span<const CastHit> Space::Cast(const Shape& shape, Vec3 direction, float distance, LayerMask mask,
                                     Triggers triggers, bool toFirst) {
  direction = direction.Normalized();
  distance = std::min(distance, kMaxCastDistance);
  if (!shape.isFinite() || !(direction.LengthSquared() > 0) || !(distance >= 0)) return {};
  Refresh();
  m_hits.clear();
  auto findAlong = [&](Tree& tree) { tree.FindAlong(shape.bounds(), direction, distance); };
  for (Proxy* proxy : Candidates(mask, triggers, findAlong))
    if (auto hit = Sweep({shape}, direction, distance, proxy->geometry)) {
      hit->collider = proxy->collider;
      m_hits.insert(std::ranges::upper_bound(m_hits, hit->distance, {}, &CastHit::distance), *hit);
      if (toFirst && !hit->inside) distance = hit->distance;
    }
  return m_hits;
}

std::span<Collider* const> Space::Overlap(const Shape& shape, LayerMask mask, Triggers triggers) {
  if (!shape.isFinite()) return {};
  Refresh();
  m_overlaps.clear();
  auto findIn = [&](Tree& tree) { tree.FindIn(ToVolume(shape.bounds(), 0)); };
  for (Proxy* proxy : Candidates(mask, triggers, findIn))
    if (Overlaps({shape}, proxy->geometry)) m_overlaps.push_back(proxy->collider);
  return m_overlaps;
}

// --- pairs

void Space::Search(Proxy& proxy) {
  if (!std::exchange(proxy.searching, true)) m_searching.push_back(&proxy);
}

void Space::FindPairs() {
  Refresh();
  for (Proxy* proxy : m_searching) {
    proxy->searching = false;
    if (!proxy->leaf) continue;
    m_found.clear();
    for (Tree* tree : {m_solids.get(), m_triggers.get()}) tree->FindIn(proxy->leaf->volume);
    for (Proxy* other : m_found) {
      if (other->searching || !Interact(*proxy, *other)) continue;  // `other` will find this pair itself
      auto [a, b] = proxy->id < other->id ? std::pair(proxy, other) : std::pair(other, proxy);
      std::uint64_t key = Pair::Key(*a, *b);
      if (!std::ranges::binary_search(m_pairs, key, {}, &Pair::key)) m_newPairs.push_back({a, b, key});
    }
  }
  m_searching.clear();
  if (m_newPairs.empty()) return;
  std::ranges::sort(m_newPairs, {}, &Pair::key);
  auto added = m_pairs.insert(m_pairs.end(), m_newPairs.begin(), m_newPairs.end());
  std::ranges::inplace_merge(m_pairs, added, {}, &Pair::key);
  m_newPairs.clear();
}

void Space::DropPairs() {
  std::erase_if(m_pairs, [](const Pair& pair) {
    if (pair.isOutdated()) return true;
    if (pair.touching) return false;
    return !Intersect(pair.a->leaf->volume, pair.b->leaf->volume) || !Interact(*pair.a, *pair.b);
  });
  m_removed.clear();
  m_solids->optimizeIncremental(1);
  m_triggers->optimizeIncremental(1);
}

}  // namespace rt::physics
