/*
 * Reads assets by id through a folder and a path modifier, then through a DataReader that adds
 * JSON parsing on top. Files are added to the test's own folder first, and the results and the log
 * are compared. The cases cover text against raw bytes, missing assets, ids that would leave the
 * folder, and the lookup of aliases.
 */
#include "shell/services/asset_data_reader.h"

#include "game/storage/data_provider.h"
#include "kit/kit.h"
#include "shell/services/aliases.h"

namespace {

using namespace rpg;
using Lines = std::vector<std::string>;

class AssetDataReaderTest : public kit::PeerTest {
 protected:
  AssetDataReader locations{"Locations/", game::MakeEndingAppender(".location")};
  game::DataReader records{std::make_shared<AssetDataReader>(), std::make_shared<game::DataSerializer_Json>()};
};

TEST_F(AssetDataReaderTest, AssetLoadsAsTextOrBytes) {
  AddFile("Locations/level_test.location.json", "\xEF\xBB\xBF{}");
  EXPECT_TRUE(locations.Exist("level_test"));
  // Text loses the UTF-8 byte order mark, while the bytes keep it. Structured types need the
  // serializer that records has, so asking locations for one throws.
  EXPECT_EQ(locations.Load<std::string>("level_test"), "{}");
  EXPECT_EQ(locations.Load("level_test"), (vald::Bytes{0xEF, 0xBB, 0xBF, '{', '}'}));
  EXPECT_THROW(locations.Load<Aliases>("level_test"), std::logic_error);
}

TEST_F(AssetDataReaderTest, PathModifierReceivesWholePath) {
  AddFile("Old/Tables/prices.txt", "cheap");
  // The modifier gets "Tables/prices" and returns "Old/Tables/prices", still without the file
  // extension.
  AssetDataReader reader("Tables", [](std::string_view path) { return "Old/" + std::string(path); });
  EXPECT_EQ(reader.LoadString("prices"), "cheap");
}

TEST_F(AssetDataReaderTest, MissingAssetIsLoggedButEmptyIdIsNot) {
  EXPECT_FALSE(locations.Exist(""));
  EXPECT_FALSE(locations.Exist("level_none"));
  EXPECT_FALSE(locations.Load("level_none"));
  EXPECT_EQ(locations.LoadString("level_none"), "");
  // The three calls with level_none account for the three lines, so the empty id adds none.
  EXPECT_EQ(log.lines(), Lines(3, "<0> unable to load resource Locations/level_none.location"));
}

TEST_F(AssetDataReaderTest, IdsThatEscapeFolderAreRejected) {
  AddFile("Locations/level_test.location.json", "{}");
  for (const char* id : {"../Locations/level_test", "/level_test", "a\\level_test"}) {
    log.Clear();
    EXPECT_FALSE(locations.Exist(id)) << id;
    EXPECT_EQ(log.errors().size(), 1u);
    EXPECT_TRUE(log.Has("is refused"));
  }
}

TEST_F(AssetDataReaderTest, AliasOfAliasIsNotResolvedFurther) {
  AddFile("Core/Aliases.json",
          R"({"aliases": {"npc_smith_2": "npc_smith", "npc_smith": "npc_other", "": "npc_empty"}})");
  auto aliases = records.Load<Aliases>("Core/Aliases");
  // One step is taken: npc_smith, not npc_other. Lookup respects case, unknown ids come back
  // unchanged, and an empty id ignores its entry.
  EXPECT_EQ(aliases->GetID("npc_smith_2"), "npc_smith");
  EXPECT_EQ(aliases->GetID("NPC_smith_2"), "NPC_smith_2");
  EXPECT_EQ(aliases->GetID(""), "");
}

}  // namespace
