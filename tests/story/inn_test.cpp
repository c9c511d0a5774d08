#include "data/game_item_manager.h"
#include "data/localization.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "game/events/tq_event_names.h"
#include "game/journal.h"
#include "game/location/location.h"
#include "runtime/scene/world.h"
#include "shopping.h"
#include "ui/hud/hud.h"

namespace story {
namespace {

void GoThroughTheDoor(Party& party, std::string_view exit) {
  Player& player = party.leader();
  const rt::Vec3 door = player.PlaceOf("door");
  const std::size_t before = party.machine().eventCount();
  player.WalkTo(door + (door - player.PlaceOf(exit)).Normalized() * 1.6f, 0.2f);
  const bool isOpen = party.machine().Heard(rpg::game::TQEventType::M2A_Interacted, "door", before);  // by a click
  if (!isOpen) player.Use("door");
  party.Wait(0.6f);
  party.GoThrough(exit);
}

void WalkTheYard(Party& party) {
  Player& player = party.leader();
  StepUpTo(party, "npc_dealer");
  player.Talk("npc_dealer", {1, 1, 1});
  for (const char* crate : {"crate1", "crate3", "crate2"}) {
    player.Attack(crate);
    party.Wait(1);
    party.WorstMoment();  // an imp is out, and two crates are whole
    party.Gather();
  }
  Shop(party, "npc_dealer_shop", [&] { SellWhatNoUpgradeTakes(party); });  // room for her thanks
  StepUpTo(party, "npc_dealer");
  player.Talk("npc_dealer");
  player.PickUpAll(3);
  GoThroughTheDoor(party, "way_in");
  EXPECT_EQ(player.locationID(), kInnRoom.place);
}

void FeedTheStove(Party& party) {
  Player& player = party.leader();
  for (int tries = 0; tries < 3 && !player.Alive("warmth"); ++tries) {  // a save keeps nothing in the hands
    player.Until("firewood", [&] { return !player.Nearest("inter_firewood").empty(); });
    party.Wait(1);
    player.Use(player.Nearest("inter_firewood"));
    if (party.WorstMoment()) continue;
    player.WalkTo(player.PlaceOf("stove") - rt::kForward * 2.8f, 0.3f);
    player.WalkTo(player.PlaceOf("stove") - rt::kForward * 1.5f, 0.3f);
    player.Tap(ControlType::Action);
    party.Wait(2);
  }
  EXPECT_TRUE(player.Alive("warmth"));
}

// With these answers, and a moment for what follows from it.
void TalkToVellum(Party& party, std::vector<int> answers = {}) {
  party.leader().Talk("npc_host", std::move(answers));
  party.Wait(1);
}

void PayTheBill(Party& party) {
  Player& player = party.leader();
  EXPECT_FALSE(party.IsOpen(kGraveyard.place));
  const int coins = player.Has("item_sc");
  TalkToVellum(party);
  EXPECT_EQ(player.Has("item_sc"), coins - 40);
  EXPECT_GE(player.Has("item_potion_heal"), 1);
  EXPECT_EQ(party.StepsTo("buyInnBill"), 1);
}

void WalkTheRoom(Party& party) {
  Player& player = party.leader();
  TalkToVellum(party, {1, 1, 1});
  FeedTheStove(party);
  player.Talk("npc_dealer_indoors");
  player.PickUpAll(2);
  party.Wear("hat_hood");
  TalkToVellum(party);
  if (party.Variable("inn_bill_read") != "true") PayTheBill(party);  // else a guest has
  EXPECT_TRUE(party.IsOpen(kGraveyard.place));
  GoThroughTheDoor(party, "exit");
  EXPECT_LT(Distance(player.position(), player.PlaceOf("door")), 4);
}

// The same on each return: one more level of the sword.
void WalkToTheStall(Party& party) {
  Shop(party, "npc_dealer_shop", [&] {
    SellWhatNoUpgradeTakes(party);
    BuyWhatTheUpgradeTakes(party);
  });
  party.WorstMoment();
  Shop(party, "npc_dealer_shop", [&] {
    UpgradeTheWeapon(party);
    BuyUpTo(party, "item_potion_heal", 5);
  });
  party.GoThrough("exit");
  EXPECT_TRUE(party.leader().onMap());
}

const Outfit kFromTheGate{.level = 5, .items = {{"weapon_sword"}, {"shield_01"}, {"item_sc", 100}}};

}  // namespace

const Visit kInnYard{"level_c2_tavern_out", kFromTheGate, WalkTheYard};
const Visit kInnRoom{"level_c2_interior_tavern", kFromTheGate, WalkTheRoom};
const Visit kInnYardAgain{
    // from the mill, with only a part of what the upgrade takes
    "level_c2_tavern_out",
    {.level = 9, .items = {{"weapon_sword", 1, 3}, {"item_sc", 650}, {"item_silver", 2}, {"item_crystal_yellow"}}},
    WalkToTheStall};

using InnYard = Party;
using InnRoom = Party;
using InnYardAgain = Party;
VISIT_TESTS(InnYard, kInnYard)
VISIT_TESTS(InnRoom, kInnRoom)
VISIT_TESTS(InnYardAgain, kInnYardAgain)

TEST_F(InnYard, HeroEarnsEnoughToUpgradeSword) {
  Player& player = Arrive(kInnYard);
  Dig("nest_egg");
  EXPECT_EQ(Secrets(kInnYard.place), 1);
  for (const Visit* visit : {&kInnYard, &kInnRoom, &kInnYardAgain}) visit->walk(*this);
  EXPECT_EQ(player.hero().weapon()->weaponLevel(), 2);
  EXPECT_EQ(player.hero().level(), 6);
  for (const Visit* visit : {&kInnYard, &kInnRoom})
    EXPECT_TRUE(App::game()->journal()->GetLocation(visit->place)->GetNPC("npc_dealer")) << visit->place;

  App::LoadTavern(true);
  UntilShown();
  EXPECT_LT(Distance(player.position(), player.PlaceOf("resurrect_pos")), 1);
  player.Use("storage");
  Until("the chest's window", [&] { return player.Sees("_ChestWindow/Carried"); });
}

TEST_F(InnYard, ArrowLeadsNorthIfHeroHasSeenLislesStall) {
  Player& player = Arrive(kInnYard);
  WalkTheYard(*this);
  rpg::game::TQEvents::SendM2M_SetQuestVariable({"inn_bill_read", "true"});
  GoThroughTheDoor(*this, "exit");
  Wait(2);
  EXPECT_EQ(rt::World::current().All<rpg::ui::HUD>().at(0)->tasks().GetTaskArrow(), player.PlaceOf("exit"));
}

TEST_F(InnYard, ClickLeadsThroughOpenDoor) {
  players = {&Play(kInnYard.place, Hands::Mouse)};
  GoThroughTheDoor(*this, "way_in");
  EXPECT_EQ(leader().locationID(), kInnRoom.place);
}

TEST_F(InnRoom, ClickBringsFirewoodToStove) {
  players = {&Play(kInnRoom.place, Hands::Mouse)};
  Player& player = leader();
  player.Until("firewood", [&] { return !player.Nearest("inter_firewood").empty(); });
  Wait(1);
  player.Use(player.Nearest("inter_firewood"));
  player.Click(player.PlaceOf("stove") + rt::kUp * 0.6f);
  player.Until(
      "the stove to burn", [&] { return player.Alive("warmth"); }, 8);
}

TEST_F(InnRoom, StoveTakesFirewoodWhereverItsNoteShows) {
  const std::string place = Place(R"("like": "Locations/level_c2_interior_tavern")");  // has no script to hide the note
  Player& player = Play(place);
  Wait(1);
  const std::string note = rpg::Localization::GetUIText("lesson_stove");
  const rt::Vec3 stove = player.PlaceOf("stove");
  int bundles = 0;
  for (rt::Vec3 spot{3, 0, 9.6f}; spot.z < 14; spot = spot.x < 9 ? spot + rt::kRight : rt::Vec3{3, 0, spot.z + 0.7f}) {
    if (!player.CanReach(spot, 0.2f)) continue;
    player.WalkTo(spot, 0.2f);
    Wait(0.1f);
    if (!player.Sees("Card/Words") || player.Read("Card/Words") != note) continue;

    auto* bundle = App::game()->location()->AddRuntimeObject(
        rpg::gameitem::GameItemManager::CreateGameItem("inter_firewood"), rpg::game::Position(10, 0.5f, 9), {});
    const std::string firewood = bundle->loid();
    rpg::game::Game::SendGameItemAdded(bundle);
    Wait(0.5f);
    player.Use(firewood);
    player.WalkTo(spot, 0.2f);
    player.Run({spot.x - stove.x, spot.z - stove.z}, 0.05f);  // turns his back on the stove
    player.Tap(ControlType::Action);
    Wait(1.5f);
    ASSERT_FALSE(player.Alive(firewood)) << "put down at " << spot.x << ", " << spot.z;
    ++bundles;
  }
  EXPECT_GT(bundles, 8);
}

TEST_F(InnRoom, FirewoodBroughtBeforeRequestStillCounts) {
  Player& player = Arrive(kInnRoom);
  FeedTheStove(*this);
  Wait(25);
  TalkToVellum(*this, {3});
  player.Talk("npc_dealer_indoors");
  Wear("hat_hood");
  TalkToVellum(*this);
  EXPECT_EQ(Variable("inn_served"), "true");
}

TEST_F(InnRoom, HeroCanContinueWithoutHoodOrCoins) {
  Player& player = Arrive({kInnRoom.place, {.level = 5}});
  TalkToVellum(*this, {3});
  FeedTheStove(*this);
  TalkToVellum(*this);
  EXPECT_EQ(Variable("inn_served"), "");
  player.Talk("npc_dealer_indoors");
  TalkToVellum(*this, {2});
  EXPECT_EQ(Variable("inn_served"), "") << "the hood is only in the backpack";

  player.Talk("npc_dealer_indoors");
  EXPECT_EQ(player.Has("hat_hood"), 1) << "she lends only one";
  TalkToVellum(*this, {1});  // says that it is lost
  TalkToVellum(*this);
  EXPECT_TRUE(IsOpen("level_c2_north_graveyard"));
  EXPECT_EQ(Variable("inn_bill_paid"), "");

  // What the guests have left behind, and her own soup, settle the slate.
  TalkToVellum(*this);
  for (int barrels = 0; barrels < 2; ++barrels) player.Attack(player.Nearest("hp_barrel"));
  player.Use("lost_property");
  Gather();
  EXPECT_EQ(Secrets(kInnRoom.place), 1);
  Shop(*this, "npc_host_bar", [&] { SellTheFinds({"item_potion_heal"}); });
  TalkToVellum(*this, {2});  // the answer that she has had so far keeps its number
  EXPECT_EQ(Variable("inn_bill_paid"), "true");
}

}  // namespace story
