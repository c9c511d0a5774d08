#include "small_world.h"

RT_DESCRIBE(HandMadeDungeon) {}

void HandMadeDungeon::Finish() {
  InstantiateLocationGameItems();
  InitializeLocationGameItemObjects();
  isObjectsGenerated = true;
}

void SmallWorldTest::AddWorld() {
  const std::string floor = R"({"layer": "Terrain", "BoxCollider": {"_Center": [0, -0.5, 0], "_Size": [40, 1, 40]}})";
  std::string scenes = R"("Scenes/startup", "Scenes/empty", "Scenes/level_map")";
  auto addScene = [&](const std::string& name, const std::string& component) {
    scenes += ", \"Scenes/" + name + '"';
    rt::Resources::AddFile(
        "Scenes/" + name + ".scene.json",
        R"({"objects": [)" + floor + (component.empty() ? "" : ", {\"" + component + "\": {}}") + "]}");
  };
  addScene("MainMenu", "rpg.ui.MainMenuCreator");
  for (const char* name : {"intro", "final_gf", "coming_soon"}) addScene(name, "");

  for (std::string id : {"level_tutorial_v2", "level_camp", "level_woods", "level_c2_big_gate", "level_c3_bandits_camp",
                         "level_gloamfen_04", "level_survival_graveyard", "level_random_dungeon01"}) {
    addScene(id, id == "level_random_dungeon01" ? "HandMadeDungeon" : "rpg.Level");
    rt::Resources::AddFile("Locations/" + id + ".script", "# nothing\n");
    rt::Resources::AddFile("Locations/" + id + ".texts.csv", "text_id, en, de\n");
    rt::Resources::AddFile("Locations/" + id + ".location.json", R"({"startPosition": {}, "objects": {
      "torch": {"iid": "inter_torch", "t": {}}, "shovel": {"iid": "hp_crate", "t": {}}, "shield": {"iid": "hp_crate", "t": {}}}})");
  }
  rt::Resources::AddFile("scenes.json", "[" + scenes + "]");
  for (std::string kind : {"Chapter2", "Survival", "SwampCamp", "GloamfenCamp", "Dungeon"})
    rt::Resources::AddFile("UI/Loading" + kind + ".object.json", R"({"template": "UI/Loading"})");
}
