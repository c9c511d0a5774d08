/*
 * Checks a curve laid through points and the cursor that travels along it. A test lays points with
 * Lay(), sends the cursor off with SetOut() and steps frames, while onPoint collects the points in
 * the order in which they are reported. Distances are measured along the curve in the world, and a
 * distance beyond either end counts as that end.
 */
#include "runtime/scene/spline.h"

#include "kit/kit.h"
#include "runtime/scene/resources.h"
#include "runtime/scene/world.h"

using rt::Vec3;

class SplineTest : public kit::PeerTest {
 protected:
  using Points = std::vector<std::size_t>;

  SplineTest() {
    rt::Clock::current().maxStep = INFINITY;  // whole curves in one frame
    cursor.onPoint = [this](std::size_t point) {
      reached.push_back(point);
      // The cursor has to stand on the point while the handler runs, even if the frame takes it
      // further.
      EXPECT_LT(Distance(cursor.position(), spline.PointPosition(point)), 1e-4f);
      if (point == stopAt) cursor._Stopped = true;
    };
  }
  void Lay(std::vector<Vec3> points, bool straight) {
    spline._Points.clear();
    for (Vec3 point : points) spline._Points.push_back({point});
    spline._Straight = straight;
  }
  void LayRoad() { Lay({{0, 0, 0}, {1, 0, 0}, {3, 0, 0}, {3, 0, 2}, {3, 0, 7}}, true); }  // at 0, 1, 3, 5 and 10
  void SetOut(float distance, float speed) {
    cursor.SetDistance(distance);
    cursor._Speed = speed;
    cursor._Stopped = false;
    reached.clear();
  }

  rt::SceneObject& road = rt::World::current().Create("road");
  rt::Spline& spline = road.Add<rt::Spline>();
  rt::SplineCursor& cursor = road.Add<rt::SplineCursor>();
  Points reached;
  std::optional<std::size_t> stopAt;
};

TEST_F(SplineTest, LengthsAndPositionsAreInWorldSpace) {
  LayRoad();
  EXPECT_FLOAT_EQ(spline.length(), 10);
  EXPECT_EQ(spline.sectionCount(), 4u);
  road.transform().SetPlace({100, 0, 0}, rt::Quat::Euler(0, 90, 0));
  road.transform().SetLocalScale({2, 1, 1});
  EXPECT_FLOAT_EQ(spline.length(), 13);
  EXPECT_FLOAT_EQ(spline.PointDistance(2), 6);
  // Local (3, 0, 1), one past the third point, is scaled to (6, 0, 1), turned by 90 degrees to (1,
  // 0, -6) and then moved by 100.
  EXPECT_LT(Distance(spline.Position(7), {101, 0, -6}), 1e-4f);
  EXPECT_LT(Distance(spline.Tangent(7), rt::kRight), 1e-4f);
  EXPECT_LT(Distance(spline.Position(-5), {100, 0, 0}), 1e-4f);
  EXPECT_LT(Distance(spline.Position(50), {107, 0, -6}), 1e-4f);
}

TEST_F(SplineTest, PassesSmoothlyThroughItsPointsAtEvenSpeed) {
  Lay({{0, 0, 0}, {10, 0, 0}, {11, 0, 1}, {11, 1, 6}, {4, 0, 9}}, false);
  for (std::size_t i = 0; i < spline.pointCount(); ++i)
    EXPECT_LT(Distance(spline.Position(spline.PointDistance(i)), spline._Points[i].position), 1e-4f);
  constexpr float kStep = 0.02f;
  // Equal distances must give equal steps in space, although the gaps between the points range
  // from about 1.4 to 10.
  for (float at = 0; at + kStep < spline.length(); at += kStep) {
    Vec3 step = spline.Position(at + kStep) - spline.Position(at);
    ASSERT_NEAR(step.Length(), kStep, kStep * 0.03f) << at;
    ASSERT_LT(DegreesBetween(step, spline.Tangent(at)), 2) << at;
  }
}

TEST_F(SplineTest, EmptyAndDegenerateCurvesStayFinite) {
  struct Case {
    std::vector<Vec3> points;
    Vec3 end, tangent;
  };
  // A curve without length has the ratio 1, not 0 divided by 0, and faces forward. In the last
  // case the doubled end points must not hide the direction of the one real section.
  for (const Case& c : {Case{{}, {}, rt::kForward}, Case{{{1, 2, 3}}, {1, 2, 3}, rt::kForward},
                        Case{{{1, 2, 3}, {1, 2, 3}}, {1, 2, 3}, rt::kForward},
                        Case{{{0, 0, 0}, {0, 0, 0}, {2, 0, 0}, {2, 0, 0}}, {2, 0, 0}, rt::kRight}}) {
    Lay(c.points, false);
    SetOut(0, 1);
    EXPECT_EQ(cursor.tangent(), c.tangent);
    Step(1, 5);
    EXPECT_TRUE(cursor._Stopped);
    EXPECT_EQ(cursor.ratio(), 1);
    EXPECT_EQ(cursor.position(), c.end);
    EXPECT_EQ(cursor.tangent(), c.tangent);
  }
}

TEST_F(SplineTest, CursorReportsEveryPointOnceInOrder) {
  LayRoad();
  struct Case {
    float from, speed;
    Points points;
    float ratio;
  };
  // Three seconds at speed 4 cover 12, more than the whole length of 10. The point a cursor sets
  // out from isn't reported, so a start at 3 gives no point 2. With 12 frames each covers 1, and a
  // point on the border of two frames must be neither missed nor repeated.
  for (const Case& c : {Case{0, 4, {1, 2, 3, 4}, 1}, Case{99, -4, {3, 2, 1, 0}, 0}, Case{3, 4, {3, 4}, 1},
                        Case{3, -4, {1, 0}, 0}, Case{10, 4, {}, 1}, Case{-1, -4, {}, 0}})
    for (int frames : {1, 12, 100}) {  // 12: frames that end on the points
      SetOut(c.from, c.speed);
      Step(frames, 3.0f / float(frames));
      EXPECT_EQ(reached, c.points) << c.from << " in " << frames;
      EXPECT_EQ(cursor.ratio(), c.ratio);
      EXPECT_TRUE(cursor._Stopped);
    }
}

TEST_F(SplineTest, CursorMovesOnScaledTimeUnlessStopped) {
  LayRoad();
  SetOut(0, 4);
  rt::Clock::current().timeScale = 0.5f;
  Step(1, 1);
  EXPECT_FLOAT_EQ(cursor.ratio(), 0.2f);
  cursor._Stopped = true;
  Step(1, 1);
  EXPECT_FLOAT_EQ(cursor.distance(), 2);
}

TEST_F(SplineTest, PointHandlerMayStopTurnOrDestroyCursor) {
  LayRoad();
  SetOut(0, 100);
  stopAt = 2;
  Step(2, 1);
  EXPECT_EQ(reached, (Points{1, 2}));
  EXPECT_FLOAT_EQ(cursor.distance(), 3);

  cursor._Stopped = false;
  cursor.onPoint = [this](std::size_t point) {
    // Turning at the end drops the rest of the frame's way, so the second frame goes back by 1,
    // from 10 to 9.
    if (point == 4) SetOut(cursor.distance(), -1);
  };
  Step(2, 1);
  EXPECT_FLOAT_EQ(cursor.distance(), 9);

  SetOut(0, 100);
  cursor.onPoint = [this](std::size_t point) {
    reached.push_back(point);
    // This destroys the cursor whose handler is running, so nothing after point 1 may be reported.
    rt::World::current().DestroyImmediate(&road);
  };
  Step(1, 1);
  EXPECT_EQ(reached, Points{1});
}

TEST_F(SplineTest, CopiedSplineRefersToItsOwnObjects) {
  AddFile("road.object.json", R"({"name": "road", "children": [{"name": "Ambush"}],
    "Spline": {"_Points": [{}, {"position": [0, 0, 4], "fields": {"roadPoint": "./Ambush"}}]}})");
  rt::Spline& copy = *rt::World::current().Copy(*rt::Resources::Load<rt::Spline>("road"));
  EXPECT_EQ(copy.Field(1, "roadPoint"), copy.object().Find("Ambush"));
  EXPECT_EQ(copy.Field(0, "roadPoint"), nullptr);
  EXPECT_EQ(copy.Field(1, "other"), nullptr);
}
