// How hard the bosses are for a person's hands, in three manners: with what the place teaches (as its visit fights
// him), stepping out of the rings and striking, or only striking. Each drinks up to six potions.
//   TRIES=3 build/release/test_story --gtest_filter='*Bosses*'               prints the whole table; SEED=5 for others
//   TRIES=3 build/release/test_story --gtest_filter='*Bosses*Sexton_Normal'  a boss at a level
//   COUCH_PLAYERS=4 (or 2) ...                                               in company, until the first of them falls
//
// On Normal it ought to say, for every boss:
//   what the place teaches   40 to 75 s, falls at most one time in three (on Easy never)
//   steps aside and strikes  80 to 110 s
//   only strikes             falls

#include <filesystem>

#include "characters/creatures/enemy_bt.h"
#include "data/game_item_manager.h"
#include "places.h"
#include "runtime/tree/behavior_tree.h"

namespace story {
namespace {

using Difficulty = rpg::game::GameDifficulty;

struct Boss {
  const char* name;
  const Visit* visit;
  const char* loid;
};

enum class Manner { KnowsThePlace, StepsAside, OnlyStrikes };

constexpr int kPotions = 6;

class Bosses : public Party, public testing::WithParamInterface<std::tuple<Boss, Difficulty>> {
 protected:
  Bosses() {
    Prepare([this] {  // after the end of the game before, which saves on its way out
      if (!std::exchange(m_forgets, false)) return;
      for (const auto& file : std::filesystem::directory_iterator(machine().folder())) remove_all(file.path());
    });
  }

  const Boss& boss() const { return std::get<Boss>(GetParam()); }
  Difficulty level() const { return std::get<Difficulty>(GetParam()); }

  // Prints a row, and gives how often the hero fell.
  int Try(Manner manner, int tries) {
    static constexpr const char* kNames[] = {"knows the place", "steps aside", "only strikes"};
    int falls = 0;
    std::string row;
    for (int i = 0; i < tries; ++i) {
      const bool won = Wins(manner);
      falls += !won;
      row += fmt::format(" | {:3.0f} s {} potions, turned at {:.0f} %", m_seconds, m_drunk, 100 * m_turn);
      if (!won) row += fmt::format(", fell, {:.0f} % left", 100 * HealthShareOf(boss().loid));
    }
    fmt::print("{:11} {:6} {:15}{}\n", boss().name, rt::EnumName(level()), kNames[int(manner)], row);
    std::fflush(stdout);
    return falls;
  }

  static int tries() {
    const char* setting = std::getenv("TRIES");
    return setting ? std::atoi(setting) : 0;
  }

 private:
  static std::vector<std::string> LeftAlone() { return {"enemy_pudding"}; }  // a blow at that is what the place teaches

  struct FirstWound {};
  struct Victory {};

  // The rest of the place is played, too: a hero meets the boss with what that has left, but for the potions.
  bool Wins(Manner manner) {
    Begin();
    Player& player = leader();
    afterFrame = [&, manner] {
      if (!Fights()) return;
      if (m_seconds == 0) {
        StockUp();
        if (manner != Manner::KnowsThePlace) throw FirstWound();
      }
      for (Player* each : players)  // the friends only step aside and strike, whatever the visit asks of them
        if (each != &player) each->spared = LeftAlone(), each->sidesteps = true, each->avoided = boss().loid;
      Count();
    };
    try {
      try {
        boss().visit->walk(*this);
        ADD_FAILURE() << "no fight";
      } catch (FirstWound) {
      }
      const bool aside = manner == Manner::StepsAside;
      for (Player* each : players) {
        each->spared = LeftAlone();
        each->stands = !aside;
        each->sidesteps = aside;
        each->avoided = aside ? boss().loid : "";
      }
      afterFrame = [this] { Count(); };
      player.Attack(boss().loid, 400);
    } catch (Victory) {
    } catch (const std::exception&) {
      if (player.hero().alive()) throw;
      return false;
    }
    return true;
  }

  void Begin() {
    afterFrame = nullptr;
    if (!players.empty()) {
      m_forgets = true;
      ++seed;
      Restart(machine());
    }
    difficulty = level();
    Arrive(*boss().visit, std::getenv("COUCH_PLAYERS") ? Company::Couch : Company::Alone);
    for (Player* each : players) {
      each->stands = each->sidesteps = false;
      each->avoided.clear();
      each->overlooks = level() == Difficulty::Hard ? 8 : 4;  // who chooses that has had some practice
    }
    m_seconds = 0;
    m_drunk = 0;
    m_turn = 0;
  }

  void StockUp() {
    for (Player* each : players) {
      auto potion = rpg::gameitem::GameItemManager::CreateGameItem("item_potion_heal");
      if (int missing = kPotions - each->Has("item_potion_heal"); missing > 0)
        App::game()->PutToBackpack(each->heroID(), potion, missing);
      each->hero().SetHealth(float(each->hero().maxHealth()));
    }
    m_potions = Potions();
  }

  int Potions() const {
    int all = 0;
    for (const Player* each : players) all += each->Has("item_potion_heal");
    return all;
  }

  // From the boss's first wound to the end of one of them
  void Count() {
    m_seconds += rt::Clock::current().delta();
    const int potions = Potions();
    m_drunk += std::max(m_potions - potions, 0);
    m_potions = potions;
    if (m_turn == 0 && Turned()) m_turn = HealthShareOf(boss().loid);
    if (leader().hero().alive() && !leader().Alive(boss().loid)) throw Victory();
  }

  bool Turned() const {
    const auto* host = rpg::gameobject::GameItemObject::GetByLOID<rpg::gameobject::Enemy_BT>(boss().loid);
    const rt::BehaviorTree* tree = host ? host->behaviorTree() : nullptr;
    if (!tree) return false;
    for (const char* name : {"turned", "grown"})
      if (auto holds = tree->Find<rt::tree::SharedBool>(name); holds.isBound()) return *holds;
    return false;
  }

  bool Fights() const {
    const Player& player = *players.front();
    if (!player.isPlaying() || !player.hero().alive()) return false;
    return m_seconds > 0 || (player.Alive(boss().loid) && !player.Alive("cage") && HealthShareOf(boss().loid) < 1);
  }

  bool m_forgets = false;
  float m_seconds = 0;
  float m_turn = 0;  // how much he had left when his second half began
  int m_potions = 0, m_drunk = 0;
};

INSTANTIATE_TEST_SUITE_P(
    Each, Bosses,
    testing::Combine(testing::Values(Boss{"TollKeeper", &kTollYard, "keeper"}, Boss{"Bailiff", &kBridge, "bailiff"},
                                     Boss{"Sexton", &kGraveyard, "sexton"}, Boss{"Press", &kMill, "press"},
                                     Boss{"AuntBilge", &kMire, "bilge"}, Boss{"Registrar", &kLabyrinth, "registrar"},
                                     Boss{"FenColossus", &kStoneRing, "Boss"}, Boss{"SpareN", &kSpring, "spare_n"}),
                     testing::Values(Difficulty::Easy, Difficulty::Normal, Difficulty::Hard)),
    [](const auto& row) {
      return fmt::format("{}_{}", std::get<Boss>(row.param).name, rt::EnumName(std::get<Difficulty>(row.param)));
    });

TEST_P(Bosses, LongCanBeBeatenByExpertOnEasyAndNormal) {
  if (!tries()) GTEST_SKIP() << "a trial, run by hand: TRIES=3";
  const int falls = Try(Manner::KnowsThePlace, tries());
  EXPECT_TRUE(falls < tries() || level() == Difficulty::Hard) << "nobody gets past";
}

TEST_P(Bosses, LongFightDodgingPlayerToMeasureDifficulty) {
  if (!tries()) GTEST_SKIP() << "a trial, run by hand: TRIES=3";
  Try(Manner::StepsAside, tries());
}

// With "Attack automatically" on, the hero strikes by itself. That alone must not do, whatever he drinks.
TEST_P(Bosses, LongDefeatPlayerWhoOnlyAttacks) {
  if (!tries() && level() != Difficulty::Normal) GTEST_SKIP() << "a trial, run by hand: TRIES=3";
  const int falls = Try(Manner::OnlyStrikes, std::max(tries(), 1));
  EXPECT_TRUE(falls > 0 || level() != Difficulty::Normal);
}

}  // namespace
}  // namespace story
