#include "game/events/story.h"
#include "runtime/scene/world.h"
#include "shell/on_ui_type.h"
#include "shopping.h"
#include "ui/hud/hud.h"

namespace story {
namespace {

void MeetTheCamp(Party& party) {
  Player& player = party.leader();
  player.Talk("npc_smith", {1, 1, 1});
  player.Talk("npc_huckster", {1});
  party.Wear("hat_hood");
  player.Talk("npc_boiler");
  while (player.Has("item_wood") < 3) {
    player.Attack(player.Nearest("hp_tree"));
    player.PickUpAll();
  }
  party.WorstMoment();  // between a task's end and its reward
  player.Talk("npc_boiler", {1});
  EXPECT_TRUE(party.IsOpen(kWoods.place));
  party.GoThrough("exit");
}

void BringTheHammer(Party& party) {
  Player& player = party.leader();
  const bool isBack = party.IsOpen(kTollYard.place);  // after he has left the camp half done
  if (!party.IsOpen(kWoods.place)) {                  // this save has yet to meet them
    player.Talk("npc_smith", {3});
    player.Talk("npc_huckster", {1});
  }
  if (party.Variable("smithhammer_found") != "true" && !isBack)  // nor has it been in the archive
    rpg::game::TQEvents::SendM2A_GiveQuestItem({}, "item_quest_smithhammer");
  party.Trade("shop_huckster", [&] {
    party.SellTheFinds({"item_silver", "item_cloth", "item_plant_reddope", "item_crystal_blue"});
  });
  if (!isBack) player.Talk("npc_smith");
  party.WorstMoment();  // the hammer is gone, and the forge only just lit
  if (!player.Has("weapon_sword") && player.hero().weapon()->itemID() != "weapon_sword")
    party.Trade("shop_smith", [&] { party.PressEach({"weapon_sword/Buy"}); });
  party.Wear("weapon_sword");
  EXPECT_EQ(player.hero().weapon()->itemID(), "weapon_sword");
  party.Trade("shop_huckster", [&] { BuyUpTo(party, "item_skin", 3); });
  // In company the finds are shared.
  if (player.hero().backpack().slotCount() < 20 && (App::isSingle() || player.Has("item_sc") >= 60)) {
    party.Trade("shop_worker", [&] {
      player.Tap(ControlType::TabLeft);
      party.PressEach({"Goods/Backpack/Upgrade"});
      player.Tap(ControlType::TabRight);
    });
    EXPECT_EQ(player.hero().backpack().slotCount(), 20);
  }
  party.Trade("shop_huckster", [&] { BuyUpTo(party, "item_potion_heal", 3); });
  EXPECT_TRUE(party.IsOpen(kTollYard.place));
  EXPECT_EQ(party.StepsTo("questSmithHammer"), 1);
  party.GoThrough("exit");
}

}  // namespace

const Visit kCamp{"level_camp", {.level = 2, .items = {{"shield_01"}}}, MeetTheCamp};
const Visit kCampWithTheHammer{
    "level_camp", {.level = 3, .items = {{"item_sc", 160}, {"item_metal", 2}, {"item_silver", 2}}}, BringTheHammer};

using Camp = Party;
VISIT_TESTS(Camp, kCamp)

using CampWithHammer = Party;
VISIT_TESTS(CampWithHammer, kCampWithTheHammer)

TEST_F(Camp, PeopleGiveEachItemOnlyOnce) {
  Player& player = Arrive({kCamp.place, {2, {{"item_wood", 3}}}});
  EXPECT_FALSE(IsOpen(kWoods.place) || player.Alive("shop_smith") || player.Alive("halloween_prize"));
  for (const char* person : {"npc_smith", "npc_worker", "npc_boiler"}) player.Talk(person, {3});
  player.Talk("npc_huckster", {3});
  player.Talk("npc_boiler", {2});
  EXPECT_EQ(player.Has("item_wood"), 3) << "not yet";
  player.Use("storage");
  player.Until("the chest's window", [] { return App::onUI() != rpg::OnUIType::None; });
  player.Tap(ControlType::Cancel);

  LeaveAndReturn();
  for (int round = 0; round < 2; ++round)
    for (const char* person : {"npc_smith", "npc_huckster", "npc_worker", "npc_boiler"}) player.Talk(person);
  for (auto [itemID, amount] :
       {std::pair{"item_torch", 3}, {"item_bomb", 2}, {"item_skin", 2}, {"item_potion_heal", 2}, {"item_wood", 0}})
    EXPECT_EQ(player.Has(itemID), amount) << itemID;
  EXPECT_TRUE(IsOpen(kWoods.place) && !IsOpen(kTollYard.place));

  Dig("savings");
  EXPECT_EQ(Secrets(player.locationID()), 1);
}

TEST_F(Camp, ArrowPointsToSmithThenExitThenSmithAgain) {
  Player& player = Arrive(kCamp);
  auto goal = [] { return rt::World::current().All<rpg::ui::HUD>().at(0)->tasks().GetTaskPoint(false, true); };
  EXPECT_EQ(goal(), player.PlaceOf("npc_smith"));
  player.Talk("npc_smith", {3});
  Wait(1);
  EXPECT_EQ(goal(), player.PlaceOf("exit"));
  rpg::game::TQEvents::SendM2A_GiveQuestItem({}, "item_quest_smithhammer");
  Wait(1);
  EXPECT_EQ(goal(), player.PlaceOf("npc_smith"));
}

}  // namespace story
