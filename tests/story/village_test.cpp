#include "game/events/fights.h"
#include "game/events/story.h"
#include "game/events/tq_event_names.h"
#include "game/events/tq_event_type.h"
#include "game/location/location.h"
#include "kit/shared_state.h"
#include "levels/arenas/level_gf_citadel.h"
#include "runtime/scene/world.h"
#include "shell/on_ui_type.h"
#include "shell/saves/save_lock.h"
#include "shell/saves/saves.h"
#include "shell/settings.h"
#include "shopping.h"
#include "ui/hud/hud.h"

namespace story {
namespace {

using rpg::Level_GFCitadel;
using rpg::GameHelpers::isGFCitadelDisableSavesOn;
namespace TQEvents = rpg::game::TQEvents;

// By its key, or from the backpack when the quick panel was full.
void TakeInHand(Party& party, std::string_view itemID) {
  Player& player = party.leader();
  auto keys = player.hero().quickPanel().slots();
  if (auto key = std::ranges::find(keys, itemID); key != keys.end()) {
    player.Tap(ControlType(int(ControlType::QuickPanel1) + int(key - keys.begin())));
  } else {
    player.Tap(ControlType::Inventory);
    party.PressEach({fmt::format("Carried/Slot{}", player.hero().backpack().GetSlotIndex(itemID)), "Buttons/Use"});
    if (App::onUI() != rpg::OnUIType::None) player.Tap(ControlType::Cancel);
  }
  party.Wait(0.6f);
}

// Walks up to the place from the middle of the village, so that what it builds stands across that way.
void Build(Party& party, std::string_view itemID, rt::Vec3 place, rt::Vec3 outwards) {
  Player& player = party.leader();
  const int carried = player.Has(itemID);
  for (int tries = 0; tries < 3 && player.Has(itemID) == carried; ++tries) {  // a save gives back what was in hand
    player.WalkTo(place - outwards * 3.2f, 0.3f);
    TakeInHand(party, itemID);
    player.Until("the place", [&] {
      player.Steer({outwards.x, outwards.z});  // anew, should the game have been closed and continued on the way
      return Dot(place - player.position(), outwards) < 1.5f;
    });
    player.Steer({});
    player.Face(place);
    party.Wait(0.3f);
    player.Tap(ControlType::Action);
    party.Wait(0.6f);
  }
}

void BuildTheWalls(Party& party) {
  Player& player = party.leader();
  player.Talk("npc_worker");
  player.PickUpAll(3);
  Build(party, "item_defense_wall", player.PlaceOf("gap_west"), -rt::kRight);
  Build(party, "item_defense_wall", player.PlaceOf("gap_north"), rt::kForward);
  party.WorstMoment();
  if (player.Has("item_defense_crossbow"))
    Build(party, "item_defense_crossbow", player.PlaceOf("gap_east") + rt::Vec3{-3, 0, 2}, rt::kRight);
  Build(party, "item_defense_wall", player.PlaceOf("gap_east"), rt::kRight);
  player.Until("Tace's nod", [&] { return party.Variable("gf_walls_done") == "true"; });
}

void Mend(Player& player, float below) {
  auto share = [&] { return player.hero().health() / float(player.hero().maxHealth()); };
  if (share() >= below) return;
  player.Use("well");
  for (int seconds = 0; seconds < 10 && share() < 0.95f; ++seconds) player.Wait(1);
}

void Ring(Party& party) {
  Mend(party.leader(), 0.9f);
  party.Wait(1.5f);
  party.leader().Use("siege_bell");
  party.leader().Until(
      "the siege to begin", [&] { return party.machine().Do(isGFCitadelDisableSavesOn); }, 3);
}

// Goes for whoever is nearest, and to the well when it goes badly.
void HoldOut(Party& party) {
  Player& player = party.leader();
  for (int rounds = 0; party.Variable("gf_village_held") != "true"; ++rounds) {
    if (rounds == 300) player.GiveUp("the end of the siege");
    if (!player.Has("item_potion_heal")) Mend(player, 0.45f);
    const std::string foe = player.Nearest("enemy_");
    if (foe.empty()) player.Wait(0.5f);
    else player.Attack(foe);
  }
}

// Only watches, until the village has fallen, and tries again.
void LoseIt(Party& party) {
  Player& player = party.leader();
  player.WalkTo({28, 0, 4.5f});
  player.Until(
      "the village's fall", [&] { return player.Sees("_DeathWindowGFCitadel/_RestartButton"); }, 240);
  player.Press("_DeathWindowGFCitadel/_RestartButton");
  player.Until("another try", [&] { return !player.isPlaying(); });
  for (Player* each : party.players) each->Until("the village to load", [&] { return each->isPlaying(); });
  party.Wait(4);
}

void MeetTheWhich(Party& party) {
  Player& player = party.leader();
  EXPECT_FALSE(App::game()->location()->GetObject("siege_bell")->active()) << "rung now, it would end the village";
  player.Talk("npc_witch", {1, 1, 1});
  player.Use("cellar_door");
  if (party.WorstMoment()) {
    party.Wait(2);              // no exit works in a game's first moments
    player.Use("cellar_door");  // it has fallen to
  }
  party.GoThrough("cellar");
  EXPECT_EQ(player.locationID(), kCellar.place);
}

void HoldTheVillage(Party& party) {
  Player& player = party.leader();
  Shop(party, "shop_witch", [&] {
    SellWhatNoUpgradeTakes(party);  // which makes room for the walls
    BuyUpTo(party, "item_potion_heal", 6);
  });
  if (party.Variable("gf_walls_done") != "true") BuildTheWalls(party);  // they outlast a siege that was lost
  Ring(party);
  HoldOut(party);
  party.Wait(1);
  for (Player* each : party.players) EXPECT_FALSE(each->Do(isGFCitadelDisableSavesOn)) << "everybody saves again";
  EXPECT_EQ(player.Nearest("hp_defense_"), "");
  player.Talk("npc_witch");
  EXPECT_TRUE(party.IsOpen("level_gloamfen_06"));
  party.GoThrough("exit");
}

// The quick panel has one key left: the walls get it, and the crossbow stays in the backpack.
const std::vector<Outfit::Item> kGear = {{"weapon_axe", 1, 2}, {"shield_02"}, {"item_potion_heal", 3},
                                         {"item_apple"},       {"item_bomb"}, {"item_sc", 60}};

}  // namespace

const Visit kVillage{
    "level_gloamfen_04", {.level = 12, .items = kGear, .variables = {{"gf_animal_head", "true"}}}, MeetTheWhich};
const Visit kVillageBesieged{
    "level_gloamfen_04",
    {.level = 12,
     .items = kGear,
     .variables = {{"gf_animal_head", "true"}, {"gf_which_met", "true"}, {"gf_pumpkin_saved", "true"}}},
    HoldTheVillage};

using Village = Party;
VISIT_TESTS(Village, kVillage)

using VillageBesieged = Party;
VISIT_TESTS(VillageBesieged, kVillageBesieged)

TEST_F(VillageBesieged, LongCanBeLostAndRetriedFromBell) {
  Player& player = Arrive(kVillageBesieged);
  BuildTheWalls(*this);
  Equip(player, {.items = {{"item_sc", 500}}});
  const int coins = player.Has("item_sc");
  Ring(*this);
  LoseIt(*this);
  EXPECT_FALSE(isGFCitadelDisableSavesOn() || IsOpen("level_gloamfen_06"));
  EXPECT_TRUE(player.Alive("exit") && player.Alive("pumpkin_f") && player.Alive("cannon"));
  EXPECT_EQ(player.Nearest("enemy_"), "");
  EXPECT_NE(player.Nearest("hp_defense_wall"), "");
  EXPECT_EQ(player.Has("item_sc"), coins) << "also what he has found since the walls stand";
  EXPECT_LT(Distance(player.position(), player.PlaceOf("siege_bell")), 3);
  Ring(*this);
  HoldOut(*this);
}

TEST_F(VillageBesieged, ArrowLeadsToWhichAndThenToOtherStory) {
  Player& player = Arrive(kVillageBesieged);
  player.alert = true;
  player.Talk("npc_worker");
  player.Talk("npc_worker", {2});
  Ring(*this);
  HoldOut(*this);
  GoThrough("exit");  // without a word with the Which
  for (auto [name, value] : {std::pair{"gf_animal_head", "false"}, {"gf_story_told", "true"}})
    TQEvents::SendM2M_SetQuestVariable({name, value});
  player.Travel(kVillage.place);
  auto arrow = [] { return rt::World::current().All<rpg::ui::HUD>().at(0)->tasks().GetTaskArrow(); };
  Wait(2.5f);
  EXPECT_EQ(arrow(), player.PlaceOf("npc_witch"));
  player.Talk("npc_witch");
  Wait(2.5f);
  EXPECT_EQ(arrow(), player.PlaceOf("exit"));
}

struct VillageLost : VillageBesieged, testing::WithParamInterface<Party::Company> {};
TEST_P(VillageLost, LongEveryPlayerGetsBackHisItems) {
  Player& player = Arrive(kVillageBesieged, GetParam());
  BuildTheWalls(*this);
  for (Player* each : players) Equip(*each, {.items = {{"item_sc", 500}}});
  auto owned = [&] {
    std::vector<std::pair<int, int>> all;
    for (Player* each : players) all.emplace_back(each->Has("item_sc"), each->hero().levelExperience());
    return all;
  };
  Ring(*this);
  const auto atTheBell = owned();
  LoseIt(*this);
  EXPECT_EQ(owned(), atTheBell);
  for (Player* each : players) EXPECT_LT(Distance(each->position(), player.PlaceOf("siege_bell")), 4);
}
INSTANTIATE_TEST_SUITE_P(, VillageLost, testing::Values(Party::Company::Couch, Party::Company::Online),
                         [](const auto& row) { return row.param == Party::Company::Couch ? "OnCouch" : "Online"; });

TEST_F(VillageBesieged, LongCanBeHeldWithoutWallsAndWithLateGuest) {
  Player& player = Arrive(kVillageBesieged, Company::Online);
  player.Talk("npc_worker");
  player.Talk("npc_worker", {2});
  Ring(*this);
  Player& late = Join();
  auto seesSiege = [] { return Level_GFCitadel::instance()->state() == Level_GFCitadel::State::Invasion; };
  late.Until("the siege to begin", [&] { return late.isPlaying() && seesSiege(); });
  HoldOut(*this);
  late.Until(
      "the siege to end", [&] { return !seesSiege(); }, 3);
}

TEST_F(VillageBesieged, RestartAfterLossKeepsPlayersInSyncDespiteLag) {
  Player& player = Arrive(kVillageBesieged, Company::Online);
  while (players.size() < 4) players.push_back(&Join());
  UntilShown();
  for (int i = 1; i < 4; ++i) line(i).delay = 0.08 * i;
  player.Talk("npc_worker");
  player.Talk("npc_worker", {2});
  Ring(*this);
  for (const char* letter : {"pumpkin_f", "pumpkin_e", "pumpkin_n"}) TQEvents::SendA2A_Die(letter, {});
  player.Until("the village's fall", [&] { return player.Sees("_DeathWindowGFCitadel/_RestartButton"); });
  player.Press("_DeathWindowGFCitadel/_RestartButton");
  player.Until("another try", [&] { return !player.isPlaying(); });
  UntilShown();
  for (Player* each : players) each->Until("the village to load", [&] { return each->isPlaying(); });
  Wait(3);
  for (Player* guest : players) {
    EXPECT_EQ(guest->Do(&kit::WhatIsToDo), kit::WhatIsToDo());
    EXPECT_EQ(guest->Do(&kit::SharedState), kit::SharedState());
    EXPECT_FALSE(guest->Do(isGFCitadelDisableSavesOn));
  }
}

TEST_F(VillageBesieged, CannonFromShopCanBePlaced) {
  Visit rich = kVillageBesieged;
  rich.outfit.items = {{"item_sc", 260}, {"item_stone", 8}};
  Player& player = Arrive(rich);
  Shop(*this, "shop_worker", [&] { PressEach({"item_defense_cannon/Buy"}); });
  const rt::Vec3 place = player.PlaceOf("gap_east") - rt::kRight * 3;
  Build(*this, "item_defense_cannon", place, rt::kRight);
  EXPECT_LT(Distance(player.PlaceOf(player.Nearest("hp_defense_cannon")), place), 1);
}

TEST_F(VillageBesieged, LongReturnsCarriedWallToBackpackOnQuitting) {
  Visit builder = kVillageBesieged;
  builder.outfit.items = {{"item_defense_wall", 2}};
  Arrive(builder, Company::Online);
  for (Player* each : {players[1], players[0]}) {
    rt::Peer::Scope scope(each->machine().peer());
    each->Tap(ControlType::QuickPanel1);
    each->Until("the wall to be in the backpack", [&] { return each->Has("item_defense_wall") == 1; });
    Wait(0.5f);
    each->Tap(ControlType::Pause);
    each->Press("_PauseWindow/Exit");
    each->Until("the main menu", App::isInMainMenu);
    EXPECT_EQ(App::LoadHeroFromSave(0)->backpack().GetAmount("item_defense_wall"), 2);
  }
}

TEST_F(VillageBesieged, CreaturesKeepAttackingWhileHeroStandsStill) {
  Player& player = Arrive(kVillageBesieged);
  App::settings().game.SetAutoAttack(false);
  player.Talk("npc_worker");
  player.Talk("npc_worker", {2});
  Ring(*this);
  player.WalkTo({28, 0, 17}, 0.3f);
  player.Rest();
  for (int part = 0; part < 3; ++part) {
    const std::size_t before = machine().eventCount();
    Wait(8);
    int bites = machine().Heard(rpg::game::TQEventType::S2S_Damaged, player.heroID(), before);
    for (std::string_view letter : {"pumpkin_f", "pumpkin_e", "pumpkin_n"})
      bites += machine().Heard(rpg::game::TQEventType::S2S_Damaged, letter, before);
    EXPECT_GE(bites, 3) << part;
  }
}

TEST_F(Village, SecretTreasureCanBeDugUp) {
  Arrive(kVillage);
  Dig("hoard");
  EXPECT_EQ(Secrets(kVillage.place), 1);
}

}  // namespace story
