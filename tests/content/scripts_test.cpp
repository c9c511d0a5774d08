#include <regex>

#include "data/experience_data.h"
#include "data/game_item_manager.h"
#include "data/localization.h"
#include "game/game_levels.h"
#include "game/location/interaction_kinds.h"
#include "game/location/location.h"
#include "game/storage/data_provider.h"
#include "kit/game_data.h"
#include "kit/kit.h"
#include "quests/script/script.h"
#include "runtime/core/files.h"
#include "runtime/core/text.h"
#include "runtime/scene/world.h"
#include "services/social/social.h"
#include "shell/services/asset_data_reader.h"

// That a script can be translated at all is checked with all other files. Here: what it names is there.
namespace {

using namespace rpg;
using questsystem::Script;
using Texts = std::vector<std::string>;

class ScriptsTest : public kit::PeerTest {
 protected:
  ScriptsTest() { kit::StartGameData(); }

  // What a mention should have been; none when it is.
  std::string Lacking(const Script::Mention& mention, std::string_view locationID, const location::Location* place) {
    auto& [line, member, id] = mention;
    if (member == "itemID") return gameitem::GameItemManager::IsValidItemID(id) ? "" : "an item of the tables";
    if (member == "experienceID")
      return assets.Load<game::ExperienceData>("Core/Experience")->GetExperience(id) ? "" : "an experience reward";
    if (member == "levelID" || member == "toLocationID")
      return std::ranges::count(rt::World::sceneList(), id, &rt::BaseName) ? "" : "a level of scenes.json";
    if (member == "achievementID")
      return rt::Resources::Load<rt::Asset>("Social/Achievements/" + id) ? "" : "an achievement";
    bool isLoid = member == "objectID" || member == "guardedID" || member == "triggerID" || member.starts_with("npc");
    if (!isLoid || id == "hero" || game::GameLevels::IsRandomLevel(locationID)) return "";
    if (!place || !place->objects.contains(id)) return "an object of this location";
    return member != "npcID" || place->GetBehavior<location::Interactable_NPC>(id) ? "" : "somebody who can talk";
  }

  Texts Mistakes(const std::string& file) {
    std::string path = file.substr(0, file.rfind('.')), text;
    std::string_view locationID = rt::BaseName(path);
    rt::Resources::Read(file, text);
    Script script = Script::Translate(locationID, rt::WithoutByteOrderMark(text));
    if (!script.mistakes.empty()) return {};
    auto place = assets.Load<location::Location>(path + ".location");
    auto german = assets.Load<Localization::Texts>(path + ".text.de");

    Texts mistakes;
    for (const Script::Mention& mention : script.mentions)
      if (std::string lacking = Lacking(mention, locationID, place.get()); !lacking.empty())
        mistakes.push_back(fmt::format("{}:{}: expected {}, found \"{}\"", file, mention.line, lacking, mention.id));
    std::string rows;
    for (auto& [lineID, english] : script.texts) {
      const std::string* translated = german ? german->data.Get(Script::TextID(locationID, lineID)) : nullptr;
      if (!translated)
        rows += fmt::format("\n{}, \"{}\",", lineID, std::regex_replace(english, std::regex("\""), "\"\""));
      log.Clear();
      Localization::Substitute(english + (translated ? *translated : ""));
      if (!log.errors().empty()) mistakes.push_back(fmt::format("{}: {} embeds an unknown [name]", file, lineID));
    }
    if (!rows.empty()) mistakes.push_back(path + ".texts.csv: expected German for\ntext_id, en, de" + rows);
    return mistakes;
  }

  game::DataReader assets{std::make_shared<AssetDataReader>(), std::make_shared<game::DataSerializer_Json>()};
};

TEST_F(ScriptsTest, ScriptsHaveValidReferencesAndGermanTexts) {
  for (const std::string& file : rt::Resources::ListFiles("Locations/"))
    for (const std::string& mistake : file.ends_with(".script") ? Mistakes(file) : Texts()) ADD_FAILURE() << mistake;
}

TEST_F(ScriptsTest, EveryAchievementWithoutEventIsGrantedByScript) {
  std::string scripts;
  for (const std::string& file : rt::Resources::ListFiles("Locations/"))
    if (std::string text; file.ends_with(".script") && rt::Resources::Read(file, text)) scripts += text;
  using enum Achievement::Type;
  for (const Achievement* each : Social::LoadAchievements()) {
    Achievement::Type type = each->achievementType;
    if (type != Quest && type != DigTreasure && type != Buy) continue;
    EXPECT_NE(scripts.find("achieve " + each->gameID), std::string::npos) << each->gameID;
  }
}

TEST_F(ScriptsTest, ScriptCheckReportsUnknownNames) {
  AddFile("Locations/t.location.json", R"({"objects": {"smith": {"iid": "inter_villager", "t": {}},
                                                    "stall": {"iid": "inter_stall", "t": {}}}})");
  AddFile("Locations/t.texts.csv", "text_id, de\na.1, Hallo [hero].");
  AddFile("Locations/t.script", R"(a:
  say smith: Hello [hero].
  say smit: Hello, "[heron]".
  wait all(has item_wood, has item_would, inside smith hero)
  xp xp_talk
  xp xp_tlak
  open startup
  open level_nowhere
  achieve findSecrets
  achieve loseSecrets
  talk stall
    secret)");
  EXPECT_EQ(Mistakes("Locations/t.script"),
            (Texts{"Locations/t.script:3: expected an object of this location, found \"smit\"",
                   "Locations/t.script:4: expected an item of the tables, found \"item_would\"",
                   "Locations/t.script:6: expected an experience reward, found \"xp_tlak\"",
                   "Locations/t.script:8: expected a level of scenes.json, found \"level_nowhere\"",
                   "Locations/t.script:10: expected an achievement, found \"loseSecrets\"",
                   "Locations/t.script:11: expected somebody who can talk, found \"stall\"",
                   "Locations/t.script: a.2 embeds an unknown [name]",
                   "Locations/t.texts.csv: expected German for\ntext_id, en, de\na.2, \"Hello, \"\"[heron]\"\".\","}));
  AddFile("Locations/t.script", "a:\n  xp\n  say smith: Hello.");
  EXPECT_EQ(Mistakes("Locations/t.script"), Texts()) << "a script with a mistake of its own lacks no German";
}

}  // namespace
