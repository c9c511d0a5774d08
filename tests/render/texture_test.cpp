#include <turbojpeg.h>

#include "render/studio.h"

namespace studio {

TEST_F(HeadlessRendering, TextureBytesAreRgbaFromBottomRowUp) {
  Texture texture(2, 2);
  texture.Fill({1, 0.5f, -3, 7});
  texture.SetPixel(0, 1, {0, 0, 1, 0.2f});
  texture.SetPixel(2, 0, kGreen);
  texture.pixels()[15] = 0;
  std::vector<std::uint8_t> bytes{255, 128, 0, 255, 255, 128, 0, 255, 0, 0, 255, 51, 255, 128, 0, 0};
  texture.Upload();
  EXPECT_TRUE(std::ranges::equal(texture.pixels(), bytes));

  std::string png = texture.ToPng();
  AddFile("picture.png", png);
  EXPECT_TRUE(std::ranges::equal(Resources::Load<Texture>("picture")->pixels(), bytes));
  EXPECT_FALSE(Texture::FromPng(png.substr(0, png.size() / 2)));
  EXPECT_FALSE(Texture::FromPng("no picture"));

  texture.Upload(false);
  EXPECT_FALSE(texture.readable());
  EXPECT_TRUE(texture.pixels().empty());
  EXPECT_EQ(texture.width(), 2);
}

TEST_F(HeadlessRendering, JpegsLoadUprightAndTruncatedOnesAreRejected) {
  Texture texture(16, 16);
  texture.Fill(kRed);
  for (int x = 0; x < 16; ++x)
    for (int y = 0; y < 8; ++y) texture.SetPixel(x, y, kGreen);
  unsigned char* written = nullptr;
  unsigned long size = 0;
  const std::unique_ptr<void, int (*)(tjhandle)> writer(tjInitCompress(), tjDestroy);
  ASSERT_EQ(tjCompress2(writer.get(), texture.pixels().data(), 16, 0, 16, TJPF_RGBA, &written, &size, TJSAMP_444, 95,
                        TJFLAG_BOTTOMUP),
            0);
  const std::string bytes(reinterpret_cast<char*>(written), size);
  tjFree(written);
  AddFile("whole.jpg", bytes);
  AddFile("half.jpg", bytes.substr(0, size / 2));
  auto* read = Resources::Load<Texture>("whole");
  ASSERT_TRUE(read);
  EXPECT_COLOR(read->Pixel(3, 2), kGreen);
  EXPECT_COLOR(read->Pixel(3, 13), kRed);
  EXPECT_FALSE(Resources::Load<Texture>("half"));
  EXPECT_EQ(log.errors().size(), 1u);
  log.Clear();
}

TEST_F(HeadlessRendering, TextureAssetSetsFormatAndReadability) {
  AddFile("a.asset.json", R"({"class": "rt.Texture", "width": 3, "height": 1, "format": "Alpha8",
                              "marks": [{"size": [2, 2], "color": "#00000080"}]})");
  AddFile("b.asset.json", R"({"class": "rt.Texture", "width": 3, "height": 1, "readable": false})");
  EXPECT_TRUE(std::ranges::equal(Resources::Load<Texture>("a")->pixels(), std::vector<std::uint8_t>(3, 128)));
  EXPECT_TRUE(Resources::Load<Texture>("b")->pixels().empty());
}

TEST_F(HeadlessRendering, TexturePaintingColoursOnlyInsideOfShape) {
  using enum Mark::Shape;
  struct Case {
    Mark mark;
    Vec2 inside, outside;  // of 100 x 100
  };
  for (auto& [mark, inside, outside] : {Case{{.shape = Box, .size = {0.2f, 0.8f}, .turn = 45}, {30, 70}, {70, 70}},
                                        {{.shape = Disc}, {50, 97}, {90, 90}},
                                        {{.shape = Ring, .round = 0.2f}, {50, 95}, {50, 50}},
                                        {{.shape = Triangle}, {10, 5}, {10, 90}},
                                        {{.shape = Star}, {50, 90}, {50, 10}},
                                        {{.shape = Heart}, {25, 80}, {50, 92}},
                                        {{.shape = Drop}, {25, 35}, {25, 85}},
                                        {{.size = {0.2f, 0.2f}, .columns = 2, .rows = 2}, {25, 2}, {50, 2}}}) {
    Texture texture(100, 100);
    mark.PaintOn(texture);
    EXPECT_COLOR(texture.Pixel(int(inside.x), int(inside.y)), kFullWhite) << EnumName(mark.shape);
    EXPECT_EQ(texture.Pixel(int(outside.x), int(outside.y)).a, 0) << EnumName(mark.shape);
  }
}

TEST_F(HeadlessRendering, GrainTextureRepeatsWithoutSeam) {
  Texture texture(128, 128);
  Mark{.shape = Mark::Shape::Grain, .patches = 3}.PaintOn(texture);
  float seam = 0, across = 0;
  for (int i = 0; i < 128; ++i) {
    seam = std::max({seam, std::abs(texture.Pixel(0, i).a - texture.Pixel(127, i).a),
                     std::abs(texture.Pixel(i, 0).a - texture.Pixel(i, 127).a)});
    across = std::max(across, std::abs(texture.Pixel(0, i).a - texture.Pixel(64, i).a));
  }
  EXPECT_LT(seam, 0.03f);
  EXPECT_GT(across, 0.15f);
}

}  // namespace studio
