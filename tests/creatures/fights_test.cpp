#include "creatures_kit.h"
#include "game/hero/new_heroes.h"

namespace creatures_test {
namespace {

class EachCreature : public CreatureTest, public testing::WithParamInterface<const char*> {};
INSTANTIATE_TEST_SUITE_P(, EachCreature,
                         testing::Values("enemy_wolf", "enemy_skeleton", "enemy_spitter", "enemy_imp", "enemy_nest"),
                         [](const auto& info) { return std::string(info.param); });

TEST_P(EachCreature, HurtsWhoStandsStill) {
  Player& player = Play(Yard(GetParam()));
  player.Until(
      "to be hit", [&] { return Hurt(player); }, 15);
  machine().Picture("hit");
}

TEST_P(EachCreature, IsBeatenWithTheShovelAndLeavesTheLocation) {
  Player& player = Play(Yard(GetParam()));
  GameHelpers::GiveStartItemsToHero(player.hero(), false);
  const int experience = player.hero().levelExperience();
  player.Attack("foe");
  machine().Picture("beaten");
  player.Fight();
  player.Until(
      "the body to go", [] { return !Host() && !App::game()->location()->Exist("foe"); }, 8);
  EXPECT_TRUE(player.hero().level() > 1 || player.hero().levelExperience() > experience);
}

TEST_F(CreatureTest, TheTollKeeperStrikesWhoStandsStill) {
  Player& player = Play(Yard("enemy_toll_keeper"));
  player.Until(
      "to be hit", [&] { return Hurt(player); }, 15);
  machine().Picture("hit");
}

}  // namespace
}  // namespace creatures_test
