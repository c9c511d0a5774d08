/*
 * Walks agents frame by frame over small baked grounds and checks where they end up, how close
 * they pass to things and when they keep or lose a path. A test bakes its ground, places agents
 * with Make or Walker, steps the world and compares positions within a tolerance. Tests that
 * change `settings` do so before they bake. Cases that share a ground disable or destroy their
 * agents at the end, or these would stand in the way of the next case. `path` belongs to the
 * fixture, and each search that is given it fills it anew.
 */
#include <random>

#include "kit/allocations.h"
#include "nav/ground_test.h"
#include "runtime/nav/nav_agent.h"
#include "runtime/nav/nav_ground.h"
#include "runtime/nav/nav_obstacle.h"
#include "runtime/scene/resources.h"

namespace test {

using rt::NavAgent;

class NavAgents : public GroundTest {
 protected:
  template <class T = NavAgent>
  static T& Make(Vec3 position) {
    // The object is put in place before the component is added, so an agent starts where it stands
    // and not at the origin.
    rt::SceneObject& object = rt::World::current().Create("thing");
    object.transform().SetPosition(position);
    return object.Add<T>();
  }

  static NavAgent& Walker(Vec3 from, Vec3 to, int priority = 50) {
    NavAgent& agent = Make(from);
    agent._Priority = priority;
    // True means only that the goal was accepted. The path is found in a later step and may still
    // fail, as it does behind a closed wall.
    EXPECT_TRUE(agent.SetDestination(to));
    return agent;
  }

  static Vec3 At(const rt::Component& component) { return component.transform().position(); }

  // Steps frames and gives the least of what is measured after each.
  static float Least(int frames, auto measure) {
    // Infinity gives way to the first measurement; with no frames it would be the result.
    float least = INFINITY;
    while (frames-- > 0) {
      Step();
      least = std::min(least, measure());
    }
    return least;
  }
};

TEST_F(NavAgents, WalkAroundWallAtTheirSpeedAtAnyFrameRate) {
  Bake({Floor(), Wall(-15, 5)});
  for (float seconds : {0.005f, 0.02f, 0.1f, 0.33f}) {
    SCOPED_TRACE(seconds);
    NavAgent& agent = Walker({-5, 0, 0}, {5, 0, 0});
    agent._Speed = 5;
    EXPECT_TRUE(agent.isPathPending());
    EXPECT_GT(agent.remainingDistance(), 100) << "nobody may take it for arrived";
    float time = 0;
    for (; time < 10 && agent.remainingDistance() > 0.01f; time += seconds) {
      Vec3 before = At(agent);
      Step(1, seconds);
      // No frame may carry it farther than its speed allows, for instance 0.5 in 0.1 s at speed 5.
      // The extra 0.001 is for rounding.
      ASSERT_LE(rt::Distance(before, At(agent)), 5 * seconds + 0.001f);
      ASSERT_EQ(MaskAt(At(agent)), 1u);
    }
    // The way round the end of the wall is about 15.3 long, which takes 3.06 s at speed 5. The
    // tolerance grows with the frame time, from 0.21 s at 0.005 to 0.86 s at 0.33, since arrival
    // is noticed only at the end of a frame.
    EXPECT_NEAR(time, 15.3f / 5 + 0.15f, 0.2f + 2 * seconds);
    Step(10, seconds);
    EXPECT_TRUE(Near(At(agent), {5, 0, 0}));
    EXPECT_LT(rt::DegreesBetween(agent.transform().forward(), {1, 0, -1.2f}), 10);
    EXPECT_TRUE(Near(agent.velocity(), {}));
    EXPECT_TRUE(agent.hasPath());
    rt::World::current().DestroyImmediate(&agent.object());
  }
}

// Slivers, seams of tiles and goals on edges come about only in such numbers.
TEST_F(NavAgents, ArriveOnClutteredHillyGroundWithoutJumping) {
  // The seed is fixed, so each run gets the same clutter and a failure can be repeated by its walk
  // number.
  std::mt19937 chance(2);
  auto between = [&](float low, float high) { return low + (high - low) * float(chance() % 10000) / 10000; };
  auto anywhere = [&](float y) { return Vec3{between(-14, 14), y, between(-14, 14)}; };
  NavAgent& agent = Make({});
  int walks = 0;
  for (int level = 0; level < 8; ++level) {
    Sources sources{Floor()};
    for (int i = 0; i < 25; ++i) {
      Vec3 at = anywhere(1), size{between(0.2f, 6), 4, between(0.2f, 2)};
      sources.push_back(Source(Shape::Box, at, size, kHole, {0, between(0, 360), 0}));
    }
    for (int i = 0; i < 6; ++i) sources.push_back(Source(Shape::Sphere, anywhere(-7.3f), {8, 0, 0}));
    for (int i = 0; i < 6; ++i) sources.push_back(Source(Shape::ModifierBox, anywhere(0), {4, 4, 4}, kLight));
    Bake(sources);
    for (int i = 0; i < 150; ++i) {
      // A random start or goal may lie in a hole, and such a try is skipped. The count at the end
      // makes sure that more than 1000 of the 1200 tries were real walks.
      if (!agent.Warp(anywhere(0)) || !agent.FindPath(anywhere(0), path)) continue;
      SCOPED_TRACE(++walks);
      agent._Speed = between(1, 9);
      agent.SetPath(path);
      // Every third walk uses long frames. The time allowed is that of the path at full speed plus
      // 2 s: 18 units at speed 9 have to be done within 4 s.
      float seconds = i % 3 ? 0.02f : 0.1f, allowed = path.Length() / agent._Speed + 2;
      for (float time = 0; agent.remainingDistance() > 0.02f; time += seconds) {
        Vec3 before = At(agent);
        float left = agent.remainingDistance();
        Step(1, seconds);
        ASSERT_LT(time, allowed);
        // Height is left out, as the hills add to it. Sideways a frame may give up to twice the
        // normal step, and the remaining way may grow by less than 1.5, so a jump or a sudden long
        // detour fails.
        ASSERT_LT(rt::WithoutHeight(At(agent) - before).Length(), agent._Speed * seconds * 2);
        ASSERT_LT(agent.remainingDistance(), left + 1.5f);
      }
      // Compared with the last corner and not with the random goal, because the path may end
      // elsewhere than was asked.
      ASSERT_TRUE(Near(At(agent), path.corners().back(), 0.3f));
    }
  }
  EXPECT_GT(walks, 1000);
}

TEST_F(NavAgents, SpeedTurnRateAndAreasComeFromContent) {
  Bake({Floor(), Source(Shape::ModifierBox, {0, 0, -8}, {40, 2, 2}, kLight)});
  // The mask 33 is 32 + 1, which allows areas 0 and 5 and leaves out the strip baked above.
  AddFile("pig.object.json", R"({"name": "pig", "NavAgent": {"_Speed": 2, "_AngularSpeed": 90, "_AreaMask": 33}})");
  auto* pig = rt::World::current().Copy(*rt::Resources::Load<NavAgent>("pig"), Vec3{0, 0.5f, 0}, rt::Quat());
  pig->SetDestination({0, 0, -5});
  // One second at 0.02 s a frame: 2 units at speed 2, and 90 of the 180 degrees that it has to
  // turn. It therefore faces sideways, and either side will do, hence the absolute value.
  Step(50);
  EXPECT_TRUE(Near(At(*pig), {0, 0, -2}, 0.1f));
  EXPECT_NEAR(std::abs(pig->transform().forward().x), 1, 0.001f);
  pig->Move({0, 0, -20});
  EXPECT_TRUE(Near(At(*pig), {0, 0, -7}, 0.2f)) << "the light is not among its areas";
  // The search may use all areas and so leads across the strip. The agent has to refuse such a
  // path, as its own mask does not allow the strip.
  Navigation::FindPath(At(*pig), {0, 0, -12}, rt::kAllNavAreas, path);
  EXPECT_FALSE(pig->SetPath(path));
}

TEST_F(NavAgents, UnreachableGoalGivesNoPathButPartialPathWorks) {
  Bake({Floor(), Wall(-15, 15)});
  NavAgent& agent = Walker({-5, 0, 0}, {5, 0, 0});
  Step();
  EXPECT_FALSE(agent.isPathPending());
  EXPECT_FALSE(agent.hasPath());
  EXPECT_EQ(agent.remainingDistance(), 0);
  // This goal lies off the floor and is refused at once, unlike the one behind the wall, which was
  // accepted and failed only when the path was sought.
  EXPECT_FALSE(agent.SetDestination({-20, 0, 0}));
  EXPECT_FALSE(agent.SetPath(path));

  // FindPath alone gives the agent nothing; SetPath does. The path is partial and ends at the near
  // side of the wall, so the agent stops about 0.6 before its middle.
  ASSERT_TRUE(agent.FindPath({5, 0, 0}, path));
  EXPECT_FALSE(agent.hasPath());
  ASSERT_TRUE(agent.SetPath(path));
  Step(100);
  EXPECT_TRUE(Near(At(agent), {-0.6f, 0, 0}, 0.2f));
  EXPECT_LT(agent.remainingDistance(), 0.05f);
}

TEST_F(NavAgents, StandStillWhileStoppedPausedResetOrDisabled) {
  Bake({Floor()});
  struct Case {
    const char* what;
    // Called with true to halt the agent and with false to release it. ResetPath ignores the flag
    // and simply runs twice. The paused case has to set the time scale back to 1, or later cases
    // would stand still as well.
    void (*halt)(NavAgent&, bool);
    bool goesOn;
  };
  const Case cases[] = {
      {"stopped", [](NavAgent& agent, bool halt) { agent.SetStopped(halt); }, true},
      {"paused", [](NavAgent&, bool halt) { rt::Clock::current().timeScale = halt ? 0 : 1; }, true},
      {"reset", [](NavAgent& agent, bool) { agent.ResetPath(); }, false},
      {"disabled", [](NavAgent& agent, bool halt) { agent.SetEnabled(!halt); }, false},
      {"inactive", [](NavAgent& agent, bool halt) { agent.object().SetActive(!halt); }, false},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    NavAgent& agent = Walker({}, {5, 0, 0});
    Step(20);
    Vec3 halted = At(agent);
    c.halt(agent, true);
    Step(20);
    // The tolerance is 0: a halted agent must not even drift.
    EXPECT_TRUE(Near(At(agent), halted, 0));
    EXPECT_EQ(agent.hasPath(), c.goesOn);
    c.halt(agent, false);
    Step(100);
    EXPECT_TRUE(Near(At(agent), c.goesOn ? Vec3{5, 0, 0} : halted));
    rt::Destroy(&agent.object());
    Step();
  }
}

TEST_F(NavAgents, DisabledAgentIgnoresOrdersUntilEnabled) {
  Bake({Floor()});
  NavAgent& agent = Make({});
  ASSERT_TRUE(agent.FindPath({5, 0, 0}, path));
  agent.SetEnabled(false);
  EXPECT_FALSE(agent.SetDestination({5, 0, 0}));
  EXPECT_FALSE(agent.SetPath(path));
  agent.Move({1, 0, 0});
  EXPECT_TRUE(Near(At(agent), {}));
  // Moved while disabled, the agent has to start from the new place once enabled. The old path
  // began at the origin, yet the remaining way is measured from here: 17 across and 12 along,
  // about 20.8.
  agent.transform().SetPosition({-12, 0, 12});
  agent.SetEnabled(true);
  ASSERT_TRUE(agent.SetPath(path)) << "though it starts elsewhere";
  EXPECT_NEAR(agent.remainingDistance(), rt::Distance({-12, 0, 12}, {5, 0, 0}), 0.01f);
}

TEST_F(NavAgents, RelativeMovesSlideAlongNavMeshEdges) {
  Bake({Floor(), Wall(-2, 2), Source(Shape::Box, {-8, 0.1f, 0}, {4, 0.4f, 4})});
  struct Case {
    const char* what;
    Vec3 from, offset, to;
  };
  // The height of an offset is ignored, and ground that rises is followed: 5 up changes nothing,
  // while the low box lifts the agent to 0.3. At an edge only the part across it is lost, so {5,
  // 0, 5} from x = 13 stops at 14.4 but keeps its full 5 along z. An offset that is no number
  // moves nothing.
  const Case cases[] = {
      {"free", {3, 0, 3}, {2, 5, 1}, {5, 0, 4}},
      {"up a step", {-4, 0, 0}, {-4, 0, 0}, {-8, 0.3f, 0}},
      {"not through a short wall, nor round it", {-3, 0, 0}, {12, 0, 0}, {-0.6f, 0, 0}},
      {"along the edge", {13, 0, 0}, {5, 0, 5}, {14.4f, 0, 5}},
      {"however far", {3, 0, 3}, {1e9f, 0, 0}, {14.4f, 0, 3}},
      {"no number", {3, 0, 3}, {NAN, 0, 0}, {3, 0, 3}},
  };
  NavAgent& agent = Make({});
  for (const Case& c : cases) {
    agent.transform().SetPosition(c.from);
    agent.Move(c.offset);
    EXPECT_TRUE(Near(At(agent), c.to, 0.25f)) << c.what;
  }

  agent.SetDestination({12, 0, 3});
  Step(10);
  // The last case left the agent at {3, 0, 3}. Move shifts it without touching its destination,
  // and 350 frames give it 7 s for the longer way.
  agent.Move({-8, 0, 6});
  Step(350);
  EXPECT_TRUE(Near(At(agent), {12, 0, 3})) << "pushed back, it goes on";
}

TEST_F(NavAgents, WarpWorksEvenWithoutGround) {
  Bake({Floor(), Wall(-15, 15)});
  NavAgent& agent = Walker({-5, 0, 0}, {-5, 0, 10});
  Step(5);
  EXPECT_TRUE(agent.Warp({5, 0.5f, 0}));
  EXPECT_FALSE(agent.hasPath());
  Step(5);
  EXPECT_TRUE(Near(At(agent), {5, 0, 0}));

  // Warp returns false where there is no ground but moves the agent all the same. It takes no
  // destination there until ground is baked beneath it; the top of the box is at -0.7 + 0.5 =
  // -0.2.
  EXPECT_FALSE(agent.Warp({18, 0, 0}));
  EXPECT_FALSE(agent.SetDestination({5, 0, 0}));
  Step(5);
  EXPECT_TRUE(Near(At(agent), {18, 0, 0}));
  Bake({Source(Shape::Box, {18, -0.7f, 0}, {4, 1, 4})});
  EXPECT_TRUE(Near(At(agent), {18, -0.2f, 0})) << "set on the ground that came later";
}

TEST_F(NavAgents, JumpingAgentIsNotPulledDownToGround) {
  Bake({Floor(), Wall(-15, 15)});
  NavAgent& agent = Make({-5, 0, 0});
  // A neighbour of higher rank, which would push an agent on the ground aside. It must not push
  // one that is in the air.
  Make({-4, 0, 0})._Priority = 0;
  Step();
  for (int i = 0; i <= 50; ++i) {
    float x = -5 + float(i) / 5;
    // An arc from x = -5 to 5 that is 0 high at both ends and 5 high over the wall. The position
    // is set before each step, and the step has to leave it as it is.
    Vec3 inTheAir{x, 5 - x * x / 5, 0};
    agent.transform().SetPosition(inTheAir);
    Step();
    ASSERT_TRUE(Near(At(agent), inTheAir, 0.001f));
  }
  ASSERT_TRUE(agent.SetDestination({8, 0, 0}));
  Step(100);
  EXPECT_TRUE(Near(At(agent), {8, 0, 0}));
}

TEST_F(NavAgents, AgentCanGuideHeroWithoutMovingHim) {
  Bake({Floor(), Wall(-15, 5)});
  rt::Transform& hero = rt::World::current().Create("hero").transform();
  auto& agent = rt::World::current().Create("agent", &hero).Add<NavAgent>();
  // With these off the agent only plans. The hero above it in the hierarchy is moved by the loop
  // below, and the agent's own local position and rotation must stay exactly as they were.
  agent._MovesObject = agent._TurnsObject = agent._Avoids = false;
  hero.SetPosition({-5, 0.1f, 0});
  ASSERT_TRUE(agent.Warp(hero.position()));
  ASSERT_TRUE(Navigation::FindPath(hero.position(), {5, 0, 0}, agent._AreaMask, path));
  ASSERT_TRUE(agent.SetPath(path));
  Step(10);
  EXPECT_TRUE(Near(agent.destination(), {5, 0, 0}));
  EXPECT_NEAR(agent.path().Length(), path.Length(), 0.001f);
  agent._Speed = 6;
  EXPECT_NEAR(agent.desiredVelocity().Length(), 6, 0.001f);

  int frames = 0;
  for (; frames < 500 && agent.remainingDistance() >= 0.1f; ++frames) {
    Vec3 heading = rt::RotateTowards(hero.forward(), agent.desiredVelocity().Normalized(), 10 * 0.02f, 1);
    hero.SetForward(heading);  // it runs in arcs, and so leaves the way
    hero.SetPosition(hero.position() + heading * agent.desiredVelocity().Length() * 0.02f);
    // The agent has to be told where the hero really is before each step, since he leaves the path
    // in his turns and the next velocity is worked out from this place.
    agent.SetPosition(hero.position());
    Step();
  }
  // At 0.12 a frame, 150 frames allow 18 units, a little more than the way round the wall.
  EXPECT_LT(frames, 150);
  EXPECT_TRUE(Near(hero.position(), {5, 0.1f, 0}, 0.1f));
  EXPECT_TRUE(Near(agent.transform().localPosition(), {}, 0));
  EXPECT_EQ(agent.transform().localRotation(), rt::Quat());

  agent.SetPosition({10, 0, 0});
  Step();
  EXPECT_NEAR(agent.remainingDistance(), 5, 0.01f);
  agent.SetStopped(true);
  EXPECT_TRUE(Near(agent.desiredVelocity(), {}));
}

TEST_F(NavAgents, FindNewPathAfterNavMeshIsRebaked) {
  Bake({Floor()});
  NavAgent& detours = Walker({-8, 0, 0}, {8, 0, 0});
  NavAgent& shutOut = Walker({-8, 0, 12}, {-8, 0, -12});
  NavAgent& buried = Make({10, 0, 10});
  NavAgent& late = Make({-3, 0, 3});
  ASSERT_TRUE(late.FindPath({3, 0, 3}, path));
  Step(20);
  Vec3 before = At(detours);
  // The long box and the wall together close off the corner with the goal of shutOut, and the
  // second box covers the place where buried stands.
  Bake({Floor(), Wall(-15, 5), Source(Shape::Box, {-7.5f, 2, -8}, {15, 4, 1}, kHole),
        Source(Shape::Box, {10, 2, 10}, {4, 4, 4}, kHole)});
  EXPECT_NEAR(rt::Distance(At(detours), before), 3.5f * 0.02f, 0.01f) << "without a halt";
  // Straight on it would be about 14.5 from here; more than 18 shows that the way now leads round
  // the end of the wall.
  EXPECT_GT(detours.remainingDistance(), 18);
  EXPECT_FALSE(shutOut.hasPath());
  EXPECT_EQ(MaskAt(At(buried)), 1u);
  ASSERT_TRUE(late.SetPath(path));
  EXPECT_GT(late.remainingDistance(), 7) << "a path of the old ground is found anew";
  Step(350);
  EXPECT_TRUE(Near(At(detours), {8, 0, 0}));

  detours.SetDestination({});
  // Without a mesh there is nothing to stand on or to search, so the destination just given must
  // not stay pending.
  Navigation::SetMesh(0, nullptr);
  Step();
  EXPECT_FALSE(detours.isOnMesh() || detours.hasPath() || detours.isPathPending());
}

TEST_F(NavAgents, AgentWithLargerPriorityNumberGivesWay) {
  Bake({Floor()});
  struct Case {
    int first, second;
    bool firstAvoids, firstSwerves, secondSwerves;
  };
  // A lower number has the right of way, even by one, and with equal numbers both swerve. In the
  // last case the first does not avoid at all, so the second has to do all of it.
  const Case cases[] = {{20, 21, true, false, true},
                        {100, 0, true, true, false},
                        {10, 10, true, true, true},
                        {50, 50, false, false, true}};
  for (const Case& c : cases) {
    SCOPED_TRACE(testing::Message() << c.first << " meets " << c.second);
    NavAgent &first = Walker({-6, 0, 0}, {6, 0, 0}, c.first), &second = Walker({6, 0, 0}, {-6, 0, 0}, c.second);
    first._Avoids = c.firstAvoids;
    bool firstSwerved = false, secondSwerved = false;
    // The measuring function also notes in each frame whether an agent has left its straight line,
    // as the end positions would not show it.
    float gap = Least(250, [&] {
      firstSwerved |= std::abs(At(first).z) > 0.1f;
      secondSwerved |= std::abs(At(second).z) > 0.1f;
      return rt::Distance(At(first), At(second));
    });
    EXPECT_GT(gap, 0.9f);
    EXPECT_EQ(firstSwerved, c.firstSwerves);
    EXPECT_EQ(secondSwerved, c.secondSwerves);
    EXPECT_TRUE(Near(At(first), {6, 0, 0}));
    EXPECT_TRUE(Near(At(second), {-6, 0, 0}));
    first.SetEnabled(false);
    second.SetEnabled(false);
  }
}

TEST_F(NavAgents, WalkingAgentShovesIdleOnesAsideButNotAttackers) {
  Bake({Floor()});
  NavAgent &idler = Make({-3, 0, 0}), &attacker = Make({3, 0, 0}), &walker = Walker({-8, 0, 0}, {8, 0, 0}, 20);
  // The walker's 20 ranks between the two: it may push the idler, but has to go round the
  // attacker, who must not move.
  attacker._Priority = 10;
  float gap =
      Least(300, [&] { return std::min(rt::Distance(At(walker), At(idler)), rt::Distance(At(walker), At(attacker))); });
  EXPECT_GT(gap, 0.7f);
  EXPECT_TRUE(Near(At(walker), {8, 0, 0}));
  EXPECT_TRUE(Near(At(attacker), {3, 0, 0}));
  EXPECT_TRUE(Near(At(idler), {-3, 0, 0}, 2)) << "not driven along";
}

TEST_F(NavAgents, TwoAgentsAbreastDoNotPushThirdAlong) {
  Bake({Floor()});
  // The pair is 1.1 apart, too close for the idler to pass between them, so it has to get out
  // sideways and not be carried ahead of them.
  Walker({-4, 0, 0.55f}, {12, 0, 0.55f}, 20);
  Walker({-4, 0, -0.55f}, {12, 0, -0.55f}, 21);
  NavAgent& idler = Make({});
  Step(250);
  EXPECT_LT(At(idler).x, 2);
}

TEST_F(NavAgents, OverlappingAgentsSeparateUnlessOnDifferentFloors) {
  Bake({Floor(), Source(Shape::Box, {0, 2.9f, 0}, {8, 0.2f, 8})});
  // Two agents on the very same point have no direction between them to part along, yet they have
  // to end 1 apart. The third is right above them on the upper floor, at 2.9 + 0.1 = 3, and must
  // not take part.
  NavAgent &one = Make({}), &other = Make({}), &above = Make({0, 3, 0});
  Step(50);
  EXPECT_NEAR(rt::Distance(At(one), At(other)), 1, 0.05f);
  EXPECT_TRUE(Near(At(above), {0, 3, 0}));
}

TEST_F(NavAgents, ActiveObstaclesAreAvoided) {
  Bake({Floor(), Source(Shape::Box, {0, 2, 11}, {30, 4, 1}, kHole)});
  struct Case {
    const char* what;
    float z, radius, speed;
    bool on;
  };
  const Case cases[] = {
      {"small", 0, 0.3f, 3.5f, true}, {"large", 0, 2, 3.5f, true},           {"slowly", 0, 1, 1, true},
      {"fast", 0, 0.5f, 10, true},    {"at a wall", 9.8f, 0.5f, 3.5f, true}, {"off", 0, 1, 3.5f, false}};
  auto& obstacle = Make<rt::NavObstacle>({});
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    obstacle.transform().SetPosition({0, 0, c.z});
    obstacle._Radius = c.radius;
    obstacle.SetEnabled(c.on);
    NavAgent& agent = Walker({-5, 0, c.z}, {5, 0, c.z}, 0);
    agent._Speed = c.speed;
    // Enough frames for 16 units at the given speed, about 228 at 3.5 and 800 at 1. The straight
    // way is 10, which leaves 6 for the detour.
    float gap = Least(int(16 / c.speed / 0.02f), [&] { return rt::Distance(At(agent), At(obstacle)); });
    if (c.on) EXPECT_GT(gap, c.radius + 0.1f);
    else EXPECT_LT(gap, 0.1f);
    EXPECT_TRUE(Near(At(agent), {5, 0, c.z}));
    agent.SetEnabled(false);
  }
}

TEST_F(NavAgents, ManyNewObstaclesCauseFewBakes) {
  Bake({Floor()});
  int bakes = 0;
  for (int frame = 0; frame < 100; ++frame) {  // two seconds
    // A bake replaces the ground, so a changed pointer counts as one. A hundred obstacles may
    // cause at most 8 bakes, but at least 4, so that holes do not come too late.
    const rt::NavGround* before = mesh.ground();
    Make<rt::NavObstacle>({-10 + 0.2f * float(frame), 0, 0});
    Step();
    bakes += mesh.ground() != before;
  }
  EXPECT_GE(bakes, 4);
  EXPECT_LE(bakes, 8);
}

TEST_F(NavAgents, AgentWalksAroundTwoAdjacentObstacles) {
  settings = Navigation::Settings(0);
  Bake({Floor()});
  for (bool crates : {true, false}) {
    std::vector<rt::Component*> two;
    for (float z : {-0.55f, 0.55f})
      two.push_back(crates ? static_cast<rt::Component*>(&Make<rt::NavObstacle>({0, 0, z})) : &Make({0, 0, z}));
    // Comes from 24 directions and always aims through the middle, where neither of the two is the
    // obvious one to pass.
    for (int degrees = 0; degrees < 360; degrees += 15) {
      Vec3 from = rt::Quat::AxisAngle(rt::kUp, float(degrees)) * Vec3{5, 0, 0};
      NavAgent& chaser = Walker(from, -from, 60);
      Step(250);
      EXPECT_TRUE(Near(At(chaser), -from)) << (crates ? "crates, " : "agents, ") << degrees << " degrees";
      chaser.SetEnabled(false);
    }
    for (rt::Component* one : two) one->SetEnabled(false);
  }
}

TEST_F(NavAgents, AgentGetsPastIdleAgentInNarrowDoor) {
  settings = Navigation::Settings(0);
  Bake({Floor(), Wall(-15, -0.6f), Wall(0.6f, 15)});
  for (float x : {-0.4f, 0.0f, 0.4f})
    for (float z : {-3.0f, 0.0f, 1.0f}) {
      // The door is 1.2 wide and the idler stands in or near it, so the chaser cannot simply walk
      // past and has to get it out of the way.
      NavAgent &idler = Make({x, 0, 0.1f}), &chaser = Walker({-4, 0, z}, {5, 0, 0});
      Step(400);
      EXPECT_TRUE(Near(At(chaser), {5, 0, 0})) << x << ", " << z;
      idler.SetEnabled(false);
      chaser.SetEnabled(false);
    }
}

TEST_F(NavAgents, SixtyAgentsPassNarrowDoor) {
  settings = Navigation::Settings(0);
  Bake({Floor(), Wall(-15, -0.6f), Wall(0.6f, 15)});
  std::vector<NavAgent*> all;
  for (int i = 0; i < 60; ++i) {
    // Puts 30 agents on each side, in rows at 4 to 12 from the wall and lanes from z = -5 to 5.
    // Number 13 starts at x = 6, z = -5. Each goal is the point opposite through the middle, so
    // both crowds meet in the door.
    Vec3 from{float(4 + i / 12 * 2) * (i % 2 ? 1.0f : -1.0f), 0, float(i / 2 % 6 * 2 - 5)};
    all.push_back(&Walker(from, -from));
  }
  // Within 1.5 counts as arrived, since the goals lie close together and others may stand on them.
  auto left = [&] { return std::ranges::count_if(all, [](NavAgent* one) { return one->remainingDistance() > 1.5f; }); };
  for (int seconds = 0; seconds < 90 && left() > 0; ++seconds) Step(25, 0.04f);
  EXPECT_EQ(left(), 0);
}

TEST_F(NavAgents, CratesCloseDoorwayUntilRemoved) {
  settings = Navigation::Settings(0);
  Bake({Floor(), Wall(-15, -1), Wall(1, 5), Wall(7, 15)});
  auto &left = Make<rt::NavObstacle>({0, 0, -0.5f}), &right = Make<rt::NavObstacle>({0, 0, 0.5f});
  NavAgent& chaser = Walker({-5, 0, 0}, {5, 0, 0});
  EXPECT_LT(Least(400, [&] { return rt::Distance(At(chaser), {0, 0, 6}); }), 1) << "through the other door";
  EXPECT_TRUE(Near(At(chaser), {5, 0, 0}));

  chaser.Move({-10, 0, 0});
  EXPECT_GT(At(chaser).x, 0.3f) << "a dash ends at the crates";
  left.SetEnabled(false);
  right.SetEnabled(false);
  // The holes of the crates go only with a new bake, so a few frames have to pass before the dash
  // back can get through.
  Step(3);
  chaser.Move({-3, 0, 0});
  EXPECT_LT(At(chaser).x, -1);
}

// Between these three the library leaves a polygon without an area, flat along the border of a tile.
TEST_F(NavAgents, NoStrayPolygonBesideObstaclesAtTileBorder) {
  settings = {.radius = 0.35f, .tileSize = 32};
  Bake({Source(Shape::Box, {22, -0.5f, 15}, {44, 1, 30}), Source(Shape::Box, {17, 1.5f, 26}, {6, 5, 12}, kHole),
        Source(Shape::Box, {25, 1.5f, 26}, {6, 5, 12}, kHole), Source(Shape::Box, {21, 1.5f, 27}, {2, 5, 10}, kHole)},
       {{22, 0, 15}, {22, 100, 15}});
  for (auto [place, radius] :
       {std::pair{Vec3{25.2f, 0, 19.2f}, 0.65f}, {{21, 0, 20}, 0.7f}, {{22.841f, 0, 18.089f}, 0.7f}})
    Make<rt::NavObstacle>(place)._Radius = radius;
  Step(100);
  // This is the centre of the second obstacle, so its hole has to be there, and the path below has
  // to exist in spite of it.
  EXPECT_EQ(MaskAt({21, 0, 20}), 0u);
  EXPECT_TRUE(Navigation::FindPath({23.5f, 0, 19.2f}, {9, 0, 24.6f}, rt::kAllNavAreas, path));
}

TEST_F(NavAgents, CostlyAreasAreAvoided) {
  Bake({Floor(), Source(Shape::ModifierBox, {}, {4, 2, 4}, kLight)});
  for (float cost : {1.0f, 20.0f}) {
    NavAgent& agent = Make({-6, 0, 0});
    agent.SetAreaCost(kLight, cost);
    agent.SetDestination({6, 0, 0});
    // Straight across the square costs 8 + 4 * 20 = 88 at the higher price, against about 13 round
    // it. At cost 1 the straight way of 12 is the cheapest and leads over the centre.
    EXPECT_EQ(Least(250, [&] { return At(agent).Length(); }) > 1.5f, cost > 1);
    agent.SetEnabled(false);
  }
}

TEST_F(NavAgents, TwoPacksPassThroughDoorDeterministically) {
  auto run = [&](std::vector<float>& trace) {
    // Each run gets a peer and a mesh of its own, so that nothing left by the first can influence
    // the second.
    rt::Peer other;
    rt::Peer::Scope running(other);
    rt::NavMesh ground;
    rt::NavMesh::SetWaitForBakes(true);
    Navigation::SetMesh(0, &ground);
    ground.Bake({Floor(), Wall(-15, -1.5f), Wall(1.5f, 15)}, Navigation::Settings(0), kLevel);
    Step();
    std::vector<std::pair<NavAgent*, Vec3>> walkers;
    for (int i = 0; i < 16; ++i) {
      Vec3 from{i % 2 ? 8.0f : -8.0f, 0, float(i - 8) * 1.2f}, to{-from.x * 1.4f, 0, from.z};
      // All priorities differ, so no meeting in the door is between equals.
      walkers.emplace_back(&Walker(from, to, 20 + i), to);
    }
    for (int frame = 0; frame < 800; ++frame) {
      Step();
      for (auto [agent, goal] : walkers) trace.push_back(At(*agent).z);
    }
    for (auto [agent, goal] : walkers) EXPECT_TRUE(Near(At(*agent), goal)) << agent->_Priority;
  };
  std::vector<float> first, second;
  run(first);
  run(second);
  // The floats are compared exactly, all 16 * 800 of them: a tolerance would hide small
  // differences that grow over time.
  EXPECT_TRUE(first == second);
}

#ifdef __SANITIZE_ADDRESS__
TEST_F(NavAgents, PathfindingAndWalkingAllocateNothing) {
  int& allocations = kit::allocations();
  Bake({Floor(), Wall(-15, 5)});
  NavAgent& agent = Make({-5, 0, 0});
  Make<rt::NavObstacle>({-4, 0, 1});
  Step(20);  // it comes to rest, and its hole is baked
  // Shows that the counter works at all, as otherwise the 0 below would prove nothing.
  ASSERT_GT(allocations, 0);

  allocations = 0;
  rt::NavHit hit;
  // The outcome is kept and checked only after the count, so that an empty search cannot pass for
  // one without allocations.
  bool found = Navigation::FindGround({20, 0, 0}, 25, rt::kAllNavAreas, hit) &&
               Navigation::FindPath({-14, 0, -14}, {14, 0, -14}, rt::kAllNavAreas, path) && agent.SetPath(path);
  Step(100);
  EXPECT_EQ(allocations, 0);
  EXPECT_TRUE(found);
}
#endif

}  // namespace test
