// How hard the bosses are for a person's hands. It prints a table:
//   TRIES=3 build/release/test_story --gtest_filter='*Bosses*'          so many fights each; SEED=5 for others

#include <filesystem>

#include "data/game_item_manager.h"
#include "places.h"
#include "runtime/scene/world.h"
#include "engine/effects/auto_effect.h"
#include "characters/creatures/creature_host.h"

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
  bool Wins(Difficulty level) {
    Begin(level);
    afterFrame = [this] {
      if (Fights()) seconds += rt::Clock::current().delta();
      DEBUGHITS();
    };
    return Survives([this] { GetParam().visit->walk(*this); });
  }

  // From the boss's first wound on the hero knows no tricks: he strikes, and drinks so many potions, whatever the way has
  // cost him. He may step out of the rings.
  bool WinsByStriking(Difficulty level, int potions, bool stepsAside = false) {
    struct FirstWound {};
    Begin(level);
    afterFrame = [this] {
      if (Fights() && !leader().Alive("cage")) throw FirstWound();
    };
    try {
      GetParam().visit->walk(*this);
      ADD_FAILURE() << "no fight";
    } catch (FirstWound) {
    }
    afterFrame = [this] { seconds += rt::Clock::current().delta(); DEBUGHITS(); };
    Player& player = leader();
    auto potion = rpg::gameitem::GameItemManager::CreateGameItem("item_potion_heal");
    if (int missing = potions - player.Has("item_potion_heal"); missing > 0)
      App::game()->PutToBackpack(player.heroID(), potion, missing);
    player.hero().SetHealth(float(player.hero().maxHealth()));
    player.spared.clear();
    player.stands = !stepsAside;
    player.sidesteps = stepsAside;
    player.shunned = stepsAside ? GetParam().loid : "";
    return Survives([&] { player.Attack(GetParam().loid, 400); });
  }

  float m_before = 0, m_boss = 1;
  void DEBUGHITS() {
    if (!std::getenv("HITS") || !leader().playing()) return;
    const float now = leader().hero().health();
    if (now < m_before - 0.5f || HealthShareOf(GetParam().loid) < m_boss - 0.02f) {
      std::string near;
      for (auto* one : rt::World::current().All<AutoEffect>())
        if (Distance(one->object().transform().position(), leader().position()) < 3) near += " " + one->object().name();
      for (auto* one : rt::World::current().All<rpg::gameobject::CreatureHost>())
        if (Distance(one->object().transform().position(), leader().position()) < 3) near += " " + one->object().name();
      if (seconds > 0) fmt::print("  {:5.1f} s  health {:4.0f} ({:+.0f}) boss {:.2f}{} potions {} | {}\n", seconds, now, now - m_before,
                 HealthShareOf(GetParam().loid), Reels(GetParam().loid) ? " reels" : "", leader().Has("item_potion_heal"), near);
      m_boss = HealthShareOf(GetParam().loid);
    }
    m_before = now;
  }
  float seconds = 0;  // from the boss's first wound to the end of one of them

 private:
  void Begin(Difficulty level) {
    afterFrame = nullptr;
    if (!players.empty()) {
      m_forgets = true;
      ++seed;
      Restart(machine());
    }
    difficulty = level;
    Arrive(*GetParam().visit);
    leader().overlooks = level == Difficulty::Hard ? 8 : 4;  // who chooses that has had some practice
    seconds = 0;
  }

  bool Survives(const std::function<void()>& fight) {
    try {
      fight();
      return true;
    } catch (const std::exception& error) {
      if (leader().hero().alive()) throw;
      return false;
    }
  }

  bool m_forgets = false;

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

// With "Attack automatically" on, the hero strikes by itself. That alone must not do, whatever he drinks. Who steps out
// of the rings as well gets through, but it takes him long.
TEST_P(Bosses, LongWhoOnlyStrikesAndDrinksFalls) {
  const bool won = WinsByStriking(Difficulty::Normal, 9);
  fmt::print("{:12} Normal, only striking: {} after {:3.0f} s, {:3.0f} % of the boss left\n", GetParam().name,
             won ? "won" : "fell", seconds, 100 * HealthShareOf(GetParam().loid));
  EXPECT_FALSE(won);
}

TEST_P(Bosses, LongWhoStepsAsideGetsThrough) {
  const char* setting = std::getenv("TRIES");
  if (!setting) GTEST_SKIP() << "a trial, run by hand: TRIES=3";
  for (int i = 0; i < std::atoi(setting); ++i) {
    const bool won = WinsByStriking(Difficulty::Normal, 6, true);
    fmt::print("{:12} Normal, no tricks: {} after {:3.0f} s, {:3.0f} % of the boss left, {} potions\n", GetParam().name,
               won ? "won" : "fell", seconds, 100 * HealthShareOf(GetParam().loid), leader().Has("item_potion_heal"));
  }
}

}  // namespace
}  // namespace story
