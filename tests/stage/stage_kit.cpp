/*
 * Builds the stage that the stage tests run in: a minimal game made of in-memory files, started in
 * one location. StageTest launches it and waits until the location is shown, and its destructor
 * ends it and checks for leftover errors. Spawn creates objects from JSON text, while AddToModel,
 * Unbound and Place cover the model side, the scene side and both together.
 */
#include "stage_kit.h"

#include "data/game_item_manager.h"
#include "game/location/targets.h"
#include "kit/game_data.h"
#include "runtime/scene/resources.h"
#include "shell/game_starts.h"

// Registers the class under the short name that templates use, as in "Probe": {}.
RT_DESCRIBE_AS(stage_test::Probe, "Probe") {}

namespace stage_test {

using rt::Resources;

// Takes the inside of a JSON object, without the outer braces. Each call registers a path of its
// own, such as spawned1, so templates with different members never share one.
rt::SceneObject& Spawn(const std::string& members, Vec3 at) {
  static int files = 0;
  std::string path = fmt::format("spawned{}", ++files);
  Resources::AddFile(path + ".object.json", "{" + members + "}");
  auto* original = Resources::Load<rt::SceneObject>(path);
  if (!original) throw std::runtime_error("no template: " + members);
  return *rt::World::current().Copy(*original, at, rt::Quat());
}

// Clears the whole log, not just the errors, and cuts the frame prefix: "<12> text" becomes
// "text".
Lines TakeErrors(kit::CapturedLog& log) {
  Lines lines = log.errors();
  log.Clear();
  for (std::string& line : lines)
    if (line.starts_with('<')) line.erase(0, line.find("> ") + 2);
  return lines;
}

StageTest::StageTest(const std::string& locationID, const std::function<void()>& before) {
  Launch([&] {
    Resources::AddFile("scenes.json",
                       R"(["Scenes/startup", "Scenes/empty", "Scenes/MainMenu", "Scenes/)" + locationID + "\"]");
    Resources::AddFile("Scenes/MainMenu.scene.json", R"({"objects": [{"rpg.ui.MainMenu": {}}]})");
    Resources::AddFile("Scenes/" + locationID + ".scene.json", R"({"objects": [{"rpg.Level": {}}]})");
    Resources::AddFile("Locations/" + locationID + ".script", "# nothing\n");
    // The start lies 100 units along x, far from what tests place around the origin.
    Resources::AddFile("Locations/" + locationID + ".location.json", R"({"startPosition": {"p": {"x": 100}}})");
    kit::SetTable("enemies", "id, health, radius, stationary\nenemy_wolf, 500, 0.5\nenemy_stump, 500, 0.5, 1");
    kit::SetTable("pets", "id, health, radius\npet_dog, 500, 0.5");
    // Runs last, so a test can replace the files and tables set above before the game starts.
    if (before) before();
  });
  App::StartSingle(0, {}, {}, locationID);
  RunUntilShown();
  log.Clear();
}

StageTest::~StageTest() {
  // Ends the game first, so errors logged while it shuts down count too.
  End();
  EXPECT_EQ(log.errors(), Lines{});
}

void StageTest::AddToModel(std::string_view itemID, std::string_view loid, Vec3 at) {
  std::shared_ptr<gameitem::GameItem> item =
      itemID.starts_with("hero_") ? std::make_shared<gameitem::Hero>(std::string(itemID), std::string(loid))
                                  : gameitem::GameItemManager::CreateGameItem(itemID);
  // A failed ASSERT leaves only this function; the calling test goes on.
  ASSERT_TRUE(location().AddRuntimeObject(item, game::Position(at), game::Rotation::ZERO, nullptr, loid)) << itemID;
}

Probe& StageTest::Unbound(const std::string& members) {
  return *Spawn(R"("Probe": {})" + (members.empty() ? "" : ", " + members)).Get<Probe>();
}

Probe& StageTest::Place(std::string_view itemID, std::string_view loid, Vec3 at, const std::string& members) {
  // The entry must be in the model before InitGameItemObject looks for it.
  AddToModel(itemID, loid, at);
  Probe& probe = Unbound(members);
  probe.InitGameItemObject(nullptr, loid);
  return probe;
}

void StageTest::Kill(std::string_view loid) {
  location().GetBehavior<location::Enemy>(loid)->SetEnemyHealth(0);
}

}  // namespace stage_test
