#include "runtime/physics/dynamics.h"

#include <btBulletDynamicsCommon.h>

#include "runtime/physics/body.h"
#include "runtime/physics/bullet.h"
#include "runtime/physics/contact_adjustment.h"
#include "runtime/physics/joint.h"
#include "runtime/scene/world.h"

namespace rt::physics {

// The contact points of two solid colliders, which Bullet carries over from step to step. `forA` says whose point of
// view a gap is given in: its point is on the other collider, and its normal points away from that.
class Contact {
 public:
  // How often the shapes of the two colliders have changed, and their bodies been rebuilt. When one of these counters
  // has changed, the contact points are out of date.
  using ShapeVersions = std::array<std::uint32_t, 4>;

  Contact(btDispatcher& dispatcher, const btRigidBody& a, const btRigidBody& b, ShapeVersions shapeVersions)
      : shapeVersions(shapeVersions), points(*dispatcher.getNewManifold(&a, &b)), m_dispatcher(dispatcher) {}
  ~Contact() { m_dispatcher.releaseManifold(&points); }

  // Moves the points along with the bodies, and drops those whose two sides have moved apart.
  void RefreshPoints() {
    points.refreshContactPoints(points.getBody0()->getWorldTransform(), points.getBody1()->getWorldTransform());
  }

  void Add(const Gap& gap, bool forA) {
    btVector3 own = gap.point + gap.normal * gap.width;
    btVector3 onA = forA ? own : gap.point, onB = forA ? gap.point : own;
    btManifoldPoint point(points.getBody0()->getWorldTransform().invXform(onA),
                          points.getBody1()->getWorldTransform().invXform(onB), forA ? gap.normal : -gap.normal,
                          gap.width);
    point.m_positionWorldOnA = onA;
    point.m_positionWorldOnB = onB;
    point.m_combinedFriction = friction;
    if (int known = points.getCacheEntry(point); known >= 0) points.replaceContactPoint(point, known);
    else if (Improves(point)) points.addManifoldPoint(point);
  }

  Gap At(int index, bool forA) const {
    const btManifoldPoint& point = points.getContactPoint(index);
    if (forA) return {point.m_distance1, point.m_positionWorldOnB, point.m_normalWorldOnB};
    return {point.m_distance1, point.m_positionWorldOnA, -point.m_normalWorldOnB};
  }

  const ShapeVersions shapeVersions;
  btPersistentManifold& points;
  double friction = 0;

 private:
  // A contact holds four points, and replacing one loses what the solver has cached for it. So a new point must lie
  // deeper than all four, or further out than one of them.
  bool Improves(const btManifoldPoint& point) const {
    if (points.getNumContacts() < MANIFOLD_CACHE_SIZE) return true;
    btVector3 middle(0, 0, 0);
    double deepest = kContactDistance;
    for (int i = 0; i < MANIFOLD_CACHE_SIZE; ++i) {
      middle += points.getContactPoint(i).m_localPointA / MANIFOLD_CACHE_SIZE;
      deepest = std::min(deepest, points.getContactPoint(i).m_distance1);
    }
    if (point.m_distance1 < deepest - 1e-3) return true;
    for (int i = 0; i < MANIFOLD_CACHE_SIZE; ++i)
      if (point.m_localPointA.distance(middle) >
          points.getContactPoint(i).m_localPointA.distance(middle) + kContactDistance)
        return true;
    return false;
  }

  btDispatcher& m_dispatcher;
};

namespace {

// Bullet's solver ignores that an axis is frozen when it computes how easily a body moves, so a heavy hero would wade
// through a light frozen crate. This one rescales each constraint row to the axes that are free.
class Solver : public btSequentialImpulseConstraintSolver {
  btScalar solveGroupCacheFriendlySetup(btCollisionObject** bodies, int bodyCount, btPersistentManifold** manifolds,
                                        int manifoldCount, btTypedConstraint** joints, int jointCount,
                                        const btContactSolverInfo& info, btIDebugDraw* drawer) override {
    btSequentialImpulseConstraintSolver::solveGroupCacheFriendlySetup(bodies, bodyCount, manifolds, manifoldCount,
                                                                      joints, jointCount, info, drawer);
    for (btConstraintArray* rows : {&m_tmpSolverContactConstraintPool, &m_tmpSolverContactFrictionConstraintPool,
                                    &m_tmpSolverNonContactConstraintPool})
      for (int i = 0; i < rows->size(); ++i) Rescale((*rows)[i]);
    return 0;
  }

  void Rescale(btSolverConstraint& row) const {
    if (row.m_jacDiagABInv == 0) return;
    double mobility =
        row.m_relpos1CrossNormal.dot(row.m_angularComponentA) + row.m_relpos2CrossNormal.dot(row.m_angularComponentB);
    double least = BT_LARGE_FLOAT;
    for (auto [id, normal] :
         {std::pair(row.m_solverBodyIdA, row.m_contactNormal1), std::pair(row.m_solverBodyIdB, row.m_contactNormal2)}) {
      const btSolverBody& body = m_tmpSolverBodyPool[id];
      if (!body.m_originalBody) continue;
      mobility += normal.dot(normal * body.m_invMass);
      least = std::min(least, body.m_originalBody->getInvMass() * normal.length2());
    }
    // A push within a few degrees of a frozen axis has no effect: the body could only give way by shooting off
    // sideways.
    double scale = mobility > least / 100 ? 1 / (mobility * row.m_jacDiagABInv) : 0;
    row.m_jacDiagABInv *= scale;
    row.m_rhs *= scale;
    row.m_rhsPenetration *= scale;
    if (scale == 0) row.m_appliedImpulse = 0;
  }
};

class BulletWorld : public btDiscreteDynamicsWorld {
 public:
  using btDiscreteDynamicsWorld::btDiscreteDynamicsWorld;

 private:
  void performDiscreteCollisionDetection() override {}

  // Touching bodies must sleep and wake together. Bullet looks for contacts in its own pairs, which we don't use, and
  // in this list of predicted contacts: so ours are put there for the call.
  void calculateSimulationIslands() override {
    for (int i = 0; i < m_dispatcher1->getNumManifolds(); ++i)
      m_predictiveManifolds.push_back(m_dispatcher1->getManifoldByIndexInternal(i));
    btDiscreteDynamicsWorld::calculateSimulationIslands();
    m_predictiveManifolds.resize(0);
  }
};

// A contact point that was found in this step, from `own`'s point of view.
struct FoundContact {
  Gap gap;
  const Proxy* own;
  const Pair* pair;
  std::optional<Triangle> triangle;  // the other collider's triangle, if that is a mesh

  const Proxy& other() const { return own == pair->a ? *pair->b : *pair->a; }

  double OtherExtent(const btVector3& direction) const {
    if (triangle)
      return std::max({direction.dot((*triangle)[0]), direction.dot((*triangle)[1]), direction.dot((*triangle)[2])});
    const Shape& shape = other().geometry.shape;
    return ToBullet(shape.center).dot(direction) + shape.Reach(FromBullet(direction));
  }

  bool Covers(const FoundContact& next) const {
    return next.OtherExtent(gap.normal) < gap.point.dot(gap.normal) + 1e-3;
  }

  // Whether this contact makes `next` superfluous: a body must not trip over the edge of a tile or triangle that lies
  // behind the plane on which it already slides.
  bool MakesRedundant(const FoundContact& next) const {
    if (other().dynamic || next.other().dynamic || gap.normal.dot(next.gap.normal) > 1 - 1e-7) return false;
    return Covers(next) && (gap.width < next.gap.width || !next.Covers(*this));
  }
};

// Adds the deepest points last, so that they stay when a contact has no room for all.
void AddToContacts(std::vector<FoundContact>& foundContacts) {
  std::ranges::stable_sort(foundContacts, {},
                           [](const FoundContact& find) { return std::pair(find.own->id, -find.gap.width); });
  for (const FoundContact& find : foundContacts) {
    auto siblings = std::ranges::equal_range(foundContacts, find.own->id, {},
                                             [](const FoundContact& other) { return other.own->id; });
    if (std::ranges::none_of(siblings, [&](const FoundContact& sibling) { return sibling.MakesRedundant(find); }))
      find.pair->contact->Add(find.gap, find.own == find.pair->a);
  }
  foundContacts.clear();
}

btDefaultCollisionConstructionInfo SmallPools() {  // when they are full, Bullet allocates on the heap
  btDefaultCollisionConstructionInfo info;
  info.m_defaultMaxPersistentManifoldPoolSize = info.m_defaultMaxCollisionAlgorithmPoolSize = 256;
  return info;
}

// Leads from the transform of a body in Bullet, which is at the centre of mass, to the one of the object.
btTransform Origin(const Body* body) {
  return ToBullet(body ? -body->centerOfMass() : Vec3(), {});
}

}  // namespace

struct Dynamics::Data {
  btDefaultCollisionConfiguration configuration{SmallPools()};
  btCollisionDispatcher dispatcher{&configuration};
  btDbvtBroadphase unusedBroadphase;
  Solver solver;
  BulletWorld world{&dispatcher, &unusedBroadphase, &solver, &configuration};
  btRigidBody staticBody{0, nullptr, nullptr};  // stands for everything that the simulation doesn't move

  // Only for the current step
  std::vector<std::unique_ptr<btTypedConstraint>> constraints;
  std::vector<std::pair<const RigidBody*, const RigidBody*>> jointedPairs;
  std::vector<FoundContact> foundContacts;
  std::vector<const Pair*> awake;
  std::vector<BodyContact> touches;

  void AdjustAllContacts() {
    for (const Pair* pair : awake)
      for (auto [own, other] : {std::pair(pair->a, pair->b), std::pair(pair->b, pair->a)})
        for (int i = 0; own->dynamic && i < pair->contact->points.getNumContacts(); ++i)
          touches.push_back({Body::Of(*own), own, other, &pair->contact->points.getContactPoint(i), own == pair->a});
    std::ranges::sort(touches, {}, [](const BodyContact& touch) {
      return std::tuple(touch.body, touch.own->id, touch.other->id, touch.point);
    });
    for (auto from = touches.begin(); from != touches.end();) {
      auto to = std::find_if(from, touches.end(), [&](const BodyContact& touch) { return touch.body != from->body; });
      AdjustContacts({std::exchange(from, to), to});
    }
    awake.clear();
    touches.clear();
  }

  btRigidBody& BulletOf(const Body* body) { return body ? body->bulletBody() : staticBody; }
  bool MayCollide(const RigidBody* a, const RigidBody* b) const {
    if (a && b && (a->passedBy == b || b->passedBy == a)) return false;
    return std::ranges::none_of(jointedPairs,
                                [&](auto jointed) { return jointed == std::pair(a, b) || jointed == std::pair(b, a); });
  }
};

Dynamics::Dynamics() : m_data(std::make_unique<Data>()) {
  m_data->dispatcher.setDispatcherFlags(0);  // one breaking distance for all contacts, not one for each body's shape
  m_data->staticBody.forceActivationState(ISLAND_SLEEPING);
  btContactSolverInfo& info = m_data->world.getSolverInfo();
  info.m_splitImpulsePenetrationThreshold = 0;  // overlapping bodies are moved apart without gaining speed
  info.m_erp2 = 0.5;
  info.m_solverMode |= SOLVER_USE_2_FRICTION_DIRECTIONS;
}

Dynamics::~Dynamics() = default;

void Dynamics::Update(Body& body) {
  if (!body.isDynamic()) Remove(body);
  else if (!body.bulletBody().isInWorld()) m_data->world.addRigidBody(&body.bulletBody(), 0, 0);
}

void Dynamics::Remove(Body& body) {
  if (!body.bulletBody().isInWorld()) return;
  m_data->world.removeRigidBody(&body.bulletBody());
  body.bulletBody().setIslandTag(-1);
}

void Dynamics::AddJoint(Joint& joint) {
  const Ref<RigidBody>& connected = joint._ConnectedBody;
  if (connected.identity() && !connected) return Destroy(&joint);
  Body *own = Body::Of(joint.Get<RigidBody>()), *other = Body::Of(connected.get());
  if (!own || own == other || (connected && !other)) return;
  if (other && !joint._EnableCollision) m_data->jointedPairs.emplace_back(joint.Get<RigidBody>(), connected.get());

  btRigidBody &a = m_data->BulletOf(other), &b = own->bulletBody();
  auto& anchor = joint.m_anchor;
  if (!anchor || anchor->other != connected) {
    btTransform seen = (a.getWorldTransform() * Origin(other)).inverseTimes(b.getWorldTransform());
    anchor =
        Joint::Anchor{connected, own->centerOfMass(), FromBullet(seen.getOrigin()), FromBullet(seen.getRotation())};
  }
  if (!own->isDynamic() && !(other && other->isDynamic())) return;
  if (!own->isAwake() && !(other && other->isAwake())) return;
  if (!own->isDynamic() && own->isAwake()) other->Wake();
  if (other && !other->isDynamic() && other->isAwake()) own->Wake();

  auto constraint = std::make_unique<btGeneric6DofSpring2Constraint>(
      a, b, Origin(other) * ToBullet(anchor->otherPoint, anchor->otherRotation),
      Origin(own) * ToBullet(anchor->ownPoint, {}));
  auto* spring = dynamic_cast<SpringJoint*>(&joint);
  for (int axis = 0; axis < 6; ++axis) {            // three axes to move along, three to turn about
    constraint->setLimit(axis, spring ? 1 : 0, 0);  // a lower limit above the upper one: free
    constraint->setParam(BT_CONSTRAINT_STOP_ERP, 0.8, axis);
    if (!spring || axis >= 3) continue;
    constraint->enableSpring(axis, true);
    constraint->setStiffness(axis, spring->_Spring);
    constraint->setDamping(axis, spring->_Damper);
  }
  m_data->world.addConstraint(constraint.get());
  m_data->constraints.push_back(std::move(constraint));
}

void Dynamics::UpdateContact(Pair& pair) {
  Body *a = Body::Of(*pair.a), *b = Body::Of(*pair.b);
  bool collides =
      !pair.isOutdated() && Interact(*pair.a, *pair.b) && m_data->MayCollide(pair.a->body.get(), pair.b->body.get());
  Contact::ShapeVersions shapeVersions{pair.a->shapeVersion, pair.b->shapeVersion, a ? a->rebuilds() : 0,
                                       b ? b->rebuilds() : 0};
  if (pair.contact && (!collides || pair.contact->shapeVersions != shapeVersions)) pair.contact = nullptr;
  if (!pair.contact && (collides || pair.touching)) {  // a contact is new, has changed or has ended
    if (a) a->Wake();
    if (b) b->Wake();
  }
  if (!collides || !((a && a->isAwake()) || (b && b->isAwake()))) return;

  if (!pair.contact)
    pair.contact =
        std::make_shared<Contact>(m_data->dispatcher, m_data->BulletOf(a), m_data->BulletOf(b), shapeVersions);
  pair.contact->friction = std::sqrt(std::max(pair.a->collider->_Friction * pair.b->collider->_Friction, 0.0f));
  pair.contact->RefreshPoints();
  m_data->awake.push_back(&pair);

  FoundContact find{.own = a ? pair.a : pair.b, .pair = &pair};
  if (!find.own->geometry.isConvex()) find.own = &find.other();
  if (!find.own->geometry.isConvex()) return;  // two triangle meshes don't collide
  VisitGaps(find.own->geometry, find.other().geometry, [&](const Gap& gap, const std::optional<Triangle>& triangle) {
    m_data->foundContacts.push_back({gap, find.own, find.pair, triangle});
  });
}

void Dynamics::Step(float seconds) {
  AddToContacts(m_data->foundContacts);
  m_data->AdjustAllContacts();
  m_data->world.stepSimulation(seconds, 0);
  for (auto& constraint : m_data->constraints) m_data->world.removeConstraint(constraint.get());
  m_data->constraints.clear();
  m_data->jointedPairs.clear();
}

// A touch begins with the first push or overlap and lasts until the last contact point is gone, so that a body that
// settles gets only one enter.
bool Dynamics::AreTouching(const Pair& pair) {
  for (int i = 0; pair.contact && i < pair.contact->points.getNumContacts(); ++i) {
    const btManifoldPoint& point = pair.contact->points.getContactPoint(i);
    if (pair.touching || point.m_appliedImpulse > 0 || point.m_distance1 <= 0) return true;
  }
  return false;
}

Collision Dynamics::MakeCollision(const Pair& pair, bool forA) {
  Collision collision{*(forA ? pair.a : pair.b)->collider, *(forA ? pair.b : pair.a)->collider};
  int count = pair.contact ? pair.contact->points.getNumContacts() : 0;
  for (int i = 0; i < count; ++i) {
    Gap gap = pair.contact->At(i, forA);
    collision.point += FromBullet(gap.point / count);
    collision.normal += FromBullet(gap.normal);
  }
  collision.normal = collision.normal.Normalized();
  return collision;
}

}  // namespace rt::physics
