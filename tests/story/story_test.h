#pragma once

#include "game/game.h"
#include "kit/play_test.h"

// The places of the story as somebody plays them who reads the notes and follows the arrow. Each walk begins where the
// heroes arrive and ends before the way out.
class StoryTest : public kit::PlayTest {
 protected:
  using Player = kit::Player;

  static constexpr std::string_view kDitch = "level_tutorial_v2", kCamp = "level_camp", kWoods = "level_woods",
                                    kArchive = "level_random_dungeon", kTollYard = "level_c2_big_gate";

  void LearnInTheDitch(Player& player);
  void MeetTheCamp(Player& player);
  void LightTheBraziers(Player& player);
  void FindTheSecretsOfTheWoods(Player& player);
  void FetchTheHammer(Player& player);
  void ReachTheYard(Player& player);
  void FightWithKegs(Player& player);

  void Wear(Player& player, std::string_view itemID);  // if it is in the backpack
  void PressEach(Player& player, std::initializer_list<std::string_view> paths);
  static void Dig(Player& player, std::string_view loid);
  static void Gather(Player& player);  // what the fights around have left
  static bool IsOpen(std::string_view level) { return App::game()->gameVariables()->IsLevelOpen(level); }

  std::vector<Player*> party;  // its leader first
};
