#include "archive_kit.h"
#include "game/hero/hero.h"
#include "game/location/location.h"
#include "game/location/location_object.h"
#include "runtime/core/files.h"

namespace {

using HostileSavesTest = ArchiveTest;

std::string HeroWith(int count, const std::string& slot) {
  std::string slots = slot;
  while (--count > 0) slots += "," + slot;
  return R"({"ii":"hero_incognito","m_backpack":{"m_slots":[)" + slots + "]}}";
}

TEST_F(HostileSavesTest, AnEntryCostsLittleMemoryAndFewLines) {
  const std::string hero = R"({"item":{"$type":"rpg.gameitem.Hero","ii":"hero_incognito"},"amount":1})";
  const struct {
    std::string text;
    bool loads;
  } cases[] = {{HeroWith(500, hero), true}, {HeroWith(50000, hero), false}, {HeroWith(100000, "{}"), false}};
  for (auto& [text, loads] : cases) {
    Put("saves/0/hero", text);
    ASSERT_EQ(Text("saves/0/hero").size(), text.size());
    log.Clear();
    auto loaded = App::LoadHeroFromSave(0);
    EXPECT_EQ(loaded != nullptr, loads);
    EXPECT_TRUE(!loaded || loaded->backpack().GetSlot(0)->empty()) << "a hero carries no heroes";
    EXPECT_LE(log.lines().size(), 8u);
  }
}

TEST_F(HostileSavesTest, ALocationMakesNoHeroesOfAFewBytes) {
  Put("state", R"({"objects":{"a":{"iid":"hero_incognito"}}})");
  auto state = App::dataProvider().Load<rpg::location::LocationState>("state");
  ASSERT_TRUE(state && state->objects.contains("a"));
  EXPECT_FALSE(state->objects["a"]->gameItem());
}

TEST_F(HostileSavesTest, ALocationBringsNoArmy) {
  std::string wolves;
  for (int i = 0; i < 5000; ++i) wolves += fmt::format(R"("{}":{{"rt":true,"iid":"enemy_wolf"}},)", i);
  Put("state", R"({"objects":{)" + wolves + R"("chest":{"rt":true,"iid":"inter_chest"},"tree":{"ia":true}}})");
  auto state = App::dataProvider().Load<rpg::location::LocationState>("state");
  ASSERT_TRUE(state);
  EXPECT_LT(state->objects.size(), 200u);
  EXPECT_TRUE(state->objects.contains("0") && state->objects.contains("chest") && state->objects.contains("tree"));
}

TEST_F(HostileSavesTest, WhatCouldNotBeReadAgainDoesNotReplaceWhatCan) {
  EXPECT_TRUE(App::dataProvider().Save("list", std::vector<int>(20000)));
  EXPECT_FALSE(App::dataProvider().Save("list", std::vector<int>(300000)));
  EXPECT_TRUE(App::dataProvider().Load<std::vector<int>>("list") == std::vector<int>(20000));
}

// DAMAGE=/path/of/thornquill_save takes that one (beside its previous file) and damages it in 2000 places.
TEST_F(HostileSavesTest, OneDamagedByteTakesNobodysHero) {
  const char* real = std::getenv("DAMAGE");
  const std::string file = vald::engine::FileUtils::MakeDataFolderPath(App::GAME_SAVE_NAME);
  if (!real) {
    for (int slot : {0, 1, 3, 104}) {
      auto provider = App::CreateSaveProvider(slot);
      App::SaveHero(App::LoadCreateHero(*provider).get(), provider.get(), false);
      provider->Save("game", std::vector{slot});
      provider->Save("locations/level_camp.locationstate", std::vector{slot});
    }
    EXPECT_TRUE(App::SaveToFile() && App::SaveToFile());
  }
  const std::string good = rt::ReadFile(real ? real : file);
  const std::string previous = rt::ReadFile(rt::PreviousFile(real ? real : file));
  auto heroes = [] {
    std::map<int, std::string> ids;
    for (int slot : App::SlotsIn(App::zipProvider()))
      if (auto hero = App::LoadHeroFromSave(slot)) ids[slot] = hero->instanceID();
    return ids;
  };
  auto open = [&](const std::string& bytes) {
    rt::WriteFile(file, bytes);
    rt::WriteFile(rt::PreviousFile(file), previous);
    App::OpenArchive(vald::Bytes(bytes.begin(), bytes.end()));
  };
  open(good);
  const auto all = heroes();
  ASSERT_GE(all.size(), real ? 1u : 4u);

  for (std::size_t at = 0, step = good.size() / (real ? 2000 : 150) + 1; at < good.size(); at += step) {
    SCOPED_TRACE(at);
    open(std::string(good).replace(at, 1, 1, char(good[at] ^ 4)));
    ASSERT_EQ(heroes(), all);
    const std::string fresh = App::GetSavePath(std::to_string(App::OpenSlot(-1))) + "/";
    for (const std::string& name : App::zipProvider().names()) ASSERT_FALSE(name.starts_with(fresh)) << name;
  }
  for (const std::string& name : App::zipProvider().names()) {
    SCOPED_TRACE(name);
    open(good);
    App::zipProvider().SaveString(name, "{ no JSON");
    vald::Bytes bytes = App::GetSaveData();
    open({bytes.begin(), bytes.end()});
    ASSERT_EQ(heroes(), all);
  }
}

}  // namespace
