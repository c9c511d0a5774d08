#pragma once

#include "kit/kit.h"
#include "runtime/render/camera.h"
#include "runtime/render/graphics.h"
#include "runtime/render/renderer.h"
#include "runtime/scene/world.h"

namespace studio {

using namespace rt;

constexpr Color kRed{1, 0, 0, 1}, kGreen{0, 1, 0, 1}, kBlue{0, 0, 1, 1}, kBlack{0, 0, 0, 1}, kFullWhite{1, 1, 1, 1};
inline const Display kDisplay{.width = 64, .height = 64, .vsync = false, .samples = 0, .offscreen = true};

testing::AssertionResult Near(Color is, Color expected, float slack = 0.02f);
#define EXPECT_COLOR(is, ...) EXPECT_TRUE(studio::Near(is, __VA_ARGS__))

// No screen, and a camera at z = -10 that sees the square from -4 to 4 in front of black.
class HeadlessRendering : public kit::PeerTest {
 protected:
  HeadlessRendering();
  ~HeadlessRendering() override;  // fails on errors in the log that the test has not cleared

  template <class T>
  T& Make(Vec3 at = {}, Transform* parent = nullptr) {
    SceneObject& object = world.Create("thing", parent);
    object.transform().SetLocalPosition(at);
    return object.Add<T>();
  }
  MeshRenderer& Thing(Part::Shape shape, Vec3 at, Vec3 size, Color color, Material* material = nullptr);
  MeshRenderer& Square(Vec3 at, Color color, const char* shader = "Unlit");  // 2 x 2
  static Material* MaterialOf(const char* shader);
  static void AddShader(const std::string& name, const std::string& members);
  SceneObject& Spawn(const std::string& json);
  void LookDownFrom(Vec3 eye);  // at the origin, in perspective

  World& world = World::current();
  Camera& camera;

 private:
  int m_files = 0;
};

// The same, drawn off screen.
class Rendering : public HeadlessRendering {
 protected:
  void SetUp() override { ASSERT_TRUE(Graphics::Open(kDisplay)) << log.lines().at(0); }
  Color At(Vec3 point) const;  // what the screen would show there now
};

// Both of them.
class AnyRendering : public Rendering, public testing::WithParamInterface<bool> {
 protected:
  void SetUp() override {
    if (drawn()) Rendering::SetUp();
  }
  bool drawn() const { return GetParam(); }
};

}  // namespace studio
