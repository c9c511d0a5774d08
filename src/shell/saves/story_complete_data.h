#pragma once

#include "game/hero/hero.h"

namespace App {

constexpr std::string_view STORY_COMPLETE_DATA_NAME = "story_complete_data";
constexpr std::string_view GF_STORY_COMPLETE_DATA_NAME = "story_complete_data_gf";

// The heroes who first completed a story, and how they looked. The trophy in the main menu replays the ending with
// them.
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
// Also writes the file. Only the first call for each story counts, both for the account and for a slot.
void SaveStoryCompleteData(bool princessProtected, bool gloamfen);

}  // namespace App
