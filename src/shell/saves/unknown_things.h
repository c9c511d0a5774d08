#pragma once

#include <set>

#include "game/storage/interfaces.h"

// Things that are in the saves but not in today's content: an update was interrupted, a file has a mistake, or the
// content is from another branch. They stay saved, and are back in the game as soon as the content has them again.
namespace App {

std::set<std::string> FindUnknownIDs(std::string_view slotPath);  // ids of items, and of locations that had quests

// Notifies the player and makes a backup, unless he has been told of all these ids already. `place` stores the ids that
// he was told of.
void ReportUnknownIDs(const std::set<std::string>& unknown, rpg::game::IDataProvider& place);

}  // namespace App
