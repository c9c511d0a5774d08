#include <set>

#include "data/equipment.h"
#include "data/experience_data.h"
#include "data/game_item_manager.h"
#include "data/global_params.h"
#include "data/localization.h"
#include "data/plain_items.h"
#include "foundation/record_json.h"
#include "kit/game_data.h"
#include "kit/kit.h"

namespace {

using namespace rpg;
using namespace rpg::gameitem;
using Lines = std::vector<std::string>;

// Holds the tables, texts, icons and templates that the game ships together.
class ShippedContentTest : public kit::PeerTest {
 protected:
  ShippedContentTest() {
    kit::StartGameData();
    GlobalParams::Init();
    ForEachTable([&](auto& table) {
      for (const std::string& id : table.GetIDs()) ids.insert(id);
    });
  }
  ~ShippedContentTest() override { EXPECT_EQ(log.errors(), Lines()); }

  template <class Table>
  static const Table& Get() {
    auto* table = rt::Resources::Load<Table>("Tables/game");
    if (!table) throw std::runtime_error("can't load " + Table::StaticType().name);
    return *table;
  }
  // Those whose keys are item ids.
  template <class Visit>
  static void ForEachTable(Visit visit) {
    using namespace xlsdata;
    std::apply([&](auto&... table) { (visit(table), ...); },
               std::tie(Get<Weapons>(), Get<Hats>(), Get<Shields>(), Get<Heroes>(), Get<Items>(), Get<Enemies>(),
                        Get<Pets>(), Get<xlsdata::HP>(), Get<Interactables>()));
  }
  void ExpectKnown(const std::string& id) { EXPECT_TRUE(id.empty() || ids.contains(id)) << id; }
  // Only what a hero can own is ever shown with its icon and description.
  static bool CanBeOwned(const GameItem* item) { return item && (item->asItem() || item->asUpgradable()); }
  void ExpectOwnable(const std::string& id) {
    ExpectKnown(id);
    EXPECT_TRUE(id.empty() || CanBeOwned(Definition(id).get())) << id << " would need an icon and a description";
  }

  static std::shared_ptr<GameItem> Definition(const std::string& id) {
    if (GameItem::GetGameItemType(id) != GameItem::Type::Hero) return GameItemManager::CreateGameItem(id);
    return std::make_shared<CustomUpgradableGameItem>(id, "", GameParamManager::GetHero(id), GameItem::Type::Hero);
  }
  static std::vector<Lines> traders() {
    const GlobalParams::Shop& shop = GlobalParams::shop();
    return {shop.smithItems,         shop.hucksterItems,    shop.workerItems,        shop.boilerItems,
            shop.dealerItems,        shop.royalSmithItems,  shop.pumpkinSellerItems, shop.witchItems,
            shop.citadelWorkerItems, shop.citadelSmithItems};
  }

  std::set<std::string> ids;
};

TEST_F(ShippedContentTest, EveryIdHasItsTextsIconAndTemplate) {
  std::vector<std::shared_ptr<GameItem>> shown;
  for (const std::string& id : ids) {
    ASSERT_TRUE(shown.emplace_back(Definition(id))) << id;
    shown.back()->LoadGameObjectPrefab(GameItem::kNoUpgrade);  // logs what is missing
  }
  for (const char* id : {"locobj_drop", "locobj_spawn", "locobj_dummy"})
    Definition(id)->LoadGameObjectPrefab(GameItem::kNoUpgrade);
  for (const char* id : {"Backpack", "CampChest"}) {
    auto levels = GameParamManager::GetHerobackpack(id);
    shown.push_back(std::make_shared<CustomUpgradableGameItem>(id, "", levels, GameItem::Type::Hero));
  }

  for (auto& item : shown) {
    EXPECT_NE(item->title(), "") << "Texts/ lacks a row " << item->itemID();
    if (!CanBeOwned(item.get())) continue;
    item->LoadIcon();
    EXPECT_NE(item->description(), "") << "Texts/ lacks a row " << item->itemID() << "_desc";
  }
}

TEST_F(ShippedContentTest, EveryTextExistsInEnglishAndGerman) {
  auto* source = rt::Resources::Load<Localization>("Core/Localization");
  for (auto& tables : {source->_UIs, source->_Substitutions}) {
    std::set<std::string> seen;
    for (auto& table : tables)
      for (const xlsdata::TextRow& row : table->data)
        EXPECT_TRUE(!row.en.empty() && !row.de.empty() && seen.insert(row.text_id).second) << row.text_id;
  }
  for (const rt::Member& column : xlsdata::TextRow::StaticType().members) {
    Localization::Init(column.name, {}, nullptr);  // logs names that it lacks
    EXPECT_NE(Localization::heroName(), "[hero]") << column.name;
  }
}

TEST_F(ShippedContentTest, CodeRefersOnlyToExistingContent) {
  for (const char* id :
       {"hero_incognito", "weapon_shovel", "shield_01", "hat_hair", "item_torch", "item_bomb", "item_potion_heal",
        "item_potion_heroic", "item_potion_poison", "item_potion_speed", "item_shell", "item_quest_smithhammer",
        "enemy_gf_stone_boss", "pet_skill_kotopes", "pet_skill_hero_incognito", "hp_grave1", "hp_base_gloamfen"})
    ExpectKnown(id);
  EXPECT_EQ(Definition("item_bomb")->asItem()->itemSValue(), "inter_bomb");

  auto* text = rt::Resources::Load<rt::TextAsset>(GlobalParams::EXPERIENCE_PATH);
  ASSERT_TRUE(text);
  auto experience = vald::FromJSON<game::ExperienceData>(text->text());
  ASSERT_TRUE(experience);
  EXPECT_GT(experience->GetExperience("xp_tutorial"), 0);
  EXPECT_EQ(experience->GetExperience("xp_never"), 0);
}

TEST_F(ShippedContentTest, TablesAndTradersReferOnlyToExistingContent) {
  for (auto& row : Get<xlsdata::Heroes>().data) ExpectOwnable(row.default_weapon);
  for (auto& row : Get<xlsdata::Items>().data) ExpectKnown(row.svalue);
  for (auto& row : Get<xlsdata::Drops>().data) ExpectOwnable(row.item);
  for (auto& row : Get<xlsdata::DropItems>().data) ExpectOwnable(row.item);
  for (auto& row : Get<xlsdata::Interactables>().data) {
    ExpectOwnable(row.needed_item);
    ExpectOwnable(row.give_item);
  }

  std::set<std::string> groups{""};
  for (auto& group : GameParamManager::GetDrops()) EXPECT_TRUE(groups.insert(group[0].id).second) << group[0].id;
  for (auto& row : Get<xlsdata::Enemies>().data) EXPECT_TRUE(groups.contains(row.drop)) << row.drop;
  for (auto& row : Get<xlsdata::HP>().data) EXPECT_TRUE(groups.contains(row.drop)) << row.drop;

  for (const Lines& goods : traders()) {
    EXPECT_FALSE(goods.empty());
    for (const std::string& id : goods) EXPECT_TRUE(Definition(id) && Definition(id)->price()) << id;
  }
}

// The rules pass over these in silence: a level behind a gap, a row that can't drop, the amount of an unknown item.
TEST_F(ShippedContentTest, NoTableRowIsSilentlyIgnored) {
  ForEachTable([](auto& table) {
    for (const std::string& id : table.GetIDs())
      if (auto item = Definition(id); item && item->asUpgradable()) {
        EXPECT_EQ(item->asUpgradable()->upgradeCount(), std::ssize(table.GetParams(id))) << id;
      }
  });

  std::size_t dropRows = 0;
  for (auto& group : GameParamManager::GetDrops()) {
    dropRows += group.size();
    int most = 0;
    for (auto& row : group) most += std::max(row.count, row.count2);
    EXPECT_LE(most, 64) << group[0].id;  // a byte numbers the pieces, and co-op multiplies crystals
  }
  EXPECT_EQ(dropRows, Get<xlsdata::Drops>().data.size());

  for (const rt::Type* row :
       {&xlsdata::HatRow::StaticType(), &xlsdata::ItemRow::StaticType()})  // all amounts there are
    for (auto* column = row->FindMember("sc"); column <= &row->members.back(); ++column)
      ExpectKnown("item_" + column->name);
}

TEST_F(ShippedContentTest, EveryItemInPricesCanBeObtained) {
  std::set<std::string> sources;
  for (auto& row : Get<xlsdata::Drops>().data) sources.insert(row.item);
  for (const Lines& goods : traders()) sources.insert(goods.begin(), goods.end());
  auto check = [&](auto& table) {
    for (auto& row : table.data) {
      auto price = GameParamManager::CreatePrice(row);
      if (!price) continue;
      for (auto& line : price->prices()) EXPECT_TRUE(sources.contains(line.itemID())) << line.itemID();
    }
  };
  ForEachTable(check);
  check(Get<xlsdata::HeroBackpack>());
}

}  // namespace
