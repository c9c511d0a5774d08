// The players of a party can finish each location although one of them does nothing, and the idle player keeps his
// items. His hero stands at the entrance, or has fallen there. In an online game, his machine may also be still
// loading.
//
//   ALL_CASES=1 ONLINE_PLAYERS=3 LAG=150 build/release/test_story --gtest_filter='*IdleFriend*Woods*'

#include "app/scene_flow.h"
#include "game/events/fights.h"
#include "places.h"
#include "shell/app_data.h"

namespace story {
namespace {

enum class Idle { GuestStands, GuestLoads, GuestFalls, HostStands, HostFalls };

struct Place {
  const char* name;
  const Visit* visit;
};

struct Case {
  Place place;
  Idle idle;
};

constexpr Place kPlaces[] = {{"Ditch", &kDitch},
                             {"Camp", &kCamp},
                             {"Woods", &kWoods},
                             {"Archive", &kArchive},
                             {"TollYard", &kTollYard},
                             {"InnYard", &kInnYard},
                             {"InnRoom", &kInnRoom},
                             {"Bridge", &kBridge},
                             {"Graveyard", &kGraveyard},
                             {"Mill", &kMill},
                             {"Mire", &kMire},
                             {"Stilts", &kStilts},
                             {"Labyrinth", &kLabyrinth},
                             {"Reeds", &kReeds},
                             {"Village", &kVillage},
                             {"Cellar", &kCellar},
                             {"Siege", &kVillageBesieged},
                             {"Spring", &kSpring},
                             {"StoneRing", &kStoneRing},
                             {"WolvesRoad", &kWolvesRoad},
                             {"TollMenRoad", &kTollMenRoad},
                             {"CartRoad", &kCartRoad}};

// In each place once a guest and once the host does nothing, in turn in one of the ways.
std::vector<Case> Cases() {
  constexpr Idle kGuests[] = {Idle::GuestStands, Idle::GuestLoads, Idle::GuestFalls};
  constexpr Idle kHosts[] = {Idle::HostStands, Idle::HostFalls};
  const bool all = std::getenv("ALL_CASES");
  std::vector<Case> cases;
  for (std::size_t number = 0; const Place& place : kPlaces) {
    for (const Idle idle : kGuests)
      if (all || idle == kGuests[number % std::size(kGuests)]) cases.push_back({place, idle});
    for (const Idle idle : kHosts)
      if (all || idle == kHosts[number % std::size(kHosts)]) cases.push_back({place, idle});
    ++number;
  }
  return cases;
}

class IdleFriend : public Party, public testing::WithParamInterface<Case> {
 protected:
  static const Visit& visit() { return *GetParam().place.visit; }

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

  // The host revives whoever has fallen, so he falls again each time.
  void KeepDown(Player& player) {
    afterFrame = [&player] {
      player.Do([&] {
        if (player.isPlaying() && player.hero().alive())
          rpg::game::TQEvents::SendA2A_Die(player.heroID(), rpg::game::DamageType::Hit);
      });
    };
  }
};

TEST_P(IdleFriend, LongDoesNotKeepOthersFromFinishing) {
  const Idle manner = GetParam().idle;
  const bool isHost = manner == Idle::HostStands || manner == Idle::HostFalls;
  if (!isHost) --onlinePlayers;  // he joins the others
  Arrive(visit(), Company::Online);
  for (Player* player : players) player->alert = true;  // whether a person wins is asked by the whole story
  Player& idle = isHost ? leader() : JoinEquipped();
  if (isHost) {
    players.erase(players.begin());
    leader().Rest();
    Regroup();
  }
  if (manner == Idle::GuestLoads) SlowDown(idle);
  else idle.Until("the arrival", [&] { return idle.isPlaying(); });
  if (manner == Idle::GuestFalls || manner == Idle::HostFalls) KeepDown(idle);
  PlayThrough(visit());
  afterFrame = {};
  if (leader().Do(&App::isInMainMenu)) return;  // after an ending
  auto hasArrived = [&] { return idle.locationID() == leader().locationID() && (idle.isPlaying() || idle.onMap()); };
  idle.Until("the place of the others", hasArrived, 60);
  Wait(1);
  for (const Outfit::Item& item : visit().outfit.items) {
    if (rpg::game::Game::IsQuestItem(item.id)) continue;  // the party has used it
    EXPECT_GE(idle.Has(item.id), item.amount) << item.id;
  }
  // Right after loading, his game doesn't know yet how far his friends have come, and refuses some of their hits.
  for (const std::string& error : TakeErrors()) EXPECT_NE(error.find("refused A2A_Hit"), error.npos) << error;
}

std::string NameOf(const testing::TestParamInfo<Case>& test) {
  constexpr const char* kNames[] = {"GuestStands", "GuestLoads", "GuestFalls", "HostStands", "HostFalls"};
  return fmt::format("{}_{}", test.param.place.name, kNames[int(test.param.idle)]);
}
INSTANTIATE_TEST_SUITE_P(Online, IdleFriend, testing::ValuesIn(Cases()), &NameOf);

struct CouchCase {
  Place place;
  int playerCount;
  bool hasFallen;
};

// In each place one player of two, three or four does nothing, in turn standing or fallen.
std::vector<CouchCase> CouchCases() {
  const bool all = std::getenv("ALL_CASES");
  std::vector<CouchCase> cases;
  for (int number = 0; const Place& place : kPlaces) {
    for (const int playerCount : {2, 3, 4})
      for (const bool hasFallen : {false, true})
        if (all || (playerCount == 2 + number % 3 && hasFallen == (number % 2 == 1)))
          cases.push_back({place, playerCount, hasFallen});
    ++number;
  }
  return cases;
}

class IdleCouchFriend : public Party, public testing::WithParamInterface<CouchCase> {};

TEST_P(IdleCouchFriend, LongDoesNotKeepOthersFromFinishing) {
  couchPlayers = GetParam().playerCount;
  Visit visit = *GetParam().place.visit;
  visit.outfit.items.push_back({"item_apple", 3});
  Arrive(visit, Company::Couch);
  Player& idle = *players[std::size_t(couchPlayers) - 2];  // of two players the first one, who leads elsewhere
  const int apples = idle.Has("item_apple");
  idle.Rest();
  std::erase(players, &idle);
  Regroup();
  for (Player* player : players) player->alert = true;
  if (GetParam().hasFallen) rpg::game::TQEvents::SendA2A_Die(idle.heroID(), rpg::game::DamageType::Hit);
  Wait(61);  // until he counts as away
  PlayThrough(visit);
  if (App::isInMainMenu()) return;  // after an ending
  EXPECT_GE(idle.Has("item_apple"), apples);
}

std::string NameOfCouch(const testing::TestParamInfo<CouchCase>& test) {
  const CouchCase& one = test.param;
  return fmt::format("{}_by_{}_{}", one.place.name, one.playerCount, one.hasFallen ? "Fallen" : "Standing");
}
INSTANTIATE_TEST_SUITE_P(OnCouch, IdleCouchFriend, testing::ValuesIn(CouchCases()), &NameOfCouch);

}  // namespace
}  // namespace story
