#include "game/events/things.h"
#include "game/events/tq_event_names.h"
#include "places.h"

namespace story {
namespace {

void Try(Party& party, std::string_view tomb) {
  party.leader().Use(tomb);
  party.Wait(1.5f);  // for whoever lay in it
  party.Gather();
}

void MendTheLever(Party& party) {
  Player& player = party.leader();
  if (player.Alive("lever")) return;  // who has fallen goes on from the last save
  const bool again = player.Has("item_quest_handle");
  for (std::string_view tomb : {"tomb_east", "tomb_west", "tomb_north"}) {
    EXPECT_TRUE(again || !player.Has("item_quest_handle"));
    Try(party, tomb);
  }
  EXPECT_TRUE(player.Has("item_quest_handle"));
  if (player.Alive("cracked_stone")) {
    player.WalkTo("cracked_stone", 4);
    player.Attack("cracked_stone");
    player.Until("the blot under the grave", [&] { return !player.Nearest("enemy_blot").empty(); });
  }
  party.Gather();
  party.Gather();  // it falls into two
  player.Use("stump");
  player.Until("the lever to appear", [&] { return player.Alive("lever"); });
}

void BeatTheCandles(Party& party) {
  Player& player = party.leader();
  const rt::Vec3 gate = player.PlaceOf("gate");
  for (int tries = 0; party.Variable("sexton_gate_passed") != "true"; ++tries) {
    if (tries == 4) player.GiveUp("to beat the candles");
    player.Until("the lever to return", [] { return !IsGateOpen("gate"); });
    player.Use("lever");
    player.WalkTo(gate - rt::Vec3{0, 0, 9});
    party.machine().Picture("candles");
    party.WorstMoment();  // the candles burn
    player.WalkTo(gate - rt::Vec3{0, 0, 1.2f});
    player.Run({0, 1}, 1);
  }
}

// To the nearest spot of his yard from which he will use his lantern.
void KeepAway(Player& player) {
  const rt::Vec3 he = player.PlaceOf("sexton");
  rt::Vec3 best = player.position();
  for (float nearest = INFINITY;
       const rt::Vec3 spot : {rt::Vec3{27, 0, 42}, {35, 0, 42}, {27, 0, 47}, {35, 0, 47}, {31, 0, 44.5f}}) {
    const float way = Distance(player.position(), spot);
    if (Distance(spot, he) > 4 && way < nearest) nearest = way, best = spot;
  }
  player.spared = {"enemy_sexton"};
  player.WalkTo(best, 0.7f);
}

void TakeTheNames(Party& party) {
  Player& player = party.leader();
  player.Fight(20);
  party.Gather();
  if (!player.Has("item_quest_names")) player.PickUp("item_quest_names");
}

// From afar he lights his lantern. Who steps out of the light leaves him in the dark, and comes back to strike.
void StopTheSexton(Party& party) {
  Player& player = party.leader();
  for (Player* each : party.players) each->avoided = "sexton", each->sidesteps = true;
  auto over = [&] { return !player.Alive("sexton") || IsStunned("sexton"); };
  for (int rounds = 0; player.Alive("sexton"); ++rounds) {
    if (rounds == 60) player.GiveUp("the Sexton's end");
    const float gap = Distance(player.position(), player.PlaceOf("sexton"));
    if (!over() && gap < 3.5f) KeepAway(player);
    if (!over() && gap > 7) player.WalkTo("sexton", 6);
    int frames = 0;
    player.Guard("him to grope about",
                 [&] { return over() || ++frames > 100 || Distance(player.position(), player.PlaceOf("sexton")) < 2; });
    AttackWhileStunned(player, "sexton");
  }
  player.spared.clear();
  for (Player* each : party.players) each->sidesteps = false;
  TakeTheNames(party);
}

void Leave(Party& party) {
  Player& player = party.leader();
  TakeTheNames(party);
  if (party.Variable("names_read") != "true") {
    EXPECT_FALSE(IsGateOpen("mill_gate"));
    player.Talk("npc_mourner");
    party.Gather();
  }
  party.GoThrough("exit");
  EXPECT_TRUE(party.IsCompleted(kGraveyard.place));
  EXPECT_TRUE(party.IsOpen("level_c2_bandits_camp"));
  EXPECT_TRUE(player.Has("item_quest_names"));
  EXPECT_FALSE(player.Has("item_quest_handle"));
}

void Walk(Party& party) {
  Player& player = party.leader();
  player.Talk("npc_mourner", {1, 1, 1});
  MendTheLever(party);
  if (player.hero().health() < float(player.hero().maxHealth()) - 30) player.Use("shrine");
  BeatTheCandles(party);
  StopTheSexton(party);
  Leave(party);
}

}  // namespace

const Visit kGraveyard{"level_c2_north_graveyard",
                       {.level = 7,
                        .items = {{"weapon_sword", 1, 2}, {"shield_01"}, {"hat_hood"}, {"item_potion_heal", 5}},
                        .open = {"level_c2_tavern_out"}},
                       Walk,
                       "sexton",
                       Leave};

using Graveyard = Party;
VISIT_TESTS(Graveyard, kGraveyard)

TEST_F(Graveyard, GateClosesBeforeHeroArrivesByDetour) {
  Player& player = Arrive(kGraveyard);
  player.Approach("stump");
  player.Tap(ControlType::Action);
  Wait(2);
  EXPECT_EQ(machine().Heard(rpg::game::TQEventType::M2A_Interacted, "stump"), 0) << "it wants its handle";
  for (std::string_view tomb : {"tomb_north", "tomb_west", "tomb_east"}) Try(*this, tomb);  // unasked
  player.Use("stump");
  player.Until("the lever to appear", [&] { return player.Alive("lever"); });
  player.Use("lever");
  Frames(5);
  EXPECT_TRUE(IsGateOpen("gate"));
  player.Use("lever");
  Wait(1);
  EXPECT_FALSE(IsGateOpen("gate")) << "pushed back, it shuts the gate early";
  player.Use("lever");
  player.Run({1, 1}, 0.4f);
  player.Run({-0.2f, 1}, 3);
  EXPECT_LT(player.position().z, player.PlaceOf("cracked_stone").z) << "nobody squeezes past";
  player.WalkTo("tomb_west", 3);
  player.WalkTo("tomb_north", 3);
  EXPECT_FALSE(IsGateOpen("gate"));
  player.WalkTo(player.PlaceOf("gate") - rt::Vec3{0, 0, 1.2f});
  player.Run({0, 1}, 1);
  EXPECT_LT(player.position().z, player.PlaceOf("gate").z);

  player.Attack("cracked_stone");
  Wait(1);
  Gather();
  BeatTheCandles(*this);
  Wait(8);
  EXPECT_TRUE(IsGateOpen("gate"));
}

TEST_F(Graveyard, LongKillsPlayerWhoOnlyAttacksSexton) {
  Player& player = Arrive(kGraveyard);
  player.Talk("npc_mourner");
  MendTheLever(*this);
  BeatTheCandles(*this);
  const int potions = player.Has("item_potion_heal");
  int held = potions, found = 0;  // a skeleton may leave one
  afterFrame = [&] {
    const int now = player.Has("item_potion_heal");
    found += std::max(0, now - std::exchange(held, now));
  };
  EXPECT_ANY_THROW(player.Attack("sexton"));
  afterFrame = {};
  ASSERT_FALSE(player.hero().alive());
  EXPECT_LT(player.Has("item_potion_heal"), potions);

  player.Rest();
  TryAgain(*this);
  EXPECT_EQ(player.Has("item_potion_heal"), potions + found) << "what he drank in vain";
  Wait(8);
  EXPECT_TRUE(IsGateOpen("gate"));
  StopTheSexton(*this);
  Leave(*this);
  EXPECT_GE(player.hero().level(), 8);
}

TEST_F(Graveyard, HasTwoSecretsAndWayBack) {
  Player& player = Arrive(kGraveyard);
  Dig("own_plot");
  player.WalkTo("tomb_north", 3);
  player.Attack("side_stone");
  player.Use("lost_property");
  Frames(5);
  EXPECT_EQ(Secrets(kGraveyard.place), 2);
  player.WalkTo("tomb_north", 3);
  player.WalkTo("tomb_west", 3);
  GoThrough("way_back");
  EXPECT_TRUE(player.onMap());
  EXPECT_FALSE(IsCompleted(kGraveyard.place));
}

}  // namespace story
