// Whole stories in an order and in company that chance chooses: STORIES=20 says how many. Each place is also left half
// done, and finished later: MOMENTS=8 says how often. SEED=5 makes other choices.

#include <fmt/ranges.h>

#include <ranges>
#include <regex>

#include "game/events/story.h"
#include "game/hubs.h"
#include "game/journal.h"
#include "game/location/location.h"
#include "kit/books.h"
#include "kit/shared_state.h"
#include "runtime/scene/resources.h"
#include "runtime/ui/controls/control.h"
#include "shell/saves/save_lock.h"
#include "shell/saves/saves.h"
#include "ui/hud/sheets/journal_window.h"
#include "whole_story.h"

namespace story {
namespace {

int Setting(const char* name, int usual) {
  const char* text = std::getenv(name);
  return text ? std::atoi(text) : usual;
}

// A hero's level, points and goods.
std::string Gains(const Player& player) {
  return player.Do([&] {
    const rpg::gameitem::Hero& hero = player.hero();
    return fmt::format("level {} ({}), {} points, {}", hero.level(), hero.levelExperience(), hero.unusedPoints(),
                       kit::GoodsOf(player.hero()));
  });
}

class AnyOrder : public WholeStory {
 protected:
  explicit AnyOrder(int number) : m_chance(std::uint32_t(Setting("SEED", 1) * 1000 + number)) {
    seed = m_chance();
    mayLackCoins = true;
    afterFrame = [this] { OnFrame(); };
  }

  void TellTheStory() {
    players = {&Launch()};
    players.reserve(kMostPlayers);
    if (OneIn(2)) PlayInFriendsGame();
    ChangeCompany();
    for (const Visit* visit :
         {&kDitch, &kCamp, &kWoods, &kArchive, &kCampWithTheHammer, &kTollYard, &kInnYard, &kInnRoom, &kInnYardAgain,
          &kBridge, &kGraveyard, &kInnYardAgain, &kMill, &kInnYardAgain, &kMire})
      if (visit != &kInnYardAgain || !OneIn(3)) Go(*visit);
    std::vector<const Visit*> registrar = {&kStilts, &kLabyrinth};
    std::vector<const Visit*> gloamfen = {&kReeds, &kVillage, &kCellar, &kVillageBesieged, &kStoneRing, &kSpring};
    while (!registrar.empty() || !gloamfen.empty()) {
      auto& next = gloamfen.empty() || (!registrar.empty() && OneIn(3)) ? registrar : gloamfen;
      Go(*next.front());
      next.erase(next.begin());
    }
    CheckTheRewards();
    CheckTheJournal();
    CheckTheFriends();
  }

  struct Interruption {};
  static constexpr std::size_t kMostPlayers = 4;

  bool OneIn(unsigned times) { return m_chance() % times == 0; }

  // Before his own story begins.
  void PlayInFriendsGame() {
    Player& host = Friend(0);
    Rejoin(host);
    UntilShown();
    Rejoin(leader());
    UntilShown();
    fmt::print("first in a friend's game\n");
    Wait(3);
    host.Attack("crate_north");
    leader().LeaveGame();
    host.LeaveGame();
  }

  // With a game of his own on a machine of his own.
  Player& Friend(std::size_t number) {
    while (m_friends.size() <= number) {
      Player& player = *m_friends.emplace_back(&Launch());
      if (!OneIn(2)) continue;
      player.Do([] { App::StartSingle(0); });
      UntilShown();
      player.LeaveGame();
      m_storytellers.push_back(&player);
    }
    return *m_friends[number];
  }

  void ChangeCompany() {
    if (m_late) Until("the late friend", [&] { return !m_late; });
    std::map<std::string, std::string> gains;  // by hero
    const bool isSafe = leader().onMap() || rpg::game::IsHub(leader().locationID());
    if (leader().isPlaying() || leader().onMap()) {
      Wait(4);  // until nothing is in the air any more
      for (Player* player : players | std::views::reverse) {
        gains[player->heroID()] = Gains(*player);
        if (&player->machine() != &machine()) player->LeaveGame();
      }
      if (leader().onMap()) App::Save();
      else App::SaveGame();
      App::LoadMainMenu();
      UntilShown();
    }
    players.resize(1);
    const std::size_t count = 2 + m_chance() % (kMostPlayers - 1);
    switch (m_chance() % 3) {
      case 0:
        fmt::print("alone\n");
        App::StartSingle(0);
        break;
      case 1: {
        fmt::print("{} on a couch\n", count);
        while (m_couch.size() + 1 < count)
          m_couch.push_back(&AddPlayer(machine(), Hands::Gamepad, int(m_couch.size()) + 1));
        players.insert(players.end(), m_couch.begin(), m_couch.begin() + std::ptrdiff_t(count) - 1);
        App::StartCouch(0, TakeSeats(int(count)));
        break;
      }
      case 2:
        fmt::print("{} online\n", count);
        for (std::size_t i = 0; i + 1 < count; ++i) Friend(i);
        Rejoin(leader());
        UntilShown();
        for (std::size_t i = 0; i + 1 < count; ++i) {
          Player& guest = Friend(i);
          Rejoin(guest);
          guest.Until("to play along", [&] { return guest.isPlaying() || guest.onMap(); });
          players.push_back(&guest);
          if (m_compared.insert(&guest).second) kit::KeepComparing(leader(), guest);
        }
    }
    UntilShown();
    if (leader().Sees("Intro")) {
      leader().Press("Intro/_SkipButton");
      UntilShown();
    }
    LeaveDoorway();
    for (Player* player : players) {
      player->alert = true;  // whether a person wins is asked by the whole story
      const auto before = gains.find(player->heroID());
      if (isSafe && before != gains.end()) {  // elsewhere a fight may go on while the others come
        EXPECT_EQ(Gains(*player), before->second);
      }
    }
  }

  // A game begins with its doors shut, also with one in which the hero stood when it was saved.
  void LeaveDoorway() {
    if (!leader().isPlaying()) return;
    for (const char* door : {"door", "cellar_door"})
      if (App::game()->location()->Exist(door) && Distance(leader().position(), leader().PlaceOf(door)) < 1.3f)
        leader().Use(door);
  }

  void Go(const Visit& visit) {
    SCOPED_TRACE(visit.place);
    if (OneIn(3) || leader().Do(&App::isInMainMenu)) ChangeCompany();
    Regroup();
    if (OneIn(5)) LookBack();
    fmt::print("{:44} level {:2}\n", visit.place, leader().hero().level());
    std::fflush(nullptr);
    Reach(visit);
    Help(visit);
    if (App::isCoop() && players.size() < kMostPlayers && OneIn(2)) m_late = &Friend(players.size() - 1);
    m_framesToJoin = 30 + int(m_chance() % 900);
    if (OneIn(3)) InterruptSoon();
    PlayAndInterrupt(visit, OneIn(2) || !IsOpen(kCamp.place) || &visit == &kBridge);
  }

  void InterruptSoon() { m_framesLeft = 60 + int(m_chance() % 1500); }

  // When he is interrupted, he goes home or ends the game, and comes back.
  void PlayAndInterrupt(const Visit& visit, bool endsGame) {
    try {
      PlayThrough(visit);
      m_framesLeft = 0;
    } catch (Interruption) {
      EndTheWalk();
      if (endsGame) ChangeCompany();
      else GoHome();
      Reach(visit);
      Help(visit);
      PlayThrough(visit);
    }
  }

  void EndTheWalk() {
    StopWalking();
    fmt::print("  half done, at {:.0f}, {:.0f}\n", leader().position().x, leader().position().z);
    std::fflush(nullptr);
    for (Player* player : players) player->Rest();
    Wait(1.5f);
    leader().Listen();  // to whom he has just spoken to
  }

  void LeaveForMap() {
    if (leader().onMap()) return;
    if (!rpg::game::IsHub(leader().locationID()) || leader().locationID() == kInnRoom.place) GoHome();
    leader().GoThrough("exit");
  }

  // By the pause window, to one of the hubs.
  void GoHome() {
    const std::array homes = {"_GoCamp", "_GoTavern", "_GoSwamp", "_GoVillage"};
    auto isUsable = [](std::string_view button) {
      const rt::SceneObject* object = kit::UiDriver::Find(fmt::format("_PauseWindow/{}", button));
      return object && object->activeInHierarchy() && object->Get<rt::Control>()->canBeUsed();
    };
    for (int tries = 0; !isUsable(homes[0]); ++tries) {
      if (tries == 30) leader().GiveUp("to go home");
      leader().Listen();
      leader().Tap(ControlType::Pause);
      Wait(0.5f);
    }
    std::vector<std::string_view> usable;
    std::ranges::copy_if(homes, std::back_inserter(usable), isUsable);
    leader().Press(fmt::format("_PauseWindow/{}", usable[m_chance() % usable.size()]));
    UntilShown();
    Regroup();
  }

  // In some place where the heroes have been before.
  void LookBack() {
    if (m_rewards.empty()) return;
    const std::string place = std::next(m_rewards.begin(), std::ptrdiff_t(m_chance() % m_rewards.size()))->first;
    const bool isOnMap = place != kInnRoom.place && place != kCellar.place;
    if (!isOnMap || !IsOpen(place) || rpg::game::Game::IsRoadLevel(place)) return;
    fmt::print("  back in {}\n", place);
    LeaveForMap();
    leader().Travel(place);
    Regroup();
    StartWalking();
    leader().Guard("a look at what is to do", [frames = 0]() mutable { return ++frames > 240; });
    StopWalking();
    GoHome();
  }

  void Reach(const Visit& visit) {
    if (leader().locationID() == visit.place) return Regroup();
    if (const Visit* outside = &visit == &kInnRoom ? &kInnYard : &visit == &kCellar ? &kVillage : nullptr) {
      Reach(*outside);
      App::LoadLevel(std::string(visit.place));  // through the door
      UntilShown();
      return Regroup();
    }
    LeaveForMap();
    if (&visit == &kBridge) {
      leader().Travel(kInnYard.place);  // past the encounters on the way there
      leader().GoThrough("exit");
      EXPECT_FALSE(leader().TravelUntilStopped(kGraveyard.place)) << "the Bailiff waits";
      leader().Until("the bridge to load", [&] { return leader().isPlaying(); });
      UntilShown();
    } else {
      leader().Travel(visit.place);
    }
    Regroup();
  }

  // A friend who is new would only fall: he has played elsewhere meanwhile.
  void Help(const Visit& visit) {
    for (Player* player : players) {
      Outfit outfit = visit.outfit;
      outfit.variables.clear();
      outfit.open.clear();
      std::erase_if(outfit.items, [](const Outfit::Item& item) { return item.id.starts_with("item_"); });
      if (player != &leader() && player->hero().level() < outfit.level - 2) Equip(*player, outfit);
    }
  }

  // While the others play.
  void LetFriendJoin() {
    if (m_framesToJoin > 0 && --m_framesToJoin == 0) {
      fmt::print("  a friend joins\n");
      Rejoin(*m_late);
    }
    if (m_framesToJoin > 0 || !(m_late->isPlaying() || m_late->onMap())) return;
    m_late->alert = true;
    m_late->Follow(leader());
    players.push_back(std::exchange(m_late, nullptr));
  }

  void OnFrame() {
    if (!machine().isRunning()) return;
    if (m_late) LetFriendJoin();
    if (m_framesLeft > 0 && --m_framesLeft == 0) {
      if (leader().isPlaying() && leader().hero().alive() && !rpg::GameHelpers::isGFCitadelDisableSavesOn())
        throw Interruption();
      m_framesLeft = 30;
    }
    for (const auto& e : machine().EventsSince(std::exchange(m_read, machine().eventCount())))
      if (e.eventType() == rpg::game::TQEventType::M2M_QuestAddExperience)
        ++m_rewards[App::game()->currentLocationID()][e.asString()];
      else if (rpg::ev::M2M_DialogGiveItem::Is(e))
        ++m_gifts[fmt::format("{}.{} {}", App::game()->currentLocationID(), e.receiver(),
                              rpg::ev::M2M_DialogGiveItem(e)->itemID)];
  }

  // Each reward for the story was given once.
  void CheckTheRewards() {
    for (const Visit* visit :
         {&kDitch, &kCamp, &kWoods, &kTollYard, &kInnYard, &kInnRoom, &kBridge, &kGraveyard, &kMill, &kMire, &kStilts,
          &kLabyrinth, &kReeds, &kVillage, &kCellar, &kStoneRing, &kSpring}) {
      const std::string place(visit->place);
      std::map<std::string, int>& rewards = m_rewards[place];
      std::string script;
      rt::Resources::Read(fmt::format("Locations/{}.script", place), script);
      std::map<std::string, int> expected;
      for (std::smatch match;
           std::regex_search(script, match, std::regex("\\n *xp (xp_(quest_.*|tutorial|chapter))\n"));
           script = match[0].str().back() + match.suffix().str())
        ++expected[match[1]];
      if (place == kLabyrinth.place && Variable("princess_protected") != "true") --expected["xp_quest_large"];
      std::erase_if(rewards,
                    [](const auto& reward) { return reward.first == "xp_talk" || reward.first == "xp_secret"; });
      EXPECT_EQ(rewards, expected) << place;
    }
    for (const auto& [gift, times] : m_gifts)
      if (!rpg::game::Game::IsRoadLevel(gift)) {  // a road begins anew
        EXPECT_EQ(times, 1) << gift;
      }
  }

  void CheckTheJournal() {
    for (auto& [place, location] : App::game()->journal()->locations)
      for (auto& [person, npc] : location->npcs)
        for (auto& [id, task] : npc->tasks)
          EXPECT_EQ(rpg::ui::JournalWindow::GetTaskProgress(id, task->taskState), 1) << task->descriptionID;
  }

  // Guests take home what they have won here. Their own stories are as they have left them.
  void CheckTheFriends() {
    std::map<Player*, std::string> gains;
    for (Player* player : players)
      if (&player->machine() != &machine() && (player->isPlaying() || player->onMap())) {
        gains[player] = Gains(*player);
        player->LeaveGame();
      }
    for (Player* player : m_storytellers) {
      player->Do([] { App::StartSingle(0); });
      UntilShown();
      EXPECT_EQ(player->locationID(), kDitch.place);
      if (gains.contains(player)) {
        EXPECT_EQ(Gains(*player), gains[player]);
      }
    }
  }

  int m_framesLeft = 0;  // until the walk is interrupted

 private:
  std::mt19937 m_chance;
  std::vector<Player*> m_friends, m_couch;
  std::vector<Player*> m_storytellers;  // friends who have begun a story of their own
  Player* m_late = nullptr;             // joins in `m_framesToJoin`, or is loading
  int m_framesToJoin = 0;
  std::set<Player*> m_compared;
  std::map<std::string, std::map<std::string, int>> m_rewards;  // by location
  std::map<std::string, int> m_gifts;                           // how often, by location, line of the script and item
  std::size_t m_read = 0;
};

class StoryInAnyOrder : public AnyOrder, public testing::WithParamInterface<int> {
 protected:
  StoryInAnyOrder() : AnyOrder(GetParam()) {}
};

TEST_P(StoryInAnyOrder, LongCanBeFinished) {
  TellTheStory();
}
INSTANTIATE_TEST_SUITE_P(, StoryInAnyOrder, testing::Range(0, Setting("STORIES", 2)));

class PlaceLeftHalfDone : public AnyOrder, public testing::WithParamInterface<std::tuple<const Visit*, int>> {
 protected:
  PlaceLeftHalfDone() : AnyOrder(std::get<1>(GetParam())) {}
};

TEST_P(PlaceLeftHalfDone, LongCanBeFinishedLater) {
  const Visit& visit = *std::get<0>(GetParam());
  Arrive(visit);
  leader().alert = true;
  InterruptSoon();
  try {
    PlayThrough(visit);
  } catch (Interruption) {
    EndTheWalk();
    if (&visit != &kDitch) GoHome();  // nowhere else is open yet
    App::LoadLevel(std::string(visit.place));
    UntilShown();
    PlayThrough(visit);
  }
}
INSTANTIATE_TEST_SUITE_P(, PlaceLeftHalfDone,
                         testing::Combine(testing::Values(&kDitch, &kCamp, &kWoods, &kArchive, &kCampWithTheHammer,
                                                          &kTollYard, &kInnYard, &kInnRoom, &kInnYardAgain, &kGraveyard,
                                                          &kMill, &kMire, &kStilts, &kLabyrinth, &kReeds, &kVillage,
                                                          &kCellar, &kVillageBesieged, &kStoneRing, &kSpring),
                                          testing::Range(0, Setting("MOMENTS", 2))));

}  // namespace
}  // namespace story
