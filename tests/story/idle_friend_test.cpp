// One player of an online game does nothing: his hero stands at the entrance, or his machine is still loading. The other
// players can finish each location, and he keeps his items.
//
//   ONLINE_PLAYERS=3 LAG=150 build/release/test_story --gtest_filter='*IdleFriend*Woods*'

#include "app/scene_flow.h"
#include "data/game_item_manager.h"
#include "places.h"
#include "shell/app_data.h"

namespace story {
namespace {

struct Row {
  const char* name;
  const Visit* visit;
};

// The reeds and the spring are missing: the scripted walks there count the heroes.
constexpr Row kRows[] = {
    {"Ditch", &kDitch},         {"Camp", &kCamp},       {"Woods", &kWoods},     {"Archive", &kArchive},
    {"TollYard", &kTollYard},   {"InnYard", &kInnYard}, {"InnRoom", &kInnRoom}, {"Bridge", &kBridge},
    {"Graveyard", &kGraveyard}, {"Mill", &kMill},       {"Mire", &kMire},       {"Stilts", &kStilts},
    {"Labyrinth", &kLabyrinth}, {"Village", &kVillage}, {"Cellar", &kCellar},   {"Siege", &kVillageBesieged},
    {"StoneRing", &kStoneRing}};

class IdleFriend : public Party, public testing::WithParamInterface<std::tuple<Row, bool>> {
 protected:
  static const Visit& visit() { return *std::get<Row>(GetParam()).visit; }

  // Keeps the guest behind the loading screen for 100 seconds. After two minutes the host would remove him.
  void SlowDown(Player& guest) {
    afterFrame = [this, &guest, seconds = 0.0f]() mutable {
      constexpr float kLoadingSeconds = 100;
      seconds += kFrame;
      if (seconds > kLoadingSeconds || leader().locationID() != visit().place) return;
      guest.Do([] {
        using Params = App::LoadCleanUpSceneParams;
        if (auto* loading = App::data().stateMachine.GetCurrentStateParam<Params>(App::State::LoadCleanUpScene))
          loading->param.startLoadingTime = vald::GameTime::realTime() + 1;
      });
    };
  }
};

TEST_P(IdleFriend, LongDoesNotKeepOthersFromFinishing) {
  Arrive(visit(), Company::Online);
  for (Player* player : players) player->alert = true;  // whether a person wins is asked by the whole story
  Player& idle = Join();
  idle.Until("the host's game", [] { return App::coop() && App::game(); });
  idle.Do([&] {
    App::game()->PutToBackpack(idle.heroID(), rpg::gameitem::GameItemManager::CreateGameItem("item_apple"), 3);
  });
  if (std::get<bool>(GetParam())) SlowDown(idle);
  else idle.Until("the arrival", [&] { return idle.isPlaying(); });
  PlayThrough(visit());
  if (App::isInMainMenu()) return;  // after an ending
  idle.Until(
      "the place of the others", [&] { return idle.locationID() == leader().locationID(); }, 60);
  EXPECT_GE(idle.Has("item_apple"), 3);
  // Right after loading, his game doesn't know yet how far his friends have come, and refuses some of their hits.
  for (const std::string& error : TakeErrors()) EXPECT_NE(error.find("refused A2A_Hit"), error.npos) << error;
}

std::string NameOf(const testing::TestParamInfo<std::tuple<Row, bool>>& test) {
  const auto [row, loads] = test.param;
  return fmt::format("{}_{}", row.name, loads ? "Loading" : "Standing");
}
INSTANTIATE_TEST_SUITE_P(Online, IdleFriend, testing::Combine(testing::ValuesIn(kRows), testing::Bool()), &NameOf);

}  // namespace
}  // namespace story
