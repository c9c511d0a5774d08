#include "game/drop_manager.h"

#include "data/game_param_manager.h"
#include "foundation/record_json.h"
#include "kit/game_data.h"
#include "kit/kit.h"
#include "kit/scripted_random.h"

namespace {

using rpg::game::DropManager;

class DropManagerTest : public kit::PeerTest {
 protected:
  DropManagerTest() {
    kit::SetTable("drops", R"(id, prob, sub_prob, always, item, count, count2
drop_tree, 0.3,  , 1, item_wood,         2, 4
         ,    , 1,  , weapon_club,       1
         ,    , 3,  , item_skin,         1
drop_rack,   1, 1,  , weapon_club,       1
drop_gift,   1,  , 1, weapon_club,       1
drop_vein,   1,  , 1, item_crystal_blue, 3
         ,    ,  , 1, item_stone,        3)");
    kit::SetTable("drop_items", "item, next_drop, next_drop2\nweapon_club, 2, 5");
    kit::StartGameData();
    Init();
  }
  void Init() { drops->Init(rpg::GameParamManager::GetDropItems(), rpg::GameParamManager::GetDrops()); }

  // With these draws, and 0 for any more.
  std::string Roll(std::string_view dropID, std::initializer_list<double> script = {}) {
    kit::ScriptedRandom draws(script);
    draws.ThenAlways(0);
    std::string text;
    for (auto& [item, amount] : drops->Drop(dropID))
      text += fmt::format("{}{}*{}", text.empty() ? "" : " ", item, amount);
    return text;
  }

  std::shared_ptr<DropManager> drops = std::make_shared<DropManager>();
};

TEST_F(DropManagerTest, DropGroupGivesGuaranteedItemsAndOneByWeight) {
  EXPECT_EQ(Roll("drop_tree", {0.31}), "");
  EXPECT_EQ(Roll("drop_tree", {0.29, 0.26, 0.99}), "item_wood*4 item_skin*1");
  EXPECT_EQ(Roll("drop_tree", {0.29, 0.24, 0}), "item_wood*2 weapon_club*1");
  EXPECT_EQ(Roll("drop_unknown"), "");
}

TEST_F(DropManagerTest, RareItemIsExcludedFromNextRollsEvenAfterSave) {
  EXPECT_EQ(Roll("drop_rack", {0, 0, 0, 0.99}), "weapon_club*1");
  std::string saved = vald::ToJSON(*drops);
  EXPECT_EQ(saved, R"({"m_exclusionCounters":{"weapon_club":4}})");
  drops = vald::FromJSON<DropManager>(saved);
  Init();

  Roll("drop_vein");  // doesn't list it
  EXPECT_EQ(Roll("drop_tree"), "item_wood*2 item_skin*1");
  EXPECT_EQ(Roll("drop_tree", {0.9}), "");  // counts all the same
  EXPECT_EQ(Roll("drop_rack"), "");
  EXPECT_EQ(Roll("drop_rack"), "");
  EXPECT_EQ(Roll("drop_rack"), "weapon_club*1");

  EXPECT_EQ(Roll("drop_gift"), "weapon_club*1");
  ASSERT_TRUE(drops->IsExcluded("weapon_club"));
  drops->enableExclusions = false;
  EXPECT_EQ(Roll("drop_rack"), "weapon_club*1");
}

TEST_F(DropManagerTest, FractionalCrystalAmountRoundsUpByChance) {
  rpg::game::Drop::SetCrystalDropMultiplier(1.5f);
  EXPECT_EQ(Roll("drop_vein", {0, 0, 0.49}), "item_crystal_blue*5 item_stone*3");
  EXPECT_EQ(Roll("drop_vein", {0, 0, 0.51}), "item_crystal_blue*4 item_stone*3");
}

}  // namespace
