// How hard the bosses are for a person's hands. It prints a table:
//   TRIES=3 build/release/test_story --gtest_filter='*Bosses*'          so many fights each; SEED=5 for others

#include <filesystem>

#include "places.h"
#include "runtime/scene/world.h"

namespace story {
namespace {

using Difficulty = rpg::game::GameDifficulty;

struct Boss {
  const char* name;
  const Visit* visit;
  const char* loid;
};

class Bosses : public Party, public testing::WithParamInterface<Boss> {
 protected:
  Bosses() {
    Prepare([this] {  // after the end of the game before, which saves on its way out
      if (!std::exchange(m_forgets, false)) return;
      for (const auto& file : std::filesystem::directory_iterator(machine().folder())) remove_all(file.path());
    });
  }

  // The rest of the place is played, too: a hero meets the boss with what that has left.
  // Who only strikes neither steps aside nor drinks, from the boss's first wound on.
  bool Wins(Difficulty level, bool onlyStrikes = false) {
    if (!players.empty()) {
      m_forgets = true;
      ++seed;
      Restart(machine());
    }
    difficulty = level;
    m_onlyStrikes = onlyStrikes;
    Arrive(*GetParam().visit);
    seconds = 0;
    rt::World::current().Join(rt::World::Stage::EndOfFrame, [this] {
      if (!Fights()) return;
      seconds += rt::Clock::current().delta();
      if (m_onlyStrikes) leader().stands = true, leader().drinks = false;
    });
    try {
      GetParam().visit->walk(*this);
      return true;
    } catch (const std::exception& error) {
      if (leader().hero().alive()) throw;
      return false;
    }
  }

  float seconds = 0;  // from the boss's first wound to the end of one of them

 private:
  bool m_onlyStrikes = false, m_forgets = false;

  bool Fights() {
    if (!leader().playing() || !leader().hero().alive() || !leader().Alive(GetParam().loid)) return false;
    return seconds > 0 || HealthShareOf(GetParam().loid) < 1;
  }
};

INSTANTIATE_TEST_SUITE_P(Each, Bosses,
                         testing::Values(Boss{"TollKeeper", &kTollYard, "keeper"}, Boss{"Bailiff", &kBridge, "bailiff"},
                                         Boss{"Sexton", &kGraveyard, "sexton"}, Boss{"Press", &kMill, "press"},
                                         Boss{"AuntBilge", &kMire, "bilge"},
                                         Boss{"Registrar", &kLabyrinth, "registrar"},
                                         Boss{"FenColossus", &kStoneRing, "Boss"}, Boss{"SpareN", &kSpring, "spare_n"}),
                         [](const auto& row) { return row.param.name; });

TEST_P(Bosses, LongFallsAndTimes) {
  const char* setting = std::getenv("TRIES");
  if (!setting) GTEST_SKIP() << "a trial, run by hand: TRIES=3";
  const int tries = std::atoi(setting);
  for (Difficulty level : {Difficulty::Easy, Difficulty::Normal, Difficulty::Hard}) {
    int falls = 0;
    std::string times;
    for (int i = 0; i < tries; ++i) {
      const bool won = Wins(level);
      falls += !won;
      times += fmt::format(" {:3.0f} s{}", seconds, won ? " " : "!");
    }
    fmt::print("{:12} {:6} fell in {} of {}:{}\n", GetParam().name, rt::EnumName(level), falls, tries, times);
    EXPECT_TRUE(falls < tries || level == Difficulty::Hard) << "nobody gets past";
  }
}

// With "Attack automatically" on, the hero strikes by itself. That alone must not do.
TEST_P(Bosses, LongWhoOnlyStrikesFalls) {
  EXPECT_FALSE(Wins(Difficulty::Normal, true));
  fmt::print("{:12} Normal, only striking: {:3.0f} s\n", GetParam().name, seconds);
}

}  // namespace
}  // namespace story
