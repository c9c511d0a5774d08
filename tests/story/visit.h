#pragma once

#include "game/game.h"
#include "kit/play_test.h"

// Each place of the story is walked in one way, as somebody does who reads the notes and follows the arrow. That walk
// is tried by itself, alone and in company, and is a step of the whole story (whole_story_test.cpp).
namespace story {

using kit::Hands;
using kit::Player;
using rpg::ControlType;

class Party;

// What each hero has who has come this far.
struct Outfit {
  struct Item {
    std::string_view id;  // gear is worn; a quest item is the party's
    int amount = 1;
    int upgrade = 1;
  };
  int level = 1;
  std::vector<Item> items;
  std::vector<std::pair<std::string_view, std::string_view>> variables;  // of the quests
  std::vector<std::string_view> open;                                    // other places
};

struct Visit {
  std::string_view place;
  Outfit outfit;
  void (*walk)(Party&);             // from the arrival until the next scene shows
  std::string_view boss = {};       // the loid of whom one has to beat there
  void (*leave)(Party&) = nullptr;  // the last part of the walk, from his end on
};

extern const Visit kDitch, kCamp, kWoods, kArchive, kCampWithTheHammer, kTollYard;
extern const Visit kWolvesRoad, kTollMenRoad, kCartRoad;
extern const Visit kInnYard, kInnRoom, kInnYardAgain, kBridge, kGraveyard, kMill;
extern const Visit kMire, kStilts, kLabyrinth, kStiltsAfterTheStory;
extern const Visit kReeds, kVillage, kCellar, kVillageBesieged, kStoneRing, kSpring;

// The players of a test. The leader acts; the others follow, and fight what comes near. SEED=n gives them other luck,
// MOUSE=1 a mouse and nothing else, GAMEPAD=1 a gamepad.
// Online the guests are compared with the master all the way: ONLINE_PLAYERS=4 LAG=150 LOSS=4 STALL=5 (ms, %, seconds
// for which one line after the other stands still) make that harder.
class Party : public kit::PlayTest {
 public:
  enum class Company { Alone, Couch, Online };

  std::vector<Player*> players;
  Player& leader() { return *players.front(); }
  rpg::game::GameDifficulty difficulty{};  // None: the usual one
  bool mayLackCoins = false;  // leaves an upgrade that the hero can't pay for: he may have bought one before
  using PlayTest::machine;

  // As a person does who falls on the way: again from the last save, or online from where a friend lights a fire.
  void PlayThrough(const Visit& visit);

  // --- for walks
  void GoThrough(std::string_view loid);  // an exit or a door
  void Regroup();                         // the others follow again, after they have been told something else
  // Where a save is most awkward. In one test the game is saved here, closed and continued: then true, and the walk
  // goes on with whatever that has kept. Online, one more friend joins.
  bool WorstMoment();

  void Gather();  // what the fights around have left
  void Dig(std::string_view loid);
  void Wear(std::string_view itemID);  // if it is in the backpack
  void PressEach(std::initializer_list<std::string_view> paths);
  void Trade(std::string_view stall, const std::function<void()>& deals);
  void SellTheFinds(std::initializer_list<std::string_view> itemIDs);  // at a stall; those that it has

  // As the master has it: guests learn these later, or never.
  bool IsOpen(std::string_view level) { return LevelVariables().IsLevelOpen(level); }
  bool IsCompleted(std::string_view level) { return LevelVariables().IsLevelCompleted(level); }
  std::string Variable(std::string_view name) { return LevelVariables().GetGlobalQuestVariable(name); }
  int Secrets(std::string_view level) { return LevelVariables().GetLevelFoundSecrets(level); }
  std::string InHand(const Player& player);  // what he carries
  static int StepsTo(std::string_view achievement);
  static bool Plays(std::string_view clip);

 protected:
  Party();

  // From the map. Alone, by continuing a save made for it.
  Player& Arrive(const Visit& visit, Company company = Company::Alone);
  void Equip(Player& player, const Outfit& outfit);
  int couchPlayers = 2;
  int onlinePlayers = 2;
  void WatchTheGuests();  // from now on, on lines as bad as is asked for
  void Compare(Player& guest);
  Player& JoinEquipped();  // adds an online player, whose hero is like that of the last one
  void Continue();         // closes the window, and takes up the slot again
  void Finish(const Visit& visit, Company company);
  void FinishWithTheMouseAlone(const Visit& visit);  // at uneven pictures
  void FinishInterrupted(const Visit& visit);
  bool walks() const { return m_walks; }   // through a place, with all that was to be done before
  void StartWalking() { m_walks = true; }  // from now on, list, arrow and map have to agree (agreement.h)
  void StopWalking() { m_walks = false; }

  Hands m_hands = Hands::Keyboard;  // of who plays alone, or first on a couch

 private:
  rpg::game::GameVariables& LevelVariables();
  void TakeTheMouse();
  void WakeTheLeader();

  bool m_walks = false;
  bool m_interrupts = false;
  bool m_expectsFriend = false;
};

}  // namespace story

// What every place must stand. Tests whose names begin with "Long" are left to `./check --long`.
#define VISIT_TESTS(Suite, visit)                    \
  TEST_F(Suite, CanBeFinishedAlone) {                \
    Finish(visit, Company::Alone);                   \
  }                                                  \
  TEST_F(Suite, LongCanBeFinishedOnCouch) {          \
    Finish(visit, Company::Couch);                   \
  }                                                  \
  TEST_F(Suite, LongCanBeFinishedOnline) {           \
    Finish(visit, Company::Online);                  \
  }                                                  \
  TEST_F(Suite, LongCanBeFinishedAfterSaveAndLoad) { \
    FinishInterrupted(visit);                        \
  }                                                  \
  TEST_F(Suite, LongCanBeFinishedWithMouseOnly) {    \
    FinishWithTheMouseAlone(visit);                  \
  }
