#include "runtime/physics/geometry.h"

#include <BulletCollision/CollisionDispatch/btBoxBoxDetector.h>
#include <BulletCollision/CollisionShapes/btBvhTriangleMeshShape.h>
#include <BulletCollision/CollisionShapes/btTriangleShape.h>
#include <BulletCollision/NarrowPhaseCollision/btGjkEpa2.h>
#include <BulletCollision/NarrowPhaseCollision/btGjkPairDetector.h>
#include <BulletCollision/NarrowPhaseCollision/btPointCollector.h>
#include <BulletCollision/NarrowPhaseCollision/btRaycastCallback.h>

#include "runtime/physics/bullet.h"

namespace rt::physics {
namespace {

constexpr double kTouchDistance = 1e-4;  // nearer than this is touching; deeper than this is inside

struct Convex {
  const btConvexShape* shape;
  btTransform place;

  Convex(const btCollisionShape* shape, const btTransform& place)
      : shape(static_cast<const btConvexShape*>(shape)), place(place) {}
  Convex(const PlacedShape& placed) : Convex(placed.shape, placed.place) {}

  btVector3 SupportPoint(const btVector3& direction) const {  // of its core, without the collision margin
    return place * shape->localGetSupportingVertexWithoutMargin(direction * place.getBasis());
  }
};

// The gap between two shapes: negative if only their collision margins overlap, none if they overlap more deeply.
std::optional<Gap> GapUnlessDeep(const Convex& a, const Convex& b) {
  btVoronoiSimplexSolver simplex;
  btGjkPairDetector::ClosestPointInput input;
  input.m_transformA = a.place;
  input.m_transformB = b.place;
  btPointCollector result;
  btGjkPairDetector(a.shape, b.shape, &simplex, nullptr).getClosestPoints(input, result, nullptr);
  if (!result.m_hasResult) return std::nullopt;
  // Bullet may also return a result for cores that overlap. A valid normal separates the two cores.
  const btVector3& normal = result.m_normalOnBInWorld;
  if (normal.dot(a.SupportPoint(-normal) - b.SupportPoint(normal)) <= 0) return std::nullopt;
  return Gap{result.m_distance, result.m_pointInWorld, normal};
}

Gap GapBetween(Convex a, const Convex& b) {
  if (auto gap = GapUnlessDeep(a, b)) return *gap;
  // For a point exactly on a line or in a triangle, Bullet finds no distance: tries again a hair beside it.
  a.place.getOrigin() += btVector3(2e-5, 4e-5, 3e-5);
  if (auto gap = GapUnlessDeep(a, b)) return *gap;

  double skins = a.shape->getMargin() + b.shape->getMargin();
  btGjkEpaSolver2::sResults result;
  for (Vec3 guess : {kUp, kRight, kForward}) {  // now and then the search fails from one of them
    if (!btGjkEpaSolver2::Penetration(a.shape, a.place, b.shape, b.place, ToBullet(guess), result, false)) continue;
    btVector3 normal = a.place.getBasis() * result.normal;
    return {result.distance - skins, result.witnesses[1] + normal * b.shape->getMargin(), normal};
  }
  return {-skins, a.place.getOrigin(), ToBullet(kUp)};
}

bool AreTouching(const Convex& a, const Convex& b) {
  auto gap = GapUnlessDeep(a, b);
  return !gap || gap->width <= 0;
}

// Where a sweep ends. If it starts inside the target, the distance is the negative depth, so the smallest distance is
// always the hit to report.
struct SweepHit {
  double distance;
  btVector3 point, normal;
  Vec2 uv;
};

// Conservative advancement: the whole target lies behind the plane through its nearest point, so the shape can safely
// move up to that plane before it measures again.
std::optional<SweepHit> SweepConvex(Convex moving, const btVector3& direction, double distance, const Convex& target) {
  double travelled = 0;
  for (int round = 0; round < 32 && travelled <= distance; ++round) {
    Gap gap = GapBetween(moving, target);
    if (round == 0 && gap.width < -kTouchDistance) return SweepHit{gap.width, gap.point, gap.normal};
    double closing = -direction.dot(gap.normal);
    if (closing < 1e-4) break;
    if (gap.width <= kTouchDistance) return SweepHit{travelled, gap.point, gap.normal};
    travelled += gap.width / closing;
    moving.place.getOrigin() += direction * (gap.width / closing);
  }
  return std::nullopt;
}

btBvhTriangleMeshShape& Triangles(const PlacedShape& mesh) {
  return *static_cast<btBvhTriangleMeshShape*>(mesh.shape);
}

// Calls `visit` with each triangle that a shape may touch on its way.
template <class Visit>
void VisitTriangles(const PlacedShape& mesh, const Convex& moving, const btVector3& motion, Visit visit) {
  struct Callback : btTriangleCallback {
    Callback(const btTransform& place, Visit& visit) : place(place), visit(visit) {}
    void processTriangle(btVector3* corners, int, int) override {
      btTriangleShape triangle(corners[0], corners[1], corners[2]);
      triangle.setMargin(0);
      visit(Convex(&triangle, place));
    }
    const btTransform& place;
    Visit& visit;
  } callback(mesh.place, visit);

  btTransform from = mesh.place.inverseTimes(moving.place);
  btVector3 min, max;
  moving.shape->getAabb(from, min, max);
  min -= ToBullet(kOne * kContactDistance);
  max += ToBullet(kOne * kContactDistance);
  if (motion.fuzzyZero()) return Triangles(mesh).processAllTriangles(&callback, min, max);
  Triangles(mesh).performConvexcast(&callback, from.getOrigin(), mesh.place.invXform(moving.place.getOrigin() + motion),
                                    min - from.getOrigin(), max - from.getOrigin());
}

Vec2 UvAt(const MeshShape& mesh, int triangle, const btVector3& point) {
  if (mesh.uv.empty()) return {};
  auto corner = [&](int i) { return ToBullet(mesh.corners[triangle * 3 + i % 3]); };
  double whole = (corner(1) - corner(0)).cross(corner(2) - corner(0)).length();
  Vec2 uv;
  for (int i = 0; i < 3; ++i) {
    double opposite = (corner(i + 1) - point).cross(corner(i + 2) - point).length();
    uv = uv + mesh.uv[triangle * 3 + i] * float(opposite / whole);
  }
  return uv;
}

std::optional<SweepHit> RayOnTriangles(const btVector3& from, const btVector3& motion, const Geometry& target) {
  struct Nearest : btTriangleRaycastCallback {
    using btTriangleRaycastCallback::btTriangleRaycastCallback;
    btScalar reportHit(const btVector3& hitNormal, btScalar share, int, int index) override {
      normal = hitNormal;
      triangle = index;
      return share;
    }
    btVector3 normal;
    int triangle = -1;
  };
  PlacedShape mesh(target);
  Nearest hit(mesh.place.invXform(from), mesh.place.invXform(from + motion));
  Triangles(mesh).performRaycast(&hit, hit.m_from, hit.m_to);
  if (hit.triangle < 0) return std::nullopt;
  return SweepHit{motion.length() * hit.m_hitFraction, from + motion * hit.m_hitFraction,
                  mesh.place.getBasis() * hit.normal,
                  UvAt(*target.mesh, hit.triangle, hit.m_from.lerp(hit.m_to, hit.m_hitFraction))};
}

std::optional<SweepHit> FindSweepHit(const Geometry& moving, const btVector3& direction, double distance,
                                     const Geometry& target) {
  if (!target.isConvex() && moving.shape.halfSize() == Vec3())
    return RayOnTriangles(ToBullet(moving.shape.center), direction * distance, target);
  PlacedShape a(moving), b(target);
  if (target.isConvex()) return SweepConvex(a, direction, distance, b);

  std::optional<SweepHit> first;
  VisitTriangles(b, a, direction * distance, [&](const Convex& triangle) {
    auto stop = SweepConvex(a, direction, first ? std::max(first->distance, 0.0) : distance, triangle);
    if (stop && (!first || stop->distance < first->distance)) first = stop;
  });
  return first;
}

// A quick test that settles most cases: whether the target lies wholly beside the sweep, or beyond its end. When it
// lies straight ahead, `aside` has no reliable direction, but its length is near 0, so the first test is false as it
// should be.
bool IsOutOfReach(const Shape& target, const Shape& moving, Vec3 direction, float distance) {
  const Vec3 offset = target.center - moving.center;
  const float ahead = Dot(offset, direction);
  const Vec3 aside = offset - direction * ahead;
  auto isBeyond = [&](float gap, Vec3 axis) {
    return gap > moving.Reach(axis) + target.Reach(axis) + kContactDistance;
  };
  return isBeyond(aside.Length(), aside.Normalized()) || isBeyond(ahead - distance, direction);
}

bool IsAbove(const btVector3& point, const Triangle& triangle, const btVector3& face) {
  for (int i = 0; i < 3; ++i)
    if (face.dot((triangle[(i + 1) % 3] - triangle[i]).cross(point - triangle[i])) < 0) return false;
  return true;
}

void VisitGapsToTriangle(const Convex& body, const Convex& piece, const GapVisitor& visit) {
  Gap gap = GapBetween(body, piece);
  if (gap.width > kContactDistance) return;
  const btVector3* corners = static_cast<const btTriangleShape*>(piece.shape)->m_vertices1;
  Triangle triangle{piece.place * corners[0], piece.place * corners[1], piece.place * corners[2]};
  visit(gap, triangle);

  // Adds the corners of the side on which the body lies: with only one point a box would rock for ever. Search
  // directions that are slightly tilted from straight down find these corners.
  btVector3 face = (triangle[1] - triangle[0]).cross(triangle[2] - triangle[0]), u, v;
  if (face.fuzzyZero() || std::abs(face.normalize().dot(gap.normal)) < 0.99) return;
  btVector3 up = face.dot(gap.normal) > 0 ? face : -face;
  btPlaneSpace1(up, u, v);
  for (const btVector3& aside : {u + v * 0.3, v - u * 0.3, -u - v * 0.3, u * 0.3 - v}) {
    btVector3 corner = body.SupportPoint(aside * 0.1 - up) - up * body.shape->getMargin();
    double width = up.dot(corner - triangle[0]);
    if (width <= kContactDistance && width > gap.width - kContactDistance && IsAbove(corner, triangle, face))
      visit({width, corner - up * width, up}, triangle);
  }
}

// Bullet's test of two boxes finds all contact points at once, but only when the boxes overlap: so we enlarge the
// first.
void VisitGapsOfBoxes(const PlacedShape& a, const PlacedShape& b, const GapVisitor& visit) {
  struct Result : btDiscreteCollisionDetectorInterface::Result {
    Result(const btMatrix3x3& axes, const GapVisitor& visit) : axes(axes), visit(visit) {}
    void setShapeIdentifiersA(int, int) override {}
    void setShapeIdentifiersB(int, int) override {}
    void addContactPoint(const btVector3& normal, const btVector3& point, btScalar width) override {
      double added = (normal * axes).absolute().dot(ToBullet(kOne * kContactDistance));
      visit({width + added, point, normal}, {});
    }
    const btMatrix3x3& axes;
    const GapVisitor& visit;
  } result(a.place.getBasis(), visit);
  btBoxShape larger(static_cast<btBoxShape*>(a.shape)->getHalfExtentsWithMargin() + ToBullet(kOne * kContactDistance));
  btBoxBoxDetector::ClosestPointInput input;
  input.m_transformA = a.place;
  input.m_transformB = b.place;
  btBoxBoxDetector(&larger, static_cast<btBoxShape*>(b.shape)).getClosestPoints(input, result, nullptr);
}

}  // namespace

bool Geometry::isConvex() const {
  return !mesh || mesh->convex;
}

void VisitGaps(const Geometry& convex, const Geometry& other, const GapVisitor& visit) {
  PlacedShape a(convex), b(other);
  if (!other.isConvex())
    VisitTriangles(b, a, {0, 0, 0}, [&](const Convex& triangle) { VisitGapsToTriangle(a, triangle, visit); });
  else if (a.shape->getShapeType() == BOX_SHAPE_PROXYTYPE && b.shape->getShapeType() == BOX_SHAPE_PROXYTYPE)
    VisitGapsOfBoxes(a, b, visit);
  else if (Gap gap = GapBetween(a, b); gap.width <= kContactDistance) visit(gap, {});
}

bool Overlaps(const Geometry& a, const Geometry& b) {
  // A quick test for nearly every case, with two points of the cores that lie close to each other: either they are near
  // enough, or there is a gap along the line between them.
  Vec3 inB = b.shape.NearestInCore(a.shape.NearestInCore(b.shape.center));
  Vec3 between = inB - a.shape.NearestInCore(inB);
  float radii = a.shape.radius + b.shape.radius;
  if (between.LengthSquared() > radii * radii + 1e-10f) {
    Vec3 axis = between.Normalized();
    if (Dot(b.shape.center - a.shape.center, axis) > a.shape.Reach(axis) + b.shape.Reach(axis)) return false;
  } else if (!a.mesh && !b.mesh) {
    return true;
  }

  if (!a.isConvex()) return b.isConvex() && Overlaps(b, a);
  PlacedShape first(a), second(b);
  if (b.isConvex()) return AreTouching(first, second);
  bool found = false;
  VisitTriangles(second, first, {0, 0, 0},
                 [&](const Convex& triangle) { found = found || AreTouching(first, triangle); });
  return found;
}

std::optional<CastHit> Sweep(const Geometry& moving, Vec3 direction, float distance, const Geometry& target) {
  if (IsOutOfReach(target.shape, moving.shape, direction, distance)) return std::nullopt;
  auto stop = FindSweepHit(moving, ToBullet(direction), distance, target);
  if (!stop) return std::nullopt;
  return CastHit{.distance = float(std::max(stop->distance, 0.0)),
                 .point = FromBullet(stop->point),
                 .normal = FromBullet(stop->normal),
                 .uv = stop->uv,
                 .inside = stop->distance < 0};
}

}  // namespace rt::physics
