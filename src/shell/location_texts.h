#pragma once

#include <string>
#include <string_view>

namespace rt {
class Texture;
}
namespace rpg::game {
class Journal;
}
namespace rpg::questsystem {
class QuestSystem;
}

// The texts and the picture of a location.
namespace rpg::GameHelpers {

// Of its quests and subquests, once for each language. Without a graph, that of the content is read.
void LoadQuestLocalization(std::string_view locationID, const questsystem::QuestSystem* questSystem);
void LoadJournalLocalization(const game::Journal& journal);  // of all locations where something was said or given
void OnLanguageChanged();

std::string_view GetLocationImage(std::string_view locationID);  // the kind: "Camp", "Dungeon", "Forest" ...
rt::Texture* GetLocationPicture(std::string_view locationID);    // its own, or none: then that of its kind serves

}  // namespace rpg::GameHelpers
