#include "render/crowd.h"
#include "render/studio.h"
#include "runtime/render/gl/drawer.h"
#include "runtime/render/light.h"
#include "runtime/render/post_effects.h"

namespace studio {

using Shape = Part::Shape;

TEST_F(Rendering, NearObjectsHideFarOnesAndBackFacesAreCulled) {
  MeshRenderer& near = Square({1, 2, 0}, kRed);
  Square({2, 2, 1}, kGreen);
  EXPECT_COLOR(At({1.5f, 2, 0}), kRed);
  EXPECT_COLOR(At({2.5f, 2, 0}), kGreen);
  EXPECT_COLOR(At({1.5f, -2, 0}), kBlack);
  near.transform().SetLocalScale({-2, 2, 1});
  EXPECT_COLOR(At({1.5f, 2, 0}), kRed) << "mirrored, it still faces us";
  near.transform().SetRotation(Quat::Euler(0, 180, 0));
  EXPECT_COLOR(At({1.5f, 2, 0}), kGreen);
}

TEST_F(Rendering, TransparentObjectsAreSortedByOrderThenDistance) {
  MeshRenderer& near = Square({}, {1, 0, 0, 0.5f}, "Blended");
  Square({0.5f, 0, 1}, {0, 1, 0, 0.5f}, "Blended");
  constexpr Color kRedOnTop{0.5f, 0.25f, 0, 1}, kGreenOnTop{0.25f, 0.5f, 0, 1};
  EXPECT_COLOR(At({}), kRedOnTop);
  camera._SortAxis = -kRight;
  EXPECT_COLOR(At({}), kGreenOnTop);
  near._Order = 1;
  EXPECT_COLOR(At({}), kRedOnTop);
  Square({0, 0, -1}, {0, 0, 1, 0.5f}, "Glow")._Order = 2;
  EXPECT_COLOR(At({}), {0.5f, 0.25f, 0.5f, 1});
  Square({0, 0, -2}, kBlack);
  EXPECT_COLOR(At({}), kBlack);
  Square({0, 0, 9}, kGreen, "Image");
  EXPECT_COLOR(At({}), kGreen);
}

TEST_F(Rendering, ChangedMeshesAndTexturesSurviveNewWindow) {
  Mesh mesh = Mesh::Of(Shape::Quad);
  Texture texture(2, 2);
  texture.smooth = false;
  texture.Fill(kRed);
  MeshRenderer& square = Square({}, kFullWhite);
  square._Mesh = &mesh;
  square.material()->SetMainTexture(&texture);
  EXPECT_COLOR(At({0.5f, 0.5f, 0}), kRed);

  Mesh copy = mesh;
  Square({0, -2, 0}, kBlue)._Mesh = &copy;
  for (Vec3& vertex : mesh.vertices) vertex.x += 1;
  mesh.Changed();
  texture.SetPixel(1, 1, kGreen);
  texture.Upload(false);
  Thing(Shape::Sphere, {-3, -3, 0}, kOne, kRed, MaterialOf("Unlit"));  // so small that it is drawn coarser
  for (int round = 0; round < 3; ++round) {
    EXPECT_COLOR(At({2.5f, 0.5f, 0}), kGreen);
    EXPECT_COLOR(At({2.5f, -0.5f, 0}), kRed);
    EXPECT_COLOR(At({0, -2, 0}), kBlue);
    EXPECT_COLOR(At({-3, -3, 0}), kRed);
    for (bool underway : {true, false, true, false, true, false})  // places where nothing of it is drawn
      Graphics::SetLoading(underway);
    if (round == 0) continue;
    Graphics::Close();
    ASSERT_TRUE(Graphics::Open(kDisplay));
  }
}

TEST_F(Rendering, SpritesShowTheirPartOfTextureAroundPivot) {
  Texture texture(4, 1);
  texture.smooth = false;
  for (int x = 0; Color color : {kBlue, kRed, kGreen, kBlue}) texture.SetPixel(x++, 0, color);
  Sprite sprite(&texture, {1, 0, 2, 1}, {0, 0});
  auto& shown = Make<SpriteRenderer>();
  EXPECT_COLOR(At({0.25f, 0.25f, 0}), kBlack);
  shown._Sprite = &sprite;
  shown._Height = 1.5f;
  EXPECT_EQ(shown.bounds().max(), (Vec3{3, 1.5f, 0}));
  EXPECT_COLOR(At({0.25f, 1, 0}), kRed);
  EXPECT_COLOR(At({2.75f, 1, 0}), kGreen);
  EXPECT_COLOR(At({1, -0.5f, 0}), kBlack);
  shown.transform().SetRotation(Quat::Euler(0, 90, 0));
  EXPECT_COLOR(At({2.75f, 1, 0}), kBlack);
  shown._FaceCamera = true;
  EXPECT_COLOR(At({2.75f, 1, 0}), kGreen);
}

TEST_F(Rendering, LightsReachAsFarAsTheirRange) {
  ShaderValues& globals = Graphics::globals();
  Thing(Shape::Quad, {}, {8, 8, 1}, kFullWhite);
  EXPECT_GT(At({}).r, 0.5f) << "daylight, while nobody has thought of light";
  globals.Set("_Ambient", kBlack);
  EXPECT_COLOR(At({}), kBlack);

  globals.Set("_LightsPos", std::vector<Vec4>{{}, {-2, 0, -0.5f, 1 / 4.0f}, {2, 0, -0.5f, 1 / 4.0f}});
  globals.Set("_LightsColor", std::vector<Vec4>{{}, {1, 0, 0, 1}, {0, 1, 0, 1}});
  globals.Set("_LightCount", 12);
  Color lit = At({-2, 0, 0});
  EXPECT_GT(lit.r, 0.6f);
  EXPECT_LT(At({-2, 1.5f, 0}).r, lit.r - 0.2f);
  EXPECT_COLOR(At({-2, 2.2f, 0}), kBlack);
  EXPECT_COLOR(At({2, 0, 0}), {0, lit.r, 0, 1});
  globals.Set("_LightCount", 2);
  EXPECT_COLOR(At({2, 0, 0}), kBlack);

  auto& light = Make<Light>({2, 0, -0.5f});
  light._Color = kBlue;
  light._Range = 2;
  EXPECT_COLOR(At({2, 0, 0}), {0, 0, lit.r, 1});
  light._Intensity = 50;
  globals.Set("_MaxLightsIntensity", 0.22f);
  EXPECT_COLOR(At({2, 0, 0}), {0, 0, 0.5f, 1});
  light.SetEnabled(false);
  EXPECT_COLOR(At({2, 0, 0}), kBlack);
}

TEST_F(Rendering, NearestVisibleLightsAreUsedWhenThereAreTooMany) {
  Graphics::globals().Set("_Ambient", kBlack);
  Square({}, kFullWhite, "Lit");
  for (Vec3 place : {Vec3{0, 0, 50}, {0, 0, -13}})
    for (int i = 0; i < 20; ++i) Make<Light>(place)._Range = 2;
  Make<Light>({0, 0, -0.5f})._Range = 2;
  EXPECT_GT(At({}).r, 0.6f);
}

TEST_F(Rendering, ObjectsCastShadowsEvenFromOutsideView) {
  LookDownFrom({0, 6, -2});
  Thing(Shape::Plane, {}, {100, 1, 100}, {0.6f, 0.6f, 0.6f, 1});
  Make<Light>()._Range = 0;
  world.All<Light>()[0]->transform().SetForward({1, -1, 0});
  MeshRenderer& cloud = Thing(Shape::Box, {-38, 40, 0}, kOne, kRed);
  Step();
  EXPECT_FALSE(cloud.visible());
  Color sunny = At({-2, 0, 0});
  EXPECT_LT(At({2, 0, 0}).r, sunny.r - 0.2f);
  EXPECT_COLOR(At({0, 0, 0}), sunny) << "the floor doesn't shade itself";
  cloud._CastShadow = false;
  EXPECT_COLOR(At({2, 0, 0}), sunny);

  Step();
  int without = Graphics::counts().triangles;
  cloud._CastShadow = true;
  cloud.transform().SetPosition({0, 1, -5});
  Step();
  EXPECT_EQ(Graphics::counts().triangles, without) << "a shadow that falls out of sight isn't drawn";
}

TEST_F(Rendering, ObjectHasOutlineOfConfiguredWidth) {
  camera._Background = kFullWhite;
  Thing(Shape::Sphere, {}, kOne * 4, kRed);
  Graphics::globals().Set("_Outline", 0.0f);
  Color middle = At({});
  EXPECT_COLOR(At({2.2f, 0, 0}), kFullWhite);
  Graphics::globals().Set("_Outline", 0.05f);
  EXPECT_COLOR(At({2.2f, 0, 0}), kBlack, 0.3f);
  EXPECT_COLOR(At({2.8f, 0, 0}), kFullWhite) << "its coarse form strays by a third of its width";
  EXPECT_COLOR(At({}), middle);
}

TEST_F(Rendering, OutlinesKeepTheirWidthAtSharpEdges) {
  camera._Background = kFullWhite;
  Graphics::globals().Set("_Outline", 0.05f);
  Thing(Shape::Box, {}, {4, 4, 0.1f}, kRed);
  for (Vec3 side : {kRight, kUp}) {
    EXPECT_COLOR(At(side * 2.3f), kBlack, 0.3f);
    EXPECT_COLOR(At(side * 2.6f), kFullWhite);
  }
}

TEST_F(Rendering, FlatObjectsOnGroundHaveNoOutline) {
  camera._Background = kFullWhite;
  Graphics::globals().Set("_Outline", 0.05f);
  LookDownFrom({0, 10, -1});
  MeshRenderer& box = Thing(Shape::Box, {}, {4, 0.1f, 4}, kRed);
  EXPECT_COLOR(At({2.15f, 0, 0}), kFullWhite);
  box.transform().SetLocalScale({4, 1, 4});
  EXPECT_COLOR(At({2.3f, 0, 0}), kBlack, 0.3f);
}

TEST_F(Rendering, MultisamplingSmoothsEdges) {
  Square({1 / 16.0f, 0, 0}, kRed);  // its edge runs through the middle of a pixel
  EXPECT_GT(std::abs(At({1.01f, 0, 0}).r - 0.5f), 0.49f);
  Display smooth = kDisplay;
  smooth.samples = 4;
  Graphics::SetDisplay(smooth);
  EXPECT_COLOR(At({1.01f, 0, 0}), {0.5f, 0, 0, 1});
}

TEST_F(Rendering, GradingAndBloomCanBeToggledSeparately) {
  Square({}, kRed);
  auto& effects = camera.object().Add<PostEffects>();
  effects._Grading = {.saturation = 0, .contrast = 1, .vignette = 0};
  effects._Bloom = {.intensity = 3};
  struct Case {
    bool volume, grading, bloom;
  };
  for (Case on :
       {Case{true, true, true}, {true, true, false}, {true, false, true}, {true, false, false}, {false, true, true}}) {
    effects.SetEnabled(on.volume);
    effects._Grading->enabled = on.grading;
    effects._Bloom->enabled = on.bloom;
    EXPECT_COLOR(At({}), on.volume && on.grading ? Color{0.3f, 0.3f, 0.3f, 1} : kRed);
    EXPECT_EQ(At({1.5f, 0, 0}).r > 0.01f, on.volume && on.bloom);
  }
}

TEST_F(Rendering, DissolveFadesOldFrameOut) {
  auto shown = [] {
    Texture pixel(1, 1);
    Graphics::drawer()->Read(nullptr, 32, 32, pixel);
    return pixel.Pixel(0, 0);
  };
  camera._Background = kRed;
  Step();
  EXPECT_COLOR(shown(), kRed);
  camera._Background = kBlue;
  Graphics::Dissolve();
  Step(3);
  EXPECT_COLOR(shown(), {0.7f, 0, 0.3f, 1});
  Step(10);
  EXPECT_COLOR(shown(), kBlue);

  camera._Background = kRed;
  Graphics::Dissolve();
  Display larger = kDisplay;
  larger.width = larger.height = 128;
  Graphics::SetDisplay(larger);
  Step();
  EXPECT_COLOR(shown(), {0.1f, 0, 0.9f, 1}) << "the window has been resized";
}

TEST_F(Rendering, ThousandObjectsTakeAtMostFiftyDrawCalls) {
  std::vector<MeshRenderer*> crowd = MakeCrowd(camera);
  Step();
  int calls = Graphics::counts().drawCalls;
  EXPECT_EQ(Graphics::counts().objects, 1000);
  EXPECT_GE(calls, 20);
  EXPECT_LE(calls, 50) << "with shadows and outlines";

  for (float i = 0; MeshRenderer * thing : crowd) thing->material()->Set("_HighlightColor", Color{++i / 1000, 0, 0, 1});
  Step();
  EXPECT_EQ(Graphics::counts().drawCalls, calls) << "own materials cost no calls";
}

}  // namespace studio
