#include "shell/saves/story_complete_data.h"

#include "shell/saves/saves.h"

RT_DESCRIBE(App::StoryCompleteData) {
  type.stored("heroes", &StoryCompleteData::heroes).stored("princessSaved", &StoryCompleteData::princessSaved);
}

RT_DESCRIBE_NESTED(App::StoryCompleteData, Hero) {
  type.stored("hat", &Hero::hat)
      .stored("weapon", &Hero::weapon)
      .stored("shield", &Hero::shield)
      .stored("coopIndex", &Hero::coopIndex)
      .stored("customisation", &Hero::customisation)
      .stored("backpackUpgradeIndex", &Hero::backpackUpgradeIndex);
}

namespace App {

std::optional<StoryCompleteData> GetStoryCompleteData(bool gloamfen) {
  return LoadCustomData<StoryCompleteData>(gloamfen ? GF_STORY_COMPLETE_DATA_NAME : STORY_COMPLETE_DATA_NAME);
}

}  // namespace App
