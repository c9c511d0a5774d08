#pragma once

#include "game/hero/hero.h"

namespace App {

constexpr std::string_view STORY_COMPLETE_DATA_NAME = "story_complete_data";
constexpr std::string_view GF_STORY_COMPLETE_DATA_NAME = "story_complete_data_gf";

// Who first ended a story, and how they looked: the trophy in the main menu plays the ending with them again.
struct StoryCompleteData {
  RT_STRUCT(StoryCompleteData)
  struct Hero {
    RT_STRUCT(Hero)
    std::string hat, weapon, shield;  // item ids
    int coopIndex = 0;
    rpg::gameitem::Hero::Customisation customisation;
    int backpackUpgradeIndex = 0;
  };
  std::vector<Hero> heroes;
  bool princessSaved = false;
};

std::optional<StoryCompleteData> GetStoryCompleteData(bool gloamfen);
void SaveStoryCompleteData(bool princessProtected, bool gloamfen);  // onto the disk; only the first time counts

}  // namespace App
