#include "archive_kit.h"
#include "game/hero/hero.h"

namespace {

using HostileSavesTest = ArchiveTest;

std::string HeroWith(int count, const std::string& slot) {
  std::string slots = slot;
  while (--count > 0) slots += "," + slot;
  return R"({"ii":"hero_incognito","m_backpack":{"m_slots":[)" + slots + "]}}";
}

TEST_F(HostileSavesTest, AnEntryCostsLittleMemoryAndFewLines) {
  const std::string hero = R"({"item":{"$type":"rpg.gameitem.Hero","ii":"hero_incognito"}})";
  const struct {
    std::string text;
    bool loads;
  } cases[] = {{HeroWith(500, hero), true}, {HeroWith(50000, hero), false}, {HeroWith(1000000, "{}"), false}};
  for (auto& [text, loads] : cases) {
    Put("saves/0/hero", text);
    ASSERT_EQ(Text("saves/0/hero").size(), text.size());
    log.Clear();
    EXPECT_EQ(App::LoadHeroFromSave(0) != nullptr, loads);
    EXPECT_LE(log.lines().size(), 8u);
  }
}

}  // namespace
