#include "data/game_item_manager.h"
#include "hero_kit.h"
#include "kit/referee.h"

namespace hero_test {

using RandomPresses = HeroTest;

// The long form:  SECONDS_OF_PLAY=600 SEED=2 test_hero --gtest_filter='RandomPresses*'
TEST_F(RandomPresses, LeaveFourCouchHeroesAbleToWalk) {
  auto setting = [](const char* name, int otherwise) {
    return std::getenv(name) ? std::atoi(std::getenv(name)) : otherwise;
  };
  seed = std::uint32_t(setting("SEED", 1));
  std::vector<Player*> players = PlayOnCouch(Meadow({"c,x,B,t", ",@,k,@,", "b,,d,,w", ",@,a,@~", "T,,,S~~"}), 4);

  const SkillType skills[] = {SkillType::RoundAttack,    SkillType::Speed,         SkillType::Ghosts,
                              SkillType::LightingAttack, SkillType::UnleashHounds, SkillType::Freeze,
                              SkillType::PowerUpHeal};
  const char* things[] = {"item_bomb", "item_defense_barricade", "item_potion_speed", "item_apple"};
  for (std::uint32_t i = 0; i < 4; ++i) {
    Give(*players[i], "weapon_shovel");
    Give(*players[i], things[i], 12);
    Learn(*players[i], skills[(seed + i) % std::size(skills)]);
    players[i]->PressAtRandom(seed * 4 + i);
  }

  kit::Referee referee;
  afterFrame = [&] { referee.Look(players); };

  // Each of these is replaced when it has been beaten.
  std::map<std::string, std::string> foes{
      {"enemy_skeleton", ""}, {"enemy_wolf", ""}, {"enemy_imp", ""}, {"enemy_spitter", ""}};
  const game::Position lair(players[0]->PlaceOf("a"));

  const int seconds = setting("SECONDS_OF_PLAY", 20);
  for (int second = 0; second < seconds; ++second) {
    for (auto& [itemID, loid] : foes)
      if (!GameItemObject::GetByLOID(loid))
        loid = App::game()->AddToLocation(gameitem::GameItemManager::CreateGameItem(itemID), lair, {})->loid();
    for (Player* player : players) {
      State state = StateOf(*player);
      ASSERT_TRUE(state == State::Move || HeroOf(*player).parts().states.stateTime() < 15)
          << rt::EnumName(state) << " after " << second;
      if (state == State::Dead) App::game()->ResurrectHero(player->heroID());
      Vec3 at = player->position();
      ASSERT_TRUE(rt::Bounds::MinMax({1, -1.5f, 1}, {17, 2, 13}).Contains(at))
          << at.x << " " << at.y << " " << at.z << " after " << second;
    }
    Wait(1);
  }

  machine().Picture("end");
  EXPECT_GT(vald::GameTime::gameTime(), seconds * 0.8) << "a window has held the game still";
  for (Player* player : players) player->Rest();
  Wait(0.5f);  // a hero who has just taken hold of a block can't let go of it yet
  for (Player* player : players) {
    if (!player->hero().alive()) continue;
    if (StateOf(*player) == State::PushPull) player->Tap(ControlType::Action);
    player->Steer({1, 0});
    Until(
        "the hero to walk", [&] { return StateOf(*player) == State::Move || !player->hero().alive(); }, 2);
    EXPECT_EQ(App::game()->IsInHand(player->heroID()), HeroOf(*player).isCarrying());
  }
}

}  // namespace hero_test
