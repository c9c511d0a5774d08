#include "kit/kit.h"
#include "runtime/audio/audio_source.h"
#include "runtime/core/files.h"
#include "runtime/render/mesh.h"
#include "runtime/render/renderer.h"
#include "runtime/render/texture.h"
#include "runtime/scene/resources.h"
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

// Prices show icons without names, also to people who can't tell red from green.
TEST_F(ContentTest, ItemIconsDifferAlsoWithRedAndGreenMixed) {
  constexpr float kLeastDifference = 0.035f;  // of the average pixel
  std::vector<std::pair<std::string, const rt::Texture*>> icons;
  for (const std::string& file : rt::Resources::ListFiles())
    if (file.starts_with("Icons/Items/"))
      icons.emplace_back(file, static_cast<rt::Texture*>(rt::Resources::LoadFile(file)));
  ASSERT_GT(icons.size(), 1u);

  auto mixed = [](rt::Color c) { return rt::Vec2{0.3f * c.r + 0.7f * c.g, c.b} * c.a; };
  for (const auto& [file, icon] : icons) {
    for (const auto& [otherFile, other] : icons) {
      if (file >= otherFile) continue;
      float difference = 0;
      for (int y = 0; y < icon->height(); ++y) {
        for (int x = 0; x < icon->width(); ++x) {
          const rt::Vec2 apart = mixed(icon->Pixel(x, y)) - mixed(other->Pixel(x, y));
          difference += std::abs(apart.x) + std::abs(apart.y);
        }
      }
      EXPECT_GT(difference / float(icon->width() * icon->height()), kLeastDifference) << file << " and " << otherFile;
    }
  }
}

}  // namespace
