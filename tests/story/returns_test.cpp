// After a death on the way, players may go back to the last hub to rest and to trade. From there, the arrow must lead
// them on.

#include "game/events/fights.h"
#include "game/events/story.h"
#include "runtime/scene/world.h"
#include "ui/hud/hud.h"
#include "visit.h"

namespace story {

using Variables = std::vector<std::pair<std::string, std::string>>;

struct ReturnCase {
  const char* name;
  std::vector<const Visit*> visits;  // the last visit leaves the hub
  // before each milestone the arrow leads to the way out, and after the last one it doesn't
  std::vector<Variables> milestones;
  std::string_view wayOut = "exit";
};

class ReturningHero : public Party, public testing::WithParamInterface<ReturnCase> {
 protected:
  std::optional<rt::Vec3> ArrowAfterAReturn() {
    App::LoadLevel(std::string(GetParam().visits.back()->place));
    UntilShown();
    Wait(2.5f);
    machine().Picture("returned");
    return rt::World::current().All<rpg::ui::HUD>().at(0)->tasks().GetTaskArrow();
  }
};

INSTANTIATE_TEST_SUITE_P(
    , ReturningHero,
    testing::Values(
        ReturnCase{"Ditch", {&kDitch}, {}},
        ReturnCase{"Camp", {&kCampWithTheHammer}, {{{"toll_keeper_beaten", "true"}}}},
        ReturnCase{"Woods", {&kWoods}, {{{"smithhammer_found", "true"}}}, "stairs"},
        ReturnCase{"Inn",
                   {&kInnYard, &kInnRoom, &kInnYardAgain},
                   {{{"names_read", "true"}, {"press_wrecked", "true"}}, {{"swamplands_complete", "true"}}}},
        ReturnCase{"Stilts", {&kStilts}, {{{"kill_final_boss", "true"}}, {{"gf_heron_asked", "true"}}}},
        ReturnCase{"Cellar", {&kCellar}, {}},
        ReturnCase{"Village",
                   {&kVillageBesieged},
                   {{{"gf_animal_head", "false"}, {"gf_story_told", "true"}}, {{"kill_final_boss", "true"}}}}),
    [](const auto& row) { return row.param.name; });

TEST_P(ReturningHero, SeesArrowToNextGoal) {
  const ReturnCase& c = GetParam();
  Arrive(*c.visits.front());
  for (const Visit* visit : c.visits) PlayThrough(*visit);
  for (int passed = 0; const Variables& milestone : c.milestones) {
    const auto arrow = ArrowAfterAReturn();
    ASSERT_TRUE(arrow) << passed;
    EXPECT_EQ(*arrow, leader().PlaceOf(c.wayOut)) << passed++;
    App::LoadMap();
    UntilShown();
    for (const auto& variable : milestone)
      rpg::game::TQEvents::SendM2M_SetQuestVariable({variable.first, variable.second});
    Frames(3);
  }
  EXPECT_FALSE(ArrowAfterAReturn());
}

struct TalkCase {
  const Visit* visit;
  std::string_view npc;
};
class InterruptedDialogues : public Party, public testing::WithParamInterface<TalkCase> {};
INSTANTIATE_TEST_SUITE_P(, InterruptedDialogues,
                         testing::Values(TalkCase{&kMill, "npc_driver"}, TalkCase{&kBridge, "npc_bailiff"}),
                         [](const auto& row) { return std::string(row.param.npc); });

TEST_P(InterruptedDialogues, StillShowTaskArrowAfterGuestLeaves) {
  const auto& [visit, npc] = GetParam();
  Arrive(*visit, Company::Online);
  players[1]->Use(npc);
  Wait(1);
  Close(players[1]->machine());
  players.pop_back();
  Wait(15);
  const rpg::ui::TrackedTasks& tasks = rt::World::current().All<rpg::ui::HUD>().at(0)->tasks();
  EXPECT_EQ(tasks.all().size(), 1u);
  ASSERT_TRUE(tasks.GetTaskArrow());
  EXPECT_LT(Distance(*tasks.GetTaskArrow(), leader().PlaceOf(npc)), 3);
}

TEST_P(InterruptedDialogues, BeginAgainAfterHeroHasLeft) {
  const auto& [visit, npc] = GetParam();
  Player& player = Arrive(*visit);
  player.Use(npc);
  App::LoadCamp(false);
  UntilShown();
  App::LoadLevel(std::string(visit->place));
  UntilShown();
  player.Talk(npc);
}

// Players may first speak to somebody when the boss has already fallen.
struct FallenBossCase {
  const Visit* visit;
  std::string_view boss, npc;
};
class FallenBosses : public Party, public testing::WithParamInterface<FallenBossCase> {};
INSTANTIATE_TEST_SUITE_P(, FallenBosses,
                         testing::Values(FallenBossCase{&kTollYard, "keeper", "npc_queuer"},
                                         FallenBossCase{&kMire, "bilge", "npc_gauger"}),
                         [](const auto& row) { return std::string(row.param.npc); });

TEST_P(FallenBosses, NoLongerAppearInAdvice) {
  const auto& [visit, boss, npc] = GetParam();
  Player& player = Arrive(*visit);
  rpg::game::TQEvents::SendS2S_Dead(boss, rpg::game::DamageType::Hit);
  Wait(1);
  player.Use(npc);
  while (!player.Sees("_AnswerText1")) {
    Wait(0.6f);
    player.Press("_ButtonNext");
  }
  EXPECT_FALSE(player.Sees("_AnswerText2"));
}

}  // namespace story
