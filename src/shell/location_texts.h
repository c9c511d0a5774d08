#pragma once

#include <string>
#include <string_view>

namespace rpg::questsystem {
class QuestSystem;
}

// The texts and the picture of a location.
namespace rpg::GameHelpers {

// Of its quests and subquests, once for each language. Without a graph, that of the content is read.
void LoadQuestLocalization(std::string_view locationID, const questsystem::QuestSystem* questSystem);
void OnLanguageChanged();

std::string_view GetLocationImage(std::string_view locationID);  // the kind: "Camp", "Dungeon", "Forest" ...

}  // namespace rpg::GameHelpers
