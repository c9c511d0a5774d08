#include "data/geometry.h"

#include "foundation/record_json.h"
#include "kit/kit.h"
#include "runtime/scene/world.h"

namespace {

using namespace rpg::game;
using GeometryTest = kit::PeerTest;

TEST_F(GeometryTest, DefaultValuesAreNotStored) {
  const std::pair<Transformation, const char*> cases[] = {
      {Transformation(), "{}"},
      {Transformation(Position(1.5f, 0, -2)), R"({"p":{"x":1.5,"z":-2.0}})"},
      {Transformation(Position::ZERO, {0, 0.7071f, 0, 0.7071f}), R"({"r":{"y":0.7071,"w":0.7071}})"},
      {Transformation(Position::ZERO, {0, 1, 0, 0}), R"({"r":{"y":1.0,"w":0.0}})"},
      {Transformation(Position::ZERO, Rotation()), R"({"r":{"w":0.0}})"},
  };
  for (auto& [transformation, text] : cases) {
    EXPECT_EQ(vald::ToJSON(transformation), text);
    auto read = vald::FromJSON<Transformation>(text);
    EXPECT_TRUE(read->position == transformation.position && read->rotation == transformation.rotation) << text;
  }
}

TEST_F(GeometryTest, EulerAnglesTurnAboutXThenZThenY) {
  auto about = [](rt::Vec3 axis, float radians) { return rt::Quat::AxisAngle(axis, radians * rt::kToDegrees); };
  EXPECT_TRUE(Rotation::FromEuler(0.3f, -1.1f, 2).asQuaternion() ==
              about(rt::kUp, -1.1f) * about(rt::kForward, 2) * about(rt::kRight, 0.3f));
  EXPECT_TRUE(Rotation::FromEuler(0, rt::kPi / 2, 0).forward().asVector() == rt::kRight);
  EXPECT_TRUE(Rotation::FromEuler(0, 0, 0).isZero());
  EXPECT_FALSE(Rotation().isZero());
}

TEST_F(GeometryTest, PositionsAtExactToleranceCountAsSame) {
  rt::Transform& mark = rt::World::current().Create("mark").transform();
  mark.SetPosition({0.01f, 0.0101f, -0.01f});
  Transformation origin;
  EXPECT_TRUE(origin.IsSamePositionXZ(mark, 0.01f));
  EXPECT_FALSE(origin.IsSamePositionY(mark, 0.01f));
  EXPECT_FALSE(origin.IsSamePosition(mark, 0.01f));
  EXPECT_TRUE(origin.IsSamePosition(mark, 0.0101f));
  EXPECT_FALSE(Position(1e-7f, 0, 0).isZero());
  EXPECT_EQ(Position(rt::Vec2{3, 4}), Position(3, 0, 4));
  EXPECT_EQ(rt::Value(Position(1, 2, 3)).GetOr(Position::ZERO), Position(1, 2, 3));
}

}  // namespace
