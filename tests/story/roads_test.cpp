#include "characters/creatures/target_groups.h"
#include "game/events/things.h"
#include "runtime/scene/world.h"
#include "shell/on_ui_type.h"
#include "ui/hud/hud.h"
#include "visit.h"

namespace story {
namespace {

void WalkIntoTheAmbush(Player& player) {
  EXPECT_EQ(player.Nearest("enemy_"), "");
  player.WalkTo(rt::Vec3{15, 0, 9}, 1);
  player.Steer({1, 0});
  player.Until("the ambush", [&] { return !player.Nearest("enemy_").empty(); });
  player.Rest();
}

void SurviveAnAmbush(Party& party) {
  Player& player = party.leader();
  WalkIntoTheAmbush(player);
  party.WorstMoment();  // the event that sprang it is forgotten
  party.Wait(0.5f);
  EXPECT_NE(player.Nearest("enemy_"), "");
  player.Fight(30);
  EXPECT_EQ(player.Nearest("enemy_"), "");
  party.Gather();
  party.GoThrough("exit");
  EXPECT_TRUE(player.onMap());
}

void DigUpTheMap(Party& party) {
  party.Dig("treasure");
  EXPECT_EQ(party.Secrets(kCartRoad.place), 1);
  party.WorstMoment();
  party.Until("everybody to reach the map", [&] {
    return std::ranges::any_of(party.players,
                               [](Player* player) { return player->isPlaying() && player->Has("item_map_lost"); });
  });
  party.GoThrough("exit");
  EXPECT_TRUE(party.leader().onMap());
}

}  // namespace

const Visit kWolvesRoad{"level_road_encounter_wolves", {.level = 2, .items = {{"shield_01"}}}, SurviveAnAmbush};
const Visit kTollMenRoad{"level_road_encounter_tollmen", {.level = 4, .items = {{"shield_01"}}}, SurviveAnAmbush};
const Visit kCartRoad{"level_road_treasure_cart", {.level = 2, .items = {{"shield_01"}}}, DigUpTheMap};

using WolvesRoad = Party;
VISIT_TESTS(WolvesRoad, kWolvesRoad)
using TollMenRoad = Party;
VISIT_TESTS(TollMenRoad, kTollMenRoad)
using CartRoad = Party;
VISIT_TESTS(CartRoad, kCartRoad)

TEST_F(WolvesRoad, AmbushChangesOnEachVisit) {
  Player& player = Arrive(kWolvesRoad);
  for (std::string_view comes : {"wolf_south", "weed_north", "skeleton", "wolf_south"}) {
    SCOPED_TRACE(comes);
    WalkIntoTheAmbush(player);
    Wait(1);
    for (std::string_view one : {"wolf_south", "weed_north", "skeleton"}) EXPECT_EQ(player.Alive(one), one == comes);
    auto* pack = rpg::TargetGroups::GetGroup("pack");
    EXPECT_TRUE(pack && pack->target);
    player.Fight(30);
    GoThrough("exit");
    player.hero().SetHealth(float(player.hero().maxHealth()));
    App::LoadLevel(std::string(kWolvesRoad.place));
    UntilShown();
  }
}

TEST_F(WolvesRoad, UnfinishedAmbushTaskIsReplacedByNextOne) {
  Player& player = Arrive({kWolvesRoad.place, {.level = 8}});
  player.fightsOnTheWay = false;
  GoThrough("exit");
  App::LoadLevel(std::string(kWolvesRoad.place));
  UntilShown();
  Wait(1);
  const auto& tasks = rt::World::current().All<rpg::ui::HUD>().at(0)->tasks().all();
  ASSERT_EQ(tasks.size(), 1u);
  EXPECT_EQ(tasks[0].taskID(), "ambush.3");
}

TEST_F(WolvesRoad, ExitAsksHeroWhoRunsBesidePath) {
  Player& player = Arrive(kWolvesRoad);
  for (const Visit& road : {kWolvesRoad, kTollMenRoad, kCartRoad})
    for (float aside : {-1.8f, 1.8f}) {
      App::LoadLevel(std::string(road.place));
      UntilShown();
      const rt::Vec3 start = player.PlaceOf("exit") + rt::Vec3{-2.5f, 0, aside};
      rpg::game::TQEvents::SendM2A_Transform(player.heroID(), rpg::game::Transformation(start, {}));
      player.Steer({1, 0});
      Wait(1.5f);
      player.Rest();
      EXPECT_EQ(App::onUI(), rpg::OnUIType::OnExit) << road.place << " " << aside;
    }
}

}  // namespace story
