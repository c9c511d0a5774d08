#include "game/location/location.h"
#include "game/location/state_machines.h"
#include "runtime/scene/world.h"
#include "services/social/social.h"
#include "ui/menus/scenes/final.h"
#include "visit.h"

namespace story {
namespace {

bool IsOpen(std::string_view gate) {
  return App::game()->location()->GetBehavior<rpg::location::Interactable_StateMachine>(gate)->state() == "open";
}

float HealthOf(std::string_view loid) {
  const auto* target = App::game()->location()->GetBehavior<rpg::location::ITarget>(loid);
  return target ? target->health() / target->maxHealth() : 0;
}

const rpg::ui::Final* Ending() {
  for (const auto* ending : rt::World::current().All<rpg::ui::Final>()) return ending;
  return nullptr;
}

void Take(Party& party, std::string_view thing) {
  party.leader().WalkTo(thing, 2);
  party.leader().Fight(8);
  party.leader().Use(thing);
}

// From the south, where there is room before all plates.
void LayOn(Player& player, std::string_view place) {
  player.WalkTo(player.PlaceOf(place) - rt::kForward * 2, 0.3f);
  player.WalkTo(player.PlaceOf(place) - rt::kForward * 0.8f, 0.2f);
  player.Tap(ControlType::Action);
  player.Wait(1.5f);
}

void TipTheScales(Party& party) {
  Player& player = party.leader();
  Take(party, "crate");
  LayOn(player, "plate");
  player.Until(
      "the first gate", [] { return IsOpen("first_gate"); }, 3);
  party.Wait(1);
  player.WalkTo("pan", 3);
  Take(party, "volume_red");
  LayOn(player, "pan");
  EXPECT_TRUE(party.players.size() > 1 || !IsOpen("scales_gate")) << "a tie goes to the Registrar";
  Take(party, "volume_blue");
  player.WalkTo(player.PlaceOf("pan") + rt::kRight * 0.9f, 0.3f);
  player.Until(
      "the scales' gate", [] { return IsOpen("scales_gate"); }, 3);
  party.Wait(1);
}

void ReachMarit(Party& party) {
  Player& player = party.leader();
  TipTheScales(party);
  LayOn(player, "plate_blue");
  Take(party, "volume_red");
  LayOn(player, "plate_red");
  player.Until(
      "the last shelf", [] { return IsOpen("shelf"); }, 3);
  party.Wait(2);
  player.Talk("npc_marit", {1, 1, 1});
  party.Wait(0.5f);
  EXPECT_EQ(player.Has("item_quest_names"), 0);
}

void RubOutTheErasers(Player& player) {
  for (std::string eraser; !(eraser = player.Nearest("enemy_eraser")).empty(); player.Wait(0.3f)) player.Attack(eraser);
}

// Erasers first; and away from his blows.
void Overrule(Party& party) {
  Player& player = party.leader();
  player.Talk("npc_registrar", {1, 1, 1});
  player.Until("the Registrar", [&] { return player.Alive("registrar"); });
  for (int round = 0; !player.Alive("npc_registrar"); ++round) {
    if (round == 300) player.GiveUp("the Registrar's end");
    for (Player* each : party.players) each->spared = {"enemy_registrar"}, each->shunned = "registrar";
    RubOutTheErasers(player);
    if (!player.Alive("registrar")) {
      party.Wait(1);
      continue;
    }
    for (Player* each : party.players) each->spared = {};
    player.WalkTo("registrar", 3);
    player.Guard("an eraser", [&, frames = 0]() mutable { return ++frames > 30; });
    if (HealthOf("registrar") < 0.6f && !player.Nearest("enemy_eraser").empty()) party.WorstMoment();
  }
  party.Gather();
}

void TurnTheLastPage(Party& party) {
  Player& player = party.leader();
  player.Until("the last page", [&] { return player.Alive("last_page"); });
  player.Use("last_page");
  for (Player* each : party.players) each->Rest();
  for (Player* each : party.players)
    each->Until("the ending", [] { return Ending() && App::state() == App::State::NonGameScene; });
  for (Player* each : party.players) each->Until("its button", [&] { return each->Sees("_SkipButton"); });
  party.Wait(4);
}

void PressThroughTheEnding(Party& party) {
  party.machine().Picture("ending");
  party.leader().Press("_SkipButton");
  party.leader().Until("the menu", App::isInMainMenu);
  party.UntilShown();
}

void Walk(Party& party) {
  Player& player = party.leader();
  ReachMarit(party);
  RubOutTheErasers(player);
  Overrule(party);
  player.Talk("npc_registrar");
  party.Wait(0.5f);
  player.Talk("npc_marit");
  TurnTheLastPage(party);
  for (Player* each : party.players)
    EXPECT_TRUE(each->Do([] { return Ending()->_Princess->activeSelf() && !Ending()->_Ship->activeSelf(); }));
  for (const char* name : {"princess_protected", "kill_final_boss", "has_ship"})
    EXPECT_EQ(party.Variable(name), "true");
  EXPECT_TRUE(party.IsOpen("coming_soon"));
  EXPECT_TRUE(App::social()->IsAchievementComplete("questSavePrincessFinal"));
  PressThroughTheEnding(party);
}

}  // namespace

const Visit kLabyrinth{"level_c3_labyrinth",
                       {.level = 12,
                        .items = {{"weapon_axe", 1, 2}, {"shield_01"}, {"item_potion_heal", 5}, {"item_quest_names"}},
                        .open = {"level_c3_bandits_camp"}},
                       Walk};

using Labyrinth = Party;
VISIT_TESTS(Labyrinth, kLabyrinth)

}  // namespace story
