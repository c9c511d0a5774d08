/*
 * Tests casts and overlaps by building small scenes with the Stage helpers, querying them and
 * comparing the names, distances and normals that come back. Shared shortcuts turn results into
 * lists of names, so a wrong order or a missing collider shows in one comparison. Hand-worked
 * tables cover exact positions, while random scenes play sweeps against overlaps. Apart from the
 * allocation test, scenes are queried without a physics step, so a change to a collider has to
 * show in the next query by itself.
 */
#include "kit/allocations.h"
#include "physics/stage.h"

namespace physics_test {

class Query : public Stage {
 protected:
  static Texts Names(std::span<CastHit> hits) {
    Texts names;
    for (CastHit& hit : hits) names.push_back(hit.collider->name());
    return names;
  }
  // Names come in the order the overlap returns them. Triggers are included by default, so a check
  // for solid colliders alone has to pass Triggers::Ignore.
  static Texts At(const Shape& shape, LayerMask mask = kAllLayers, Triggers triggers = Triggers::Include) {
    std::vector<Collider*> found;
    Texts names;
    for (Collider* collider : Physics::Overlap(shape, found, mask, triggers)) names.push_back(collider->name());
    return names;
  }
  CastHit buffer[8];
};

TEST_F(Query, EveryQueryShapeHitsEveryColliderType) {
  // All have their top at (0, 0, 0), and the shapes their bottom 3 above it.
  std::function<Collider&()> targets[] = {
      []() -> Collider& { return Floor(); },
      []() -> Collider& {
        return Ball("ball", {0, -2, 0}, 2);
      },
      []() -> Collider& {
        return Capsule("capsule", {0, -1, 0});
      },
      []() -> Collider& { return Grid(4); },
      []() -> Collider& {
        auto& hull = Model("hull", {0, -2, 0}, Part::Shape::Cylinder, kOne * 4);
        hull.SetConvex(true);
        return hull;
      },
  };
  // Bottoms worked out: the sphere 3.5 - 0.5 = 3, the upright capsule 3.3 - 0.3 = 3, the lying one
  // 4 - 1 = 3, and the box 4 - 1 = 3, as Shape::Box takes half sizes.
  const Shape shapes[] = {Shape::Point({0, 3, 0}), Shape::Sphere({0, 3.5f, 0}, 0.5f),
                          Shape::Capsule({0, 5, 0}, {0, 3.3f, 0}, 0.3f), Shape::Capsule({-1, 4, 0}, {1, 4, 0}, 1),
                          Shape::Box({0, 4, 0}, {2, 1, 0.5f}, Quat::Euler(0, 30, 0))};
  for (auto& target : targets) {
    Clear();
    Collider& collider = target();
    if (collider.name() == "grid") collider.transform().SetPosition({-2, 0, -2});
    for (const Shape& shape : shapes) {
      SCOPED_TRACE(fmt::format("shape {} on {}", &shape - shapes, collider.name()));
      // The direction is 7 long but the expected distance is 3, so distances are in world units,
      // not multiples of the direction.
      auto hit = Physics::Cast(shape, {0, -7, 0}, 3.1f);
      ASSERT_TRUE(hit);
      EXPECT_EQ(hit->collider, &collider);
      EXPECT_NEAR(hit->distance, 3, 0.003f);
      EXPECT_NEAR(hit->point.y, 0, 0.003f);
      EXPECT_TRUE(Near(hit->normal, kUp));
      EXPECT_FALSE(Physics::Cast(shape, -kUp, 2.9f));
      EXPECT_FALSE(Physics::Cast(shape, kUp, 100));
      EXPECT_FALSE(Physics::Cast(shape, kRight, INFINITY));
    }
  }
}

TEST_F(Query, CastFromInsideColliderReturnsOutwardNormal) {
  // A null hits means that the cast must find nothing; the fields after it are then zeroed and not
  // looked at.
  struct Case {
    const char* name;
    Shape shape;
    const char* hits;  // cast 0.05 down
    float distance;
    Vec3 normal;
    bool inside;
  };
  const Vec3 half = kOne / 2;
  // With a half size of 0.5, a box centred at 0.49 reaches 0.01 into the floor and is inside, at
  // 0.5 it only touches, and at 0.53 it has 0.03 to fall. The wall spans x 4.5 to 5.5, so the
  // sphere at 5.2 is nearer to the right face and its way out is to the right.
  const Case cases[] = {
      {"box sunk into the floor", Shape::Box({0, 0.49f, 0}, half), "floor", 0, kUp, true},
      {"turned box, barely", Shape::Box({70, 0.4995f, 70}, half, Quat::Euler(0, 40, 0)), "floor", 0, kUp, true},
      {"box right on the floor", Shape::Box({0, 0.5f, 0}, half), "floor", 0, kUp, false},
      {"box just above", Shape::Box({0, 0.53f, 0}, half), "floor", 0.03f, kUp, false},
      {"box pressed to the wall", Shape::Box({4.01f, 3, 0}, half), "wall", 0, -kRight, true},
      {"box right at the wall", Shape::Box({4, 3, 0}, half), nullptr},
      {"box sunk into a mesh", Shape::Box({2, 9.49f, 2}, half), "grid", 0, kUp, true},
      {"sphere sunk into a mesh", Shape::Sphere({1.1f, 9.3f, 1.2f}, 0.5f), "grid", 0, kUp, true},
      {"sphere deep in the wall", Shape::Sphere({5.2f, 3, 0}, 0.2f), "wall", 0, kRight, true},
      {"capsule in the floor", Shape::Capsule({0, 0.3f, 0}, {0, 1, 0}, 0.4f), "floor", 0, kUp, true},
      {"ray in the wall", Shape::Point({4.6f, 3, 0}), "wall", 0, -kRight, true},
  };
  Floor();
  Box("wall", {5, 4, 0}, {1, 8, 8}).transform().SetRotation(Quat::Euler(90, 0, 0));
  Grid(4).transform().SetPosition({0, 9, 0});
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    auto hits = Physics::CastAll(c.shape, -kUp, 0.05f, buffer);
    ASSERT_EQ(Names(hits), c.hits ? Texts{c.hits} : Texts{});
    if (!c.hits) continue;
    EXPECT_NEAR(hits[0].distance, c.distance, 1e-4f);
    EXPECT_TRUE(Near(hits[0].normal, c.normal));
    EXPECT_EQ(hits[0].inside, c.inside);
    // Cast passes over a collider that the shape starts inside, while CastAll reports it at
    // distance 0 with the inside flag. Touching without depth is a hit for both.
    EXPECT_EQ(Physics::Cast(c.shape, -kUp, 0.05f).has_value(), !c.inside);
  }
}

TEST_F(Query, HitsAreSortedAndFiltered) {
  // Created out of distance order, so sorting has to show. The ball aside is missed because it is
  // 0.8 to the side, more than the radii 0.5 + 0.2.
  Ball("far", {0, 0, 9});
  Zone("zone", {0, 0, 6});
  Capsule("self", {});
  Box("shy", {0, 0, 3}).object().SetLayer(1);
  Ball("aside", {0.8f, 0, 4});
  Shape eye = Shape::Sphere({0, 0.2f, 0}, 0.2f);

  std::vector<CastHit> all;
  EXPECT_EQ(Names(Physics::CastAll(eye, kForward, 100, all)), (Texts{"self", "shy", "zone", "far"}));
  EXPECT_NEAR(all[0].normal.y, 0, 1e-3f);  // from its axis, the way out is sideways
  EXPECT_EQ(Names(Physics::CastAll(eye, kForward, 100, std::span(buffer, 2))), (Texts{"self", "shy"}));
  // ~2u clears bit 1, the layer of shy, and the trigger filter drops zone.
  EXPECT_EQ(Names(Physics::CastAll(eye, kForward, 100, buffer, ~2u, Triggers::Ignore)), (Texts{"self", "far"}));
  EXPECT_EQ(Physics::Cast(eye, kForward, 100).value().collider->name(), "shy");
  EXPECT_EQ(Physics::Cast(eye, kForward, 100, 1).value().collider->name(), "zone");
  EXPECT_TRUE(Physics::CastAll(eye, {}, 100, buffer).empty());
  EXPECT_TRUE(Physics::CastAll(eye, {NAN, 0, 0}, 100, buffer).empty());

  // Covers z 1.4 to 8.6, so it reaches far, whose near side is at 8.5, but not self. The expected
  // names follow the order of creation, not distance.
  Shape around = Shape::Capsule({0, 0, 2}, {0, 0, 8}, 0.6f);
  EXPECT_EQ(At(around), (Texts{"far", "zone", "shy", "aside"}));
  EXPECT_EQ(At(around, 1, Triggers::Ignore), (Texts{"far", "aside"}));
  Collider* two[2];
  EXPECT_EQ(Physics::Overlap(around, two).size(), 2u);
}

TEST_F(Query, SeesMovedCollidersBeforeNextPhysicsStep) {
  SceneObject& parent = Make("parent", {});
  auto& box = Box("box", {}, kOne, &parent);
  Shape here = Shape::Point({}), there = Shape::Point({20, 0, 0});
  const Texts found{"box"}, none;
  EXPECT_EQ(At(here), found);
  parent.transform().SetPosition({20, 0, 0});
  EXPECT_EQ(At(here), none);
  EXPECT_EQ(At(there), found);
  // Centred at x 20 with a size of 41, the box spans -0.5 to 40.5 and so reaches the origin again.
  box.SetSize({41, 1, 1});
  EXPECT_EQ(At(here), found);
  box.SetCenter({0, 1, 0});
  EXPECT_EQ(At(here), none);
  box.SetCenter({});
  box.object().SetLayer(2);
  EXPECT_EQ(At(here, 1), none);
  EXPECT_EQ(At(here, 4), found);
  box.SetTrigger(true);
  EXPECT_EQ(At(here, 4, Triggers::Ignore), none);
  // A position that is not a number takes the collider out of the results; the finite one after it
  // must bring the collider back.
  parent.transform().SetPosition({NAN, 0, 0});
  EXPECT_EQ(At(here), none);
  parent.transform().SetPosition({});
  EXPECT_EQ(At(here), found);
  parent.SetActive(false);
  EXPECT_EQ(At(here), none);
}

TEST_F(Query, RayOnMeshReturnsTextureCoordinates) {
  auto& map = Grid(4);
  map.transform().SetLocalScale({10, 1, 5});
  // The grid now covers x 100 to 120 and z 0 down to -40: local z, 4 * 5 long, turns to +x, and
  // local x, 4 * 10 long, to -z.
  map.transform().SetPlace({100, 2, 0}, Quat::Euler(0, 90, 0));
  Box("cloud", {100, 50, 0}, {99, 1, 99});
  for (Vec2 uv : {Vec2{0.3f, 0.9f}, Vec2{0.7f, 0.05f}, Vec2{0.5f, 0.5f}}) {
    Vec3 spot = map.transform().ToWorld({uv.x * 4, 0, uv.y * 4});
    // The cloud lies between the start and the map, but a cast given one collider tests that one
    // alone.
    auto hit = Physics::Cast(Shape::Point(spot + kUp * 100), -kUp, 1000, map);
    ASSERT_TRUE(hit);
    EXPECT_TRUE(Near(hit->point, spot));
    EXPECT_LT((hit->uv - uv).Length(), 1e-5f);
  }
  EXPECT_FALSE(Physics::Cast(Shape::Point({99, 100, 0}), -kUp, 1000, map));
  map.SetMesh(nullptr);
  EXPECT_FALSE(Physics::Cast(Shape::Point({101, 100, -1}), -kUp, 1000, map));
}

// A sweep and an overlap are found in different ways, so each checks the other.
TEST_F(Query, CastHitsWhereShapeFirstOverlapsTarget) {
  auto number = [](float from, float to) { return std::uniform_real_distribution(from, to)(randomEngine()); };
  auto vector = [&](float from, float to) { return Vec3{number(from, to), number(from, to), number(from, to)}; };
  int hits = 0;
  for (int i = 0; i < 1200; ++i) {
    SCOPED_TRACE(i);
    Clear();
    // The target goes by i % 4 and the shape by i % 3, so 12 rounds in a row cover each pair once,
    // and 1200 rounds cover each pair 100 times.
    Collider& target = i % 4 == 0   ? static_cast<Collider&>(Ball("ball", {}))
                       : i % 4 == 1 ? static_cast<Collider&>(Capsule("capsule", {}))
                       : i % 4 == 2 ? static_cast<Collider&>(Box("box", {}))
                                    : Model("wedge", {}, Part::Shape::Wedge);
    target.transform().SetRotation(Quat::Euler(vector(0, 360)));
    target.transform().SetLocalScale(vector(0.3f, 3));
    Vec3 start = vector(-1, 1).Normalized() * 8, direction = (vector(-2, 2) - start).Normalized();
    Shape shape = i % 3 == 0   ? Shape::Sphere(start, number(0.1f, 1))
                  : i % 3 == 1 ? Shape::Capsule(start, start + vector(-1, 1), number(0.1f, 1))
                               : Shape::Box(start, vector(0.1f, 1), Quat::Euler(vector(0, 360)));
    auto touches = [shape](Vec3 shift, float size = 1) {
      Shape moved{shape.center, shape.rotation, shape.core * size, shape.radius * size};
      moved.center += shift;
      return !At(moved).empty();
    };
    auto hit = Physics::Cast(shape, direction, 16);
    // Walks the path in steps of 0.25 up to the hit, or the full 16 on a miss. Shrinking the shape
    // to 95% keeps a near graze from counting as a hit that the sweep overlooked.
    for (float way = 0; way < (hit ? hit->distance : 16); way += 0.25f) ASSERT_FALSE(touches(direction * way, 0.95f));
    if (!hit) continue;
    ++hits;
    // Backing off 0.01 along the normal must part the two, and going 0.01 against it must join
    // them, which pins down both distance and normal.
    ASSERT_FALSE(touches(direction * hit->distance + hit->normal * 0.01f));
    ASSERT_TRUE(touches(direction * hit->distance - hit->normal * 0.01f));
    if (target.name() == "wedge") continue;  // hollow: the way out of one triangle may lead into the next

    shape.center = vector(-0.1f, 0.1f);
    auto inside = Physics::CastAll(shape, direction, 1, buffer);
    ASSERT_TRUE(inside.size() == 1 && inside[0].inside);
    // The way out leads through the surface, at the point of the hit.
    Vec3 out = inside[0].normal;
    EXPECT_NEAR(Dot(inside[0].point, out), target.shape().Reach(out), 0.01f);
  }
  // Rounds that miss skip the contact checks, so without enough hits the test would prove little.
  EXPECT_GT(hits, 400);
}

TEST_F(Query, RayAimedAtObjectHitsAtAnyDistance) {
  auto number = [](float from, float to) { return std::uniform_real_distribution(from, to)(randomEngine()); };
  Ball("ball", {31, 2, -47});
  for (int i = 0; i < 2000; ++i) {
    // The ray starts at the centre minus way and runs along way, so it must pass through the
    // centre. At least 2 of distance keeps the start outside the radius of 0.5.
    const Vec3 way = Vec3{number(-1, 1), number(-1, 1), number(-1, 1)}.Normalized() * number(2, 200);
    ASSERT_TRUE(Physics::Cast(Shape::Point(Vec3{31, 2, -47} - way), way, INFINITY)) << i;
  }
}

TEST_F(Query, TemplateCollidersKeepSizeAndBounds) {
  AddFile("thing.object.json", R"({"name": "thing", "position": [10, 0, 0], "rotation": [0, 90, 0], "scale": [2, 1, -3],
    "RigidBody": {"_Constraints": "PositionY|Rotation", "_IsKinematic": true},
    "BoxCollider": {"_Center": [1, 1, 0], "_Size": [1, 2, 4]},
    "SphereCollider": {"_Radius": 2, "_IsTrigger": true},
    "CapsuleCollider": {"_Radius": 0.5, "_Height": 4, "_Axis": "Z", "enabled": false},
    "MeshCollider": {"_Mesh": {"parts": [{"shape": "Box", "at": [0, 5, 0]}]}}})");
  auto* original = Resources::Load<SceneObject>("thing");
  ASSERT_TRUE(original);
  // The loaded template is not part of the world, so queries must not see its colliders until it
  // is copied.
  EXPECT_EQ(At(Shape::Sphere({}, 99)), Texts{});
  SceneObject& thing = *World::current().Copy(*original);
  // Of the four colliders the sphere is a trigger and the capsule is disabled, which leaves the
  // box and the mesh.
  EXPECT_EQ(At(Shape::Sphere({}, 99), kAllLayers, Triggers::Ignore).size(), 2u);
  EXPECT_EQ(thing.Get<RigidBody>()->constraints(), ~(Freeze::PositionX | Freeze::PositionZ));
  EXPECT_EQ(thing.Get<SphereCollider>()->radius(), 2);

  // The quarter turn takes local x to -z and local z to x. The box centre (1, 1, 0) scales to (2,
  // 1, 0) and lands at (10, 1, -2); its half size (0.5, 1, 2) scales to (1, 1, 6) and turns to (6,
  // 1, 1). The sphere takes the largest scale: 2 * 3 = 6.
  const Bounds expected[] = {
      {{10, 1, -2}, {6, 1, 1}}, {{10, 0, 0}, {6, 6, 6}}, {{10, 0, 0}, {6, 1, 1}}, {{10, 5, 0}, {1.5f, 0.5f, 1}}};
  // Needs the colliders in the order of the table. The pointer moves on in the second check, so
  // the centre has to be compared first.
  for (const Bounds* bounds = expected; Collider * collider : thing.GetAll<Collider>()) {
    EXPECT_TRUE(Near(collider->bounds().center, bounds->center)) << collider->type().name;
    EXPECT_TRUE(Near(collider->bounds().extents, bounds++->extents)) << collider->type().name;
  }
}

#ifdef __SANITIZE_ADDRESS__
TEST_F(Query, AllocatesNothing) {
  int& allocations = kit::allocations();
  Floor();
  Grid(4);
  auto& capsule = Capsule("capsule", {});
  Step();
  // Setup must have counted something, or the zero below would prove nothing. The exchange also
  // resets the counter.
  ASSERT_GT(std::exchange(allocations, 0), 0);

  capsule.transform().SetPosition({1, 1, 1});
  Collider* found[8];
  // Results go into fixed arrays. Each of the three queries must find floor, grid and capsule,
  // which makes 9.
  std::size_t count = Physics::CastAll(Shape::Box({1, 0.4f, 1}, kOne / 2), -kUp, 1, buffer).size() +
                      Physics::CastAll(Shape::Point({1, 9, 1}), -kUp, 10, buffer).size() +
                      Physics::Overlap(Shape::Sphere({1, 0, 1}, 1), found).size();
  EXPECT_EQ(allocations, 0);
  EXPECT_EQ(count, 9u);
}
#endif

}  // namespace physics_test
