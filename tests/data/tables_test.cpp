#include "data/game_param_manager.h"
#include "kit/game_data.h"
#include "kit/kit.h"

namespace {

using rpg::GameParamManager;
using rpg::Price;
using Lines = std::vector<std::string>;

using TableTest = kit::PeerTest;
using PriceTest = kit::PeerTest;
using ParamsTest = kit::PeerTest;

std::string TextOf(const vald::store::IPrice* price) {
  if (!price) return "none";
  std::string text;
  for (auto& line : dynamic_cast<const vald::store::IStorePrice&>(*price).prices())
    text += fmt::format("{} {};", line.itemID(), line.amount());
  return text;
}

TEST_F(TableTest, ReadsHandWrittenAndSpreadsheetCsv) {
  AddFile("a.hp.csv",
          "\xEF\xBB\xBF# remark, with a comma\r\n"
          "\r\n"
          "experience, id   ,\thealth, drop\r\n"
          "        -3, hp_a ,    2.5, two words \r\n"
          "  # another\n"
          "          , hp_b ,       , \" a, \"\"b\"\"\\nc \"  \n"
          "         7");
  auto* table = rt::Resources::Load<xlsdata::HP>("a");
  ASSERT_TRUE(table);
  std::vector<std::tuple<std::string, int, float, std::string>> rows;
  for (auto& row : table->data) rows.emplace_back(row.id, row.experience, row.health, row.drop);
  EXPECT_EQ(rows, (decltype(rows){{"hp_a", -3, 2.5f, "two words"}, {"hp_b", 0, 0, " a, \"b\"\nc "}, {"", 7, 0, ""}}));
  EXPECT_FALSE(rt::Resources::Load<xlsdata::Pets>("a"));
}

TEST_F(TableTest, MistakeIsReportedWithFileLineAndColumn) {
  const std::pair<const char*, const char*> cases[] = {
      {"id, helth", "line 1, column 2: this table has no column \"helth\""},
      {"id, drop, id", "line 1, column 3: \"id\" is named twice"},
      {"# a\nid, experience\n\nhp_a, 1.5", "line 4, column experience: expected a whole number, not \"1.5\""},
      {"experience\n99999999999", "line 2, column experience: expected a whole number"},
      {"health\n2m", "line 2, column health: expected a number"},
      {"health\nnan", "line 2, column health: expected a number"},
      {"id, drop\nhp_a, one, two", "line 2, column 3: more cells than columns"},
      {"id, drop\nhp_a, \"one\nhp_b, two\"", "line 2, column drop: the closing quote is missing"},
      {"id, health\nhp_a 5", "line 2, column id: \"hp_a 5\" is no id"},
      {"id, drop\n\"hp\"_a", "line 2, column id: the text goes on behind its closing quote"},
  };
  for (auto [text, message] : cases) {
    log.Clear();
    AddFile("bad.hp.csv", text);
    EXPECT_FALSE(rt::Resources::Load<xlsdata::HP>("bad")) << text;
    EXPECT_TRUE(log.Has(std::string("/bad.hp.csv: ") + message)) << testing::PrintToString(log.lines());
  }
  AddFile("odd.items.csv", "id, type\nitem_a, heal\nitem_b, Heal");
  EXPECT_TRUE(rt::Resources::Load<xlsdata::Items>("odd"));
  EXPECT_TRUE(log.Has("items.csv: line 3, column type: there is no type \"Heal\""));
}

TEST_F(ParamsTest, BackpackUpgradesAreConsecutiveRowsWithItsId) {
  kit::SetTable("backpacks", "id, slot_count, sc\n A, 4\n A, 6, 50\n , 7\n B, 8\n A, 9");
  GameParamManager::Init();
  EXPECT_EQ(rt::Resources::Load<xlsdata::HeroBackpack>("Tables/game")->GetIDs(), (Lines{"A", "B"}));
  auto levels = GameParamManager::GetHerobackpack("A");
  EXPECT_EQ(levels->parameterID(), "A");
  ASSERT_EQ(levels->upgradeCount(), 2);
  EXPECT_EQ(levels->GetUpgrade(1)->slotCount(), 6);
  EXPECT_EQ(TextOf(levels->GetUpgrade(1)->price().get()), "item_sc 50;");
}

TEST_F(ParamsTest, WeaponLevelsEndAtFirstGapInTheirNumbers) {
  kit::SetTable("weapons", R"(id, upgrade, damage
                              mixed, 3, 30
                              gap, 1, 10
                              mixed, 1, 10
                              gap, 3, 30
                              mixed, 2, 19
                              mixed, 2, 20
                              late, 2, 20
                              , 1, 10
                              edge, 0
                              edge, 101
                              edge, 102)");
  GameParamManager::Init();
  EXPECT_EQ(log.errors(), (Lines{"<0> invalid param index -1  itemID=edge", "<0> invalid param index 101  itemID=edge",
                                 "<0> weapon gap has no level 2: those above it don't count",
                                 "<0> weapon late has no level 1: those above it don't count",
                                 "<0> weapon edge has no level 1: those above it don't count"}));
  EXPECT_EQ(GameParamManager::GetWeapons(), (Lines{"mixed", "gap", "late", "edge"}));
  const std::pair<const char*, std::vector<int>> cases[] = {{"mixed", {10, 20, 30}}, {"gap", {10}}, {"late", {}}};
  for (auto& [id, expected] : cases) {
    auto levels = GameParamManager::GetWeapon(id);
    std::vector<int> damages;
    for (int i = 0; i < levels->upgradeCount(); ++i) damages.push_back(levels->GetUpgrade(i)->damage());
    EXPECT_EQ(damages, expected) << id;
  }
}

TEST_F(ParamsTest, PriceConsistsOfColumnsNamedAfterItems) {
  kit::SetTable("items", "id\n item_wood\n item_sc\n item_hc\n item_health\n item_push_back");
  kit::SetTable("weapons",
                "id, upgrade, damage, push_back, wood, stone, hc, sc\n w, 1, 10, 1, 5, 9, -1, 100\n w, 2, 9");
  kit::SetTable("heroes", "id, upgrade, health\n h, 1, 100");
  GameParamManager::Init();
  auto weapon = GameParamManager::GetWeapon("w");
  EXPECT_EQ(TextOf(weapon->GetUpgrade(0)->price().get()), "item_sc 100;item_wood 5;");
  EXPECT_FALSE(weapon->GetUpgrade(1)->price());
  EXPECT_FALSE(GameParamManager::GetHero("h")->GetUpgrade(0)->price());
}

TEST_F(ParamsTest, DropGroupIsSkippedIfItsFirstRowIsInvalid) {
  kit::SetTable("drops", R"(id, prob, sub_prob, always, item, count
                             ,     , 1,  , stray, 1
                            A,  0.5, 1,  , x, 1
                             ,     ,  ,  , weightless, 1
                             ,     , 1,  , nothing, 0
                             ,     , 1,  , , 1
                             ,     ,  , 1, y, 2
                            B,    0, 1,  , z, 1
                             ,     , 1,  , w, 1
                            C,    1
                             ,     , 1,  , v, 1
                            D,    1,  , 1, u, 1)");
  kit::SetTable("drop_items", "item, next_drop\n , 1\n x, 2");
  GameParamManager::Init();
  std::string groups;
  for (auto& group : GameParamManager::GetDrops()) {
    for (auto& row : group) groups += row.id + row.item;
    groups += ";";
  }
  EXPECT_EQ(groups, "Axy;Du;");
  ASSERT_EQ(GameParamManager::GetDropItems().size(), 1u);
  EXPECT_EQ(GameParamManager::GetDropItems()[0].next_drop, 2);
}

TEST_F(ParamsTest, DuplicateIdKeepsFirstRow) {
  kit::SetTable("items", "id, value\n item_a, 1\n item_a, 2\n , 3\n , 4\n item_b, 5");
  GameParamManager::Init();
  GameParamManager::Init();
  EXPECT_EQ(log.errors(), Lines{"<0> duplicate params for item item_a: the first row counts"});
  EXPECT_EQ(GameParamManager::GetItem("item_a")->value, 1);
  EXPECT_EQ(GameParamManager::GetItems().size(), 2u);
  EXPECT_TRUE(GameParamManager::GetWeapon("weapon_shovel"));
}

TEST_F(ParamsTest, MissingTablesAreReadAtNextInitialization) {
  rt::Resources::SetRoot(folder.path());
  GameParamManager::Init();
  EXPECT_FALSE(GameParamManager::GetHerobackpack("A"));
  EXPECT_FALSE(GameParamManager::GetItem(""));
  EXPECT_EQ(log.errors(), (Lines{"<0> unable to load resource Core/GameParamManager",
                                 "<0> no params for hero backpack A", "<0> empty item name"}));

  AddFile("Core/GameParamManager.object.json", R"({"name": "P", "rpg.GameParamManager_Params": {"_Pets": "few"}})");
  AddFile("few.pets.csv", "id\n pet_cat");
  GameParamManager::Init();
  EXPECT_TRUE(GameParamManager::GetPet("pet_cat"));
}

TEST_F(PriceTest, PricesAddUpBeforeScaling) {
  Price a, b;
  for (auto [id, amount] : {std::pair("sc", 1), {"sc", 0}, {"hc", -5}, {"", 5}, {"sc", 2}}) a.AddPrice(id, amount);
  b.AddPrice("wood", 2);
  b.AddPrice("sc", 3);
  Price::SetPriceMultiplier(1.5f);
  Price sum = a + b;
  EXPECT_EQ(TextOf(&sum), "sc 9;wood 3;");
  EXPECT_EQ(TextOf(&a), "sc 5;");
}

TEST_F(PriceTest, MultipliedPriceIsRoundedUp) {
  const std::tuple<int, float, int> cases[] = {
      {3, 1, 3}, {3, 0.5f, 2}, {10, 1.25f, 13}, {10, 1.1f, 11}, {10, 0, 0}, {INT_MAX, 2, INT_MAX},
  };
  for (auto [amount, multiplier, expected] : cases) {
    Price::ItemPrice line("sc", amount);
    Price::SetPriceMultiplier(multiplier);
    EXPECT_EQ(line.amount(), expected) << amount << " times " << multiplier;
  }
  rt::Peer other;
  rt::Peer::Scope there(other);
  EXPECT_EQ(Price::ItemPrice("sc", 3).amount(), 3);
}

}  // namespace
