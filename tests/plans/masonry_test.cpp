#include "kit/kit.h"
#include "runtime/render/camera.h"
#include "runtime/render/colors.h"
#include "runtime/render/graphics.h"
#include "runtime/render/texture.h"
#include "runtime/scene/world.h"

namespace {

using rt::Graphics;
using rt::Vec3;
using rt::Vec4;

// A green floor behind a red wall of seven cells with a blue lamp on it, as the game's camera sees them.
class MasonryTest : public kit::PeerTest {
 protected:
  static constexpr int kWidth = 280, kHeight = 200;

  void SetUp() override {
    ASSERT_TRUE(Graphics::Open({.width = kWidth, .height = kHeight, .vsync = false, .samples = 0, .offscreen = true}));
    AddFile("Scenes/hall.plan.json", R"({
      "material": "Materials/dungeon_fittings",
      "masonry": {"_Walls": "Materials/dungeon_fittings", "_Plain": "Materials/dungeon_fittings",
                  "_Around": "Materials/around_earth", "_Dark": "#000000"},
      "grounds": {"floor": {"color": "#00ff00", "patches": "#00ff00"},
                  "wall": {"kind": "Wall", "color": "#ff0000", "patches": "#ff0000", "height": 2}},
      "legend": {".": {"ground": "floor"}, "#": {"ground": "wall"}, "@": {"ground": "floor", "start": true},
                 "L": {"ground": "wall", "MeshRenderer": {"_Materials": ["Materials/dungeon_fittings"], "_Mesh": {"parts": [
                   {"shape": "Box", "at": [0, 0.5, 0], "size": [0.6, 1, 0.6], "round": 0, "color": "#0000ff"}]}}}},
      "rows": [".......", ".......", "...@...", "###L###", "......."]})");
    auto* hall = rt::Resources::Load<rt::SceneAsset>("Scenes/hall");
    ASSERT_TRUE(hall) << log.lines().at(0);
    rt::World::current().Copy(hall->root());
    m_camera = &rt::World::current().Create("Eye").Add<rt::Camera>();
    m_camera->_FieldOfView = 36;
    m_camera->transform().SetPlace({7, 13.4f, -8}, rt::Quat::Euler(48, 0, 0));
    Graphics::globals().Set("_Ambient", rt::kWhite);
    Graphics::globals().Set("_DungeonWallParams", Vec4{1, 1, 1, 1});
  }

  // Draws it with a hero there. Returns how many pixels high the wall reaches at three places in each cell.
  std::array<std::array<int, 3>, 7> WallTops(Vec3 hero) {
    Graphics::globals().Set("_HeroPlaces", std::array{Vec4{hero.x, hero.y, hero.z, 1}});
    const auto picture = Graphics::Screenshot(kWidth);
    std::array<std::array<int, 3>, 7> tops{};
    for (std::size_t cell = 0; cell < tops.size(); ++cell)
      for (std::size_t part = 0; part < 3; ++part) {
        const float x = float(cell) * 2 + 0.6f + float(part) * 0.4f;
        const int column = int(m_camera->WorldToScreen({x, 1, 4}).x);
        for (int y = 0; y < kHeight; ++y)
          if (IsMostly(&rt::Color::r, picture->Pixel(column, y))) tops[cell][part] = y;
      }
    lampPixels = 0;
    for (int x = 0; x < kWidth; ++x)
      for (int y = 0; y < kHeight; ++y) lampPixels += IsMostly(&rt::Color::b, picture->Pixel(x, y));
    return tops;
  }
  int lampPixels = 0;

 private:
  static bool IsMostly(float rt::Color::*part, rt::Color color) {
    return color.*part > 0.7f * (color.r + color.g + color.b);
  }
  rt::Camera* m_camera = nullptr;
};

TEST_F(MasonryTest, WallSinksCellByCellWithWhatStandsOnIt) {
  const auto standing = WallTops({7, 0, 1});
  const int lamp = lampPixels;
  EXPECT_LT(WallTops({5, 0, 7})[2][1], standing[2][1] - 15) << "a hero 3 m away can't see what lies at the wall's foot";

  constexpr std::size_t kLampCell = 3;
  auto last = WallTops({2, 0, 4.4f});
  for (float x = 2; x < 12; x += 0.1f) {
    const auto tops = WallTops({x, 0, 4.4f});
    for (std::size_t cell = 0; cell < tops.size(); ++cell) {
      if (cell == kLampCell) continue;
      const auto [lowest, highest] = std::ranges::minmax(tops[cell]);
      EXPECT_LE(highest - lowest, 1) << "the top of cell " << cell << " isn't level with a hero at " << x;
      EXPECT_LE(std::abs(tops[cell][1] - last[cell][1]), 3) << "cell " << cell << " jumps with a hero at " << x;
      const float aside = std::abs(float(cell) * 2 + 1 - x);
      if (aside < 1) {
        EXPECT_LT(tops[cell][1], standing[cell][1] - 15) << "cell " << cell << " hides a hero at " << x;
      }
      if (aside > 4) {
        EXPECT_EQ(tops[cell], standing[cell]) << "cell " << cell << " needn't sink for a hero at " << x;
      }
    }
    EXPECT_GT(lampPixels, lamp * 3 / 4) << "the lamp is pressed flat by a hero at " << x;
    last = tops;
  }
}

}  // namespace
