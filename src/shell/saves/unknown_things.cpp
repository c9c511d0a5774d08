#include "shell/saves/unknown_things.h"

#include "game/storage/unknown_items.h"
#include "quests/quest_system.h"
#include "runtime/core/files.h"
#include "shell/assets.h"
#include "shell/saves/save_archive.h"

namespace App {

using namespace rpg;

std::set<std::string> FindUnknownIDs(std::string_view slotPath) {
  constexpr std::string_view kQuestStateEnding = ".queststate";
  std::set<std::string> unknown;
  for (const std::string& name : zipProvider().names()) {
    if (!name.starts_with(std::string(slotPath) + "/")) continue;
    unknown.merge(game::UnknownItemsIn(zipProvider().LoadString(name)));
    if (!name.ends_with(kQuestStateEnding)) continue;
    const std::string_view location =
        rt::BaseName(name).substr(0, rt::BaseName(name).size() - kQuestStateEnding.size());
    const auto quests = dataProvider().Load<questsystem::QuestSystemState>(name);
    if (quests && !quests->nodeStates.empty() && !CreateQuestProvider()->Exist(location)) unknown.emplace(location);
  }
  return unknown;
}

void ReportUnknownIDs(const std::set<std::string>& unknown, game::IDataProvider& place) {
  constexpr std::string_view kReportedIDs = "unknown_items";
  const auto reported = place.Load<std::vector<std::string>>(kReportedIDs).value_or(std::vector<std::string>());
  if (std::ranges::equal(unknown, reported)) return;
  if (!std::ranges::includes(reported, unknown)) OnUnknownItems();
  place.Save(kReportedIDs, std::vector<std::string>(unknown.begin(), unknown.end()));
}

}  // namespace App
