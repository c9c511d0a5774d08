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

// The texts and the pictures of a location.
namespace rpg::GameHelpers {

// Loads the texts of a location's quests and subquests, only once for each language. Without `questSystem`, reads the
// graph from the content.
void LoadQuestLocalization(std::string_view locationID, const questsystem::QuestSystem* questSystem);
// Loads the texts of all locations where somebody has talked to the party or given a task.
void LoadJournalLocalization(const game::Journal& journal);
void OnLanguageChanged();

// The kind of the location's picture: "Camp", "Dungeon", "Forest" ...
std::string_view GetLocationImage(std::string_view locationID);
// The location's own picture; null: use the one of its kind.
rt::Texture* LoadLocationTexture(std::string_view locationID);

}  // namespace rpg::GameHelpers
