#include "shell/saves/story_complete_data.h"

#include "game/game.h"
#include "net/coop.h"
#include "shell/app.h"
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

static std::string_view EntryNameOf(bool gloamfen) {
  return gloamfen ? GF_STORY_COMPLETE_DATA_NAME : STORY_COMPLETE_DATA_NAME;
}

std::optional<StoryCompleteData> GetStoryCompleteData(bool gloamfen) {
  return LoadCustomData<StoryCompleteData>(EntryNameOf(gloamfen));
}

void SaveStoryCompleteData(bool princessProtected, bool gloamfen) {
  if (!game()) return;
  auto idOf = [](const auto& item) { return item ? std::string(item->itemID()) : std::string(); };
  StoryCompleteData story{.princessSaved = princessProtected};
  for (const auto& hero : game()->heroes()) {
    const rpg::Coop::IPlayer* player = coop() ? coop()->GetPlayer(hero->instanceID()) : nullptr;
    story.heroes.push_back({idOf(hero->equippedHat()), idOf(hero->weapon()), idOf(hero->equippedShield()),
                            player ? player->coopID : 0, hero->customisation,
                            hero->backpackGameItem()->upgradeIndex()});
  }
  if (!GetStoryCompleteData(gloamfen)) SaveCustomData(EntryNameOf(gloamfen), story);
  // Stores the story in the slot, too: a player who takes the slot back loses only the slot's own trophy.
  if (currentSave() && !currentSave()->Exist(EntryNameOf(gloamfen))) currentSave()->Save(EntryNameOf(gloamfen), story);
  SaveToFile();
}

}  // namespace App
