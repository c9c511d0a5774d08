/*
 * Puts damaged or inflated texts straight into the archive and checks what loading makes of them.
 * Heroes, locations and plain lists must be refused or trimmed, with little logging and without
 * loss of earlier data.
 */
#include "archive_kit.h"
#include "game/hero/hero.h"
#include "game/location/location.h"
#include "game/location/location_object.h"

namespace {

using HostileSavesTest = ArchiveTest;

// Builds a hero whose backpack repeats one slot count times, joined by commas. A count below one
// still gives one slot.
std::string HeroWith(int count, const std::string& slot) {
  std::string slots = slot;
  while (--count > 0) slots += "," + slot;
  return R"({"ii":"hero_incognito","m_backpack":{"m_slots":[)" + slots + "]}}";
}

TEST_F(HostileSavesTest, OversizedHeroIsRejectedWithFewLogLines) {
  const std::string hero = R"({"item":{"$type":"rpg.gameitem.Hero","ii":"hero_incognito"},"amount":1})";
  // 500 slots of 71 characters come to about 36,000 characters and load. The others are about 3.6
  // million and 300,000 characters, so even empty slots are refused in such numbers.
  const struct {
    std::string text;
    bool loads;
  } cases[] = {{HeroWith(500, hero), true}, {HeroWith(50000, hero), false}, {HeroWith(100000, "{}"), false}};
  for (auto& [text, loads] : cases) {
    Put("saves/0/hero", text);
    // Storing accepts the whole text, so a refusal below comes from loading.
    ASSERT_EQ(Text("saves/0/hero").size(), text.size());
    log.Clear();
    auto loaded = App::LoadHeroFromSave(0);
    EXPECT_EQ(loaded != nullptr, loads);
    EXPECT_TRUE(!loaded || loaded->backpack().GetSlot(0)->empty()) << "a hero carries no heroes";
    // The log must not grow with the number of bad slots.
    EXPECT_LE(log.lines().size(), 8u);
  }
}

TEST_F(HostileSavesTest, SavedLocationCannotCreateHeroes) {
  Put("state", R"({"objects":{"a":{"iid":"hero_incognito"}}})");
  auto state = App::dataProvider().Load<rpg::location::LocationState>("state");
  ASSERT_TRUE(state && state->objects.contains("a"));
  // The object's record survives; just its hero is left out.
  EXPECT_FALSE(state->objects["a"]->gameItem());
}

TEST_F(HostileSavesTest, SavedLocationCannotAddThousandsOfCreatures) {
  std::string wolves;
  for (int i = 0; i < 5000; ++i) wolves += fmt::format(R"("{}":{{"rt":true,"iid":"enemy_wolf"}},)", i);
  // The chest and the tree come after 5000 wolves, so leaving out surplus creatures must not end
  // the reading of later objects.
  Put("state", R"({"objects":{)" + wolves + R"("chest":{"rt":true,"iid":"inter_chest"},"tree":{"ia":true}}})");
  auto state = App::dataProvider().Load<rpg::location::LocationState>("state");
  ASSERT_TRUE(state);
  EXPECT_LT(state->objects.size(), 200u);
  EXPECT_TRUE(state->objects.contains("0") && state->objects.contains("chest") && state->objects.contains("tree"));
}

TEST_F(HostileSavesTest, OversizedDataDoesNotReplaceSavedData) {
  EXPECT_TRUE(App::dataProvider().Save("list", std::vector<int>(20000)));
  // A refused save returns false and leaves the earlier 20000 numbers in place.
  EXPECT_FALSE(App::dataProvider().Save("list", std::vector<int>(300000)));
  EXPECT_TRUE(App::dataProvider().Load<std::vector<int>>("list") == std::vector<int>(20000));
}

}  // namespace
