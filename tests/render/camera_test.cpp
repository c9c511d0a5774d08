#include "render/studio.h"

namespace studio {

// Notes what it is told about visibility.
class Watcher : public Component {
  RT_CLASS(Watcher, Component)
 public:
  std::string told;
  std::function<void()> onVisible = [] {};
  void OnBecameVisible() override {
    told += '+';
    onVisible();
  }
  void OnBecameInvisible() override { told += '-'; }
};
RT_DESCRIBE(studio::Watcher) {}

TEST_F(HeadlessRendering, CameraConvertsBetweenWorldViewportAndScreen) {
  Graphics::SetDisplay({.width = 200, .height = 100});
  camera._FieldOfView = 90;
  camera.transform().SetPlace({1, 2, 3}, Quat::Euler(0, 90, 0));  // looks along +x, its right is -z
  struct Case {
    bool orthographic;
    Vec3 world, screen;
  };
  for (auto [orthographic, point, screen] : {Case{false, {6, 2, 3}, {100, 50, 5}},
                                             {false, {6, 7, -7}, {200, 100, 5}},
                                             {false, {3, 1, 5}, {50, 25, 2}},
                                             {false, {-1, 2, 3}, {100, 50, -2}},
                                             {true, {21, 6, -5}, {200, 100, 20}}}) {
    camera._Orthographic = orthographic;
    EXPECT_LT(Distance(camera.WorldToScreen(point), screen), 1e-3f);
    EXPECT_LT(Distance(camera.ScreenToWorld(screen), point), 1e-3f);
    EXPECT_LT(Distance(camera.WorldToViewport(point), Scale(screen, {0.005f, 0.01f, 1})), 1e-3f);
    if (screen.z < 0) continue;
    Ray ray = camera.ScreenRay({screen.x, screen.y});
    EXPECT_LT(Distance(ray.origin + ray.direction * Distance(ray.origin, point), point), 1e-3f);
  }

  auto target = RenderTexture::Make(10, 40);
  camera._Target = target.get();
  EXPECT_EQ(camera.aspect(), 0.25f);
  camera._Aspect = 1;
  EXPECT_EQ(camera.aspect(), 1);
}

TEST_F(HeadlessRendering, BoxesAreVisibleIfPartlyInView) {
  camera._Orthographic = false;
  camera._FieldOfView = 90;
  camera._Far = 20;
  for (Vec3 side : {kRight, -kRight, kUp, -kUp}) {
    EXPECT_TRUE(Intersects(camera.frustum(), {side * 11.5f, kOne}));
    EXPECT_FALSE(Intersects(camera.frustum(), {side * 12.5f, kOne}));
  }
  for (auto [z, seen] : {std::pair{-11.f, false}, {-10.5f, true}, {10.5f, true}, {11.5f, false}})
    EXPECT_EQ(Intersects(camera.frustum(), {{0, 0, z}, kOne}), seen) << z;
}

TEST_P(AnyRendering, EachVisibilityChangeIsReportedOnce) {
  MeshRenderer& square = Square({}, kRed);
  auto& watcher = square.object().Add<Watcher>();
  auto& second = Make<Camera>({0, 0, -10});
  second.SetEnabled(false);
  struct Change {
    const char* what;
    std::function<void()> make;
    const char* told;
  };
  for (auto& [what, make, told] : std::vector<Change>{{"first sight", [] {}, "+"},
                                                      {"moved out",
                                                       [&] {
                                                         square.transform().SetPosition({5.1f, 0, 0});
                                                       },
                                                       "-"},
                                                      {"drawn on request", [&] { second.Render(); }, ""},
                                                      {"its edge reaches in",
                                                       [&] {
                                                         square.transform().SetPosition({4.9f, 0, 0});
                                                       },
                                                       "+"},
                                                      {"a second camera", [&] { second.SetEnabled(true); }, ""},
                                                      {"the first one off", [&] { camera.SetEnabled(false); }, ""},
                                                      {"not on its layers", [&] { second._Layers = 1u << 31; }, "-"},
                                                      {"on its layer", [&] { square.object().SetLayer(31); }, "+"},
                                                      {"renderer off", [&] { square.SetEnabled(false); }, "-"},
                                                      {"renderer on", [&] { square.SetEnabled(true); }, "+"},
                                                      {"object off", [&] { square.object().SetActive(false); }, "-"}}) {
    make();
    Step(2);
    EXPECT_EQ(std::exchange(watcher.told, ""), told) << what;
    if (*told) {
      EXPECT_EQ(square.visible(), *told == '+') << what;
    }
  }
}

TEST_F(HeadlessRendering, VisibilityHandlersMayDestroyObjects) {
  Ref<SceneObject> first = &Square({}, kRed).object(), second = &Square({}, kRed).object();
  auto& last = Square({}, kRed).object().Add<Watcher>();
  second->Add<Watcher>().onVisible = [] { ADD_FAILURE() << "told after its end"; };
  first->Add<Watcher>().onVisible = [&] {
    world.DestroyImmediate(first.get());
    world.DestroyImmediate(second.get());
  };
  Step(2);
  EXPECT_EQ(last.told, "+");
}

// As the fog of a map is drawn: one pass clears, the others add to it.
TEST_P(AnyRendering, ManualRenderPassesAccumulateInTexture) {
  auto target = RenderTexture::Make(8, 8);
  camera.SetEnabled(false);
  camera._Target = target.get();
  camera._Background = {0, 0, 1, 0};
  MeshRenderer& square = Square({-3, -3, 0}, kRed);
  camera.Render();
  camera._Clear = Camera::Clear::Depth;
  camera._Background = kGreen;
  square.transform().SetPosition({3, 3, 0});
  camera.Render();
  EXPECT_EQ(Graphics::counts().passes, 2);
  EXPECT_EQ(Graphics::counts().objects, 2);

  Texture read(8, 8);
  read.ReadFrom(*target, 0, 0, 8, 8);
  EXPECT_COLOR(read.Pixel(4, 4), {0, 0, 1, 0});
  for (int corner : {0, 7}) EXPECT_COLOR(read.Pixel(corner, corner), drawn() ? kRed : Color{0, 0, 1, 0});
  Step();
  EXPECT_EQ(Graphics::counts().passes, 0);
}

TEST_P(AnyRendering, ReadbackChangesOnlyRequestedPartOfTexture) {
  auto target = RenderTexture::Make(4, 4);
  camera._Target = target.get();
  camera._Background = kRed;
  camera.Render();
  struct Case {
    int x, y, width, height, toX, toY;
    const char* rows;  // from the bottom
  };
  for (Case c : {Case{0, 1, 4, 2, 0, 1, "....########...."},
                 {-1, -1, 3, 3, 0, 0, ".....##..##....."},
                 {3, 3, 9, 9, 0, 0, "#..............."},
                 {0, 0, 4, 4, 3, -2, "...#...#........"},
                 {4, 0, 4, 4, 0, 0, "................"}}) {
    Texture read(4, 4);
    read.Fill(kBlue);
    read.ReadFrom(*target, c.x, c.y, c.width, c.height, c.toX, c.toY);
    for (int i = 0; i < 16; ++i) EXPECT_COLOR(read.Pixel(i % 4, i / 4), c.rows[i] == '#' ? kRed : kBlue) << c.rows;
  }
  EXPECT_FALSE(RenderTexture::Make(0, 4));
  EXPECT_FALSE(RenderTexture::Make(4, 100000));
}

TEST_P(AnyRendering, ScreenshotShowsCurrentStateAtRequestedWidth) {
  Graphics::SetDisplay({.width = 64, .height = 32, .offscreen = true});
  MeshRenderer& square = Square({-7, 3, 0}, kRed);
  Step();
  square._Color = kGreen;
  for (int width : {16, 128}) {
    auto picture = Graphics::Screenshot(width);
    EXPECT_EQ(picture->width(), width);
    EXPECT_EQ(picture->height(), width / 2);
    EXPECT_COLOR(picture->Pixel(0, width / 2 - 1), drawn() ? kGreen : kBlack);
    EXPECT_COLOR(picture->Pixel(0, 0), kBlack);
  }
}

TEST_F(Rendering, CamerasDrawOnlyTheirLayersInCameraOrder) {
  Square({}, kRed);
  Square({1, 0, 5}, kGreen).object().SetLayer(5);
  auto& overlay = Make<Camera>({0, 0, -10});
  overlay._Orthographic = true;
  overlay._OrthographicSize = 4;
  overlay._Layers = 1 << 5;
  overlay._Clear = Camera::Clear::Depth;
  camera._Layers = 1;
  EXPECT_COLOR(At({-0.5f, 0, 0}), kRed);
  EXPECT_COLOR(At({0.5f, 0, 0}), kGreen);
  overlay._Clear = Camera::Clear::Nothing;
  EXPECT_COLOR(At({0.5f, 0, 0}), kRed);
  overlay._Order = -1;
  EXPECT_COLOR(At({1.5f, 0, 0}), kBlack);
  camera.SetEnabled(false);
  EXPECT_COLOR(At({-0.5f, 0, 0}), kBlack) << "no old picture stays";
}

TEST_F(Rendering, ReplacementShaderAppliesToEverything) {
  AddShader("Swapped", R"("surface": ["color.rgb = color.gbr;"])");
  auto target = RenderTexture::Make(16, 16);
  MeshRenderer& square = Square({0, 3, 0}, kRed, "Lit");
  camera._Target = target.get();
  camera.Render(Shader::Find("Swapped"));
  camera._Target = nullptr;
  square.SetEnabled(false);
  Thing(Part::Shape::Quad, {}, {8, 8, 1}, kFullWhite, MaterialOf("Unlit")).material()->SetMainTexture(target.get());
  EXPECT_COLOR(At({0, 3, 0}), kBlue);
  EXPECT_COLOR(At({0, -3, 0}), kBlack);
}

}  // namespace studio
