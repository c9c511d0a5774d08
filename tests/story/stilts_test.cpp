#include "game/journal.h"
#include "shopping.h"

namespace story {
namespace {

using rpg::game::Journal;

void TalkToOrrel(Party& party, std::vector<int> answers = {}) {
  StepUpTo(party, "npc_royal_smith");
  party.leader().Talk("npc_royal_smith", std::move(answers));
}

void DrinkAtTheWell(Player& player) {
  auto hurt = [&] { return player.hero().health() < float(player.hero().maxHealth()) - 1; };
  if (hurt()) player.Use("well");
  EXPECT_FALSE(hurt());
}

void Walk(Party& party) {
  Player& player = party.leader();
  TalkToOrrel(party, {1, 1, 1});
  for (const char* asterisk : {"asterisk1", "asterisk2", "asterisk3"}) {
    DrinkAtTheWell(player);
    player.WalkTo(asterisk, 1.6f);
    party.Gather();
    player.Use(asterisk);
    party.WorstMoment();  // one of three, which no backpack holds
  }
  Shop(party, "npc_dealer_shop", [&] { SellWhatNoUpgradeTakes(party); });  // room for the axe
  TalkToOrrel(party);
  player.PickUpAll(3);
  party.Wear("weapon_axe");
  Shop(party, "npc_dealer_shop", [&] { BuyWhatTheUpgradeTakes(party); });
  Shop(party, "npc_royal_smith_shop", [&] {
    if (player.Has("weapon_axe") > 1) {  // a friend had no room for theirs
      player.Tap(ControlType::TabRight);
      party.PressEach({"weapon_axe/Sell"});
      player.Tap(ControlType::TabLeft);
    }
    UpgradeTheWeapon(party);
  });
  EXPECT_EQ(player.hero().weapon()->itemID(), "weapon_axe");
  EXPECT_FALSE(party.IsOpen(kLabyrinth.place));
  TalkToOrrel(party);
  Shop(party, "npc_dealer_shop", [&] { BuyUpTo(party, "item_potion_heal", 5); });
  EXPECT_GE(player.Has("item_potion_heal"), 5);

  const auto& tasks = App::game()->journal()->GetLocation(kStilts.place)->GetNPC("npc_royal_smith")->tasks;
  EXPECT_EQ(tasks.size(), 2u);
  for (auto& [id, task] : tasks) EXPECT_EQ(task->taskState, Journal::Task::TaskState::Closed) << id;
  party.GoThrough("exit");
  EXPECT_TRUE(party.IsOpen(kLabyrinth.place));
}

// The crown's arrears pay for one of her best pieces.
void BuyTheThornblade(Party& party) {
  Player& player = party.leader();
  Shop(party, "npc_dealer_shop", [&] {
    SellWhatNoUpgradeTakes(party);
    party.SellTheFinds({"item_gold", "item_metal", "item_mushroom_gloamfen", "item_crystal_blue"});
    BuyUpTo(party, "item_potion_heal", 5);
  });
  TalkToOrrel(party);
  player.PickUpAll(3);
  Shop(party, "npc_royal_smith_shop", [&] { party.PressEach({"weapon_thornblade/Buy"}); });
  party.Wear("weapon_thornblade");
  EXPECT_EQ(player.hero().weapon()->itemID(), "weapon_thornblade");
  party.GoThrough("exit");
}

}  // namespace

const Visit kStilts{
    "level_c3_bandits_camp",
    {.level = 11,
     .items = {{"weapon_sword", 1, 4}, {"shield_01"}, {"hat_hood"}, {"item_sc", 900}, {"item_crystal_green", 2}}},
    Walk};
const Visit kStiltsAfterTheStory{"level_c3_bandits_camp", {}, BuyTheThornblade};  // only in the whole story

using Stilts = Party;
VISIT_TESTS(Stilts, kStilts)

TEST_F(Stilts, ShowsShipAndSellsBestGearAfterStory) {
  Player& player = Arrive({kStilts.place, {.level = 14, .items = kStilts.outfit.items}});
  player.Use("small_print");
  Gather();
  EXPECT_EQ(Secrets(kStilts.place), 1);
  Walk(*this);
  for (const char* news : {"kill_final_boss", "has_ship"})
    App::game()->gameVariables()->SetGlobalQuestVariable(news, "true");

  App::LoadSwamp(true);
  UntilShown();
  EXPECT_LT(Distance(player.position(), player.PlaceOf("resurrect_pos")), 1);
  Wait(1);
  EXPECT_TRUE(player.Alive("ship"));
  machine().Picture("ship");
  TalkToOrrel(*this);
  Shop(*this, "npc_royal_smith_shop", [&] {
    for (const char* best : {"weapon_thornblade/Buy", "hat_horned/Buy", "shield_03/Buy"})
      EXPECT_TRUE(player.Sees(best)) << best;
  });
  player.Use("storage");
  Until("the chest's window", [&] { return player.Sees("_ChestWindow/Carried"); });
}

}  // namespace story
