#include "kit/kit.h"
#include "runtime/audio/audio_source.h"
#include "runtime/core/files.h"
#include "runtime/render/mesh.h"
#include "runtime/render/renderer.h"
#include "runtime/render/texture.h"
#include "runtime/scene/resources.h"
#include "runtime/scene/theme.h"
#include "runtime/scene/world.h"
#include "shell/app.h"

namespace {

using ContentTest = kit::PeerTest;

TEST_F(ContentTest, EveryFileLoads) {
  std::vector<std::string> files = rt::Resources::ListFiles();
  ASSERT_FALSE(files.empty());
  for (const std::string& file : files) {
    rt::Asset* asset = rt::Resources::LoadFile(file);
    EXPECT_TRUE(asset) << file;
    if (file.ends_with(".json")) rt::Resources::ReadJson(file);  // also those that are only texts to the loader
  }
  EXPECT_EQ(log.lines(), std::vector<std::string>());
}

TEST_F(ContentTest, EveryTemplateAndSceneRuns) {
  rt::World& world = rt::World::current();
  world.LoadScene("startup");  // content may count on the game's services
  while (!App::isInMainMenu()) {
    ASSERT_LT(rt::Clock::current().frame, 100);
    Step();
  }
  for (const std::string& file : rt::Resources::ListFiles()) {
    if (!file.ends_with(".object.json") || file == "Core/Main.object.json") continue;  // that one is running
    auto* original = static_cast<rt::ObjectAsset*>(rt::Resources::LoadFile(file));
    ASSERT_TRUE(original) << file;
    rt::Ref<rt::SceneObject> copy = world.Copy(original->root());
    Step(3);
    world.DestroyImmediate(copy.get());
  }
  for (const std::string& path : rt::World::sceneList()) {
    world.LoadScene(rt::BaseName(path));
    Step(3);
    EXPECT_EQ(world.activeScene().path(), path);
    if (!path.starts_with("Locations/")) continue;
    auto isAmbience = [](const rt::AudioSource* source) {
      return source->isPlaying() && source->_Clip->path().starts_with("Ambience/");
    };
    EXPECT_TRUE(std::ranges::any_of(world.All<rt::AudioSource>(), isAmbience)) << path << " is silent without music";
  }
  EXPECT_EQ(log.errors(), std::vector<std::string>());
}

// A player finds the way by the houses, and a location's map shows one layer only.
TEST_F(ContentTest, HouseSizedSceneryShowsOnMap) {
  int houses = 0;
  for (const std::string& file : rt::Resources::ListFiles()) {
    if (!file.starts_with("Scenery/") || !file.ends_with(".object.json")) continue;
    const rt::SceneObject& root = static_cast<rt::ObjectAsset*>(rt::Resources::LoadFile(file))->root();
    const auto* shown = root.Get<rt::MeshRenderer>();
    const rt::Vec3 size = shown && shown->_Mesh ? shown->_Mesh->bounds().size() : rt::Vec3{};
    if (size.x < 2.5f || size.z < 2.5f || size.y < 2) continue;
    ++houses;
    EXPECT_EQ(root.layer(), rt::World::LayerNumber("MapRender")) << file;
  }
  EXPECT_GT(houses, 0);
}

// How people see red, green and blue light. With protanopia or deuteranopia, red and green look alike; with tritanopia,
// blue and green.
struct Sight {
  const char* name;
  float red[3], green[3], blue[3];
};
constexpr Sight kSights[] = {
    {"usual", {1, 0, 0}, {0, 1, 0}, {0, 0, 1}},
    {"protanopia", {0.152f, 1.053f, -0.205f}, {0.115f, 0.786f, 0.099f}, {-0.004f, -0.048f, 1.052f}},
    {"deuteranopia", {0.367f, 0.861f, -0.228f}, {0.280f, 0.673f, 0.047f}, {-0.012f, 0.043f, 0.969f}},
    {"tritanopia", {1.256f, -0.077f, -0.179f}, {-0.078f, 0.931f, 0.148f}, {0.005f, 0.691f, 0.304f}}};

// Converts to the colour space Lab, where the distance of two colours says how different they look: 2 is just visible.
rt::Vec3 Seen(rt::Color color, const Sight& sight) {
  auto linear = [](float c) { return std::pow(std::max(c, 0.0f), 2.2f); };
  const rt::Vec3 light{linear(color.r), linear(color.g), linear(color.b)};
  auto part = [&](const float(&of)[3]) {
    return std::clamp(of[0] * light.x + of[1] * light.y + of[2] * light.z, 0.0f, 1.0f);
  };
  const float r = part(sight.red), g = part(sight.green), b = part(sight.blue);
  const float x = std::cbrt(0.434f * r + 0.376f * g + 0.190f * b), y = std::cbrt(0.213f * r + 0.715f * g + 0.072f * b),
              z = std::cbrt(0.018f * r + 0.109f * g + 0.873f * b);
  return {116 * y - 16, 500 * (x - y), 200 * (y - z)};
}

TEST_F(ContentTest, ColoursWithMeaningDifferToColourBlind) {
  constexpr float kLeastDifference = 25;
  for (const std::vector<const char*>& group : {std::vector{"player1", "player2", "player3", "player4"},
                                                {"better", "worse", "ink"},
                                                {"betterOverIcon", "worseOverIcon", "cream"},
                                                {"health", "gold"}})
    for (const Sight& sight : kSights)
      for (const char* one : group)
        for (const char* other : group) {
          if (one == other) break;
          const rt::Color a = rt::Theme::Get<rt::Color>(one), b = rt::Theme::Get<rt::Color>(other);
          EXPECT_GT(Distance(Seen(a, sight), Seen(b, sight)), kLeastDifference)
              << one << " and " << other << ": " << sight.name;
        }
}

// The icons of prices and of the map have no names beside them, so they must differ by themselves.
TEST_F(ContentTest, IconsDifferToColourBlind) {
  constexpr float kLeastDifference = 18;  // of the average pixel that one of the two icons covers
  std::vector<std::string> items, marks{"UI/Pictures/star",
                                        "UI/Pictures/quest",
                                        "UI/Pictures/person",
                                        "UI/Pictures/cave",
                                        "UI/Pictures/flame",
                                        "UI/Pictures/cold_torch",
                                        "UI/Pictures/cross",
                                        "Icons/Interactables/inter_exit",
                                        "Icons/Interactables/inter_door",
                                        "Icons/Interactables/inter_chest"};
  for (const std::string& file : rt::Resources::ListFiles())
    if (file.starts_with("Icons/Items/")) items.push_back(file.substr(0, file.find('.')));
  ASSERT_GT(items.size(), 40u);

  struct Pixel {
    rt::Vec3 seen;
    float alpha;
  };
  for (const std::vector<std::string>& icons : {items, marks})
    for (const Sight& sight : kSights) {
      std::vector<std::vector<Pixel>> pictures;
      for (const std::string& path : icons) {
        const auto& icon = *rt::Resources::Load<rt::Texture>(path);
        std::vector<Pixel>& pixels = pictures.emplace_back();
        for (int y = 0; y < icon.height(); y += 2)
          for (int x = 0; x < icon.width(); x += 2)
            pixels.push_back({Seen(icon.Pixel(x, y), sight), icon.Pixel(x, y).a});
      }
      for (std::size_t i = 0; i < icons.size(); ++i)
        for (std::size_t k = 0; k < i; ++k) {
          constexpr float kOutline = 50;  // for pixels that only one icon has: an edge shows on any background
          float difference = 0, covered = 0;
          for (std::size_t at = 0; at < pictures[i].size(); ++at) {
            const auto [a, alphaA] = pictures[i][at];
            const auto [b, alphaB] = pictures[k][at];
            covered += std::max(alphaA, alphaB);
            difference += std::min(alphaA, alphaB) * Distance(a, b) + kOutline * std::abs(alphaA - alphaB);
          }
          EXPECT_GT(difference / covered, kLeastDifference) << icons[i] << " and " << icons[k] << ": " << sight.name;
        }
    }
}

}  // namespace
