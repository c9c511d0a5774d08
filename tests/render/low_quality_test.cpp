#include "render/studio.h"
#include "runtime/render/post_effects.h"
#include "stage/hero_camera.h"
#include "stage/terrain_areas.h"

namespace studio {

static void DrawIn(bool lowQuality, int width = 64, int height = 64) {
  Graphics::SetDisplay({.width = width, .height = height, .vsync = false, .lowQuality = lowQuality, .offscreen = true});
}

// Of the squares of a coarse grid, how far apart the two ways are in the worst one.
static float WaysApart() {
  std::unique_ptr<Texture> pictures[2];
  for (bool lowQuality : {false, true}) {
    DrawIn(lowQuality, 960, 540);
    pictures[lowQuality] = Graphics::Screenshot(16);
  }
  float worst = 0;
  for (int y = 0; y < 9; ++y)
    for (int x = 0; x < 16; ++x) {
      Color a = pictures[0]->Pixel(x, y), b = pictures[1]->Pixel(x, y);
      worst = std::max({worst, std::abs(a.r - b.r), std::abs(a.g - b.g), std::abs(a.b - b.b)});
    }
  return worst;
}

TEST_F(Rendering, CampLooksSimilarInLowAndFullQuality) {
  camera.SetEnabled(false);
  SceneObject& camp = *world.Copy(Resources::Load<SceneAsset>("Locations/level_camp")->root());
  Vec3 middle = camp.GetInChildren<rpg::TerrainAreas>()->terrainBounds.center;
  world.Copy(*Resources::Load<SceneObject>("Core/HeroCamera"))->Get<rpg::HeroCamera>()->Reset({middle.x, 0, middle.z});
  DrawIn(false, 1280, 720);
  Step();
  EXPECT_GT(Graphics::counts().triangles, 10'000);
  EXPECT_LT(Graphics::counts().triangles, 60'000);

  EXPECT_LT(WaysApart(), 0.06f) << "by day";
  Graphics::globals().Set("_Ambient", Color{0.02f, 0.02f, 0.05f, 1});
  EXPECT_LT(WaysApart(), 0.15f) << "by the light of its fires";
}

TEST_F(Rendering, OverlayKeepsItsColoursAndIsHiddenBehindObjects) {
  constexpr float kPixel = 1 / 8.0f;
  Square({-2, 0, 0}, kRed);
  MeshRenderer& line = Thing(Part::Shape::Quad, {0, kPixel / 2, 1}, {8, kPixel, 1}, kGreen, MaterialOf("Unlit"));
  line.object().SetLayer(1);
  camera._Layers = 1;
  camera.object().Add<PostEffects>()._Grading = {.saturation = 0, .contrast = 1, .vignette = 0};
  auto& over = *world.Copy(camera.object())->Get<Camera>();
  over.Get<PostEffects>()->SetEnabled(false);
  over._Layers = 2;
  over._Order = 1;
  over._Clear = Camera::Clear::Nothing;
  for (bool lowQuality : {true, false}) {
    DrawIn(lowQuality);
    EXPECT_COLOR(At({2, kPixel / 2, 0}), kGreen);
    EXPECT_COLOR(At({2, -kPixel / 2, 0}), kBlack);
    EXPECT_COLOR(At({-2, kPixel / 2, 0}), {0.3f, 0.3f, 0.3f, 1});
  }
}

TEST_F(Rendering, NoBloomRemainsAfterLightDisappears) {
  constexpr Vec3 kBeside{1.3f, 0, 0};
  camera.object().Add<PostEffects>()._Bloom = {.intensity = 3};
  MeshRenderer& lamp = Square({}, kFullWhite);
  DrawIn(true);
  for (int frames = 1; frames <= 4; ++frames) {
    for (int i = 0; i < frames; ++i) Step();
    EXPECT_GT(At(kBeside).g, 0.1f);
    camera.transform().SetPosition(camera.transform().position() + kRight);
    lamp.SetEnabled(false);
    EXPECT_COLOR(At(kBeside), kBlack);
    lamp.SetEnabled(true);
  }
}

TEST_F(Rendering, OutlineHasNoGapsInLowQuality) {
  camera._Background = {0.5f, 0.5f, 0.5f, 1};
  camera.object().Add<PostEffects>()._Grading = PostEffects::Grading();
  MeshRenderer& box = Thing(Part::Shape::Box, {}, kOne, kFullWhite);
  DrawIn(true, 960, 540);
  for (float lean : {2.0f, 4.0f, 8.0f, 16.0f}) {
    box.transform().SetRotation(Quat::Euler(0, 45, lean));  // its cut edge has the thinnest line
    const auto picture = Graphics::Screenshot(960);
    float palest = 0;
    for (int y = 245; y < 295; ++y) {
      float darkest = 1;
      for (int x = 400; x < 480; ++x) darkest = std::min(darkest, picture->Pixel(x, y).g);
      palest = std::max(palest, darkest);
    }
    EXPECT_LT(palest, 0.38f) << lean;
  }
}

}  // namespace studio
