#pragma once

#include <set>

#include "game/storage/interfaces.h"

// What the saves hold, but the content lacks today: an update was interrupted, a file has a mistake, or the content is
// from another branch. It stays in the saves, and is there again as soon as the content knows it.
namespace App {

std::set<std::string> UnknownIn(std::string_view slotPath);  // ids of items, and of locations that had quests

// Notifies the player and makes a backup, but only once for the same things. `place` stores what has been told.
void WarnOfUnknown(const std::set<std::string>& unknown, rpg::game::IDataProvider& place);

}  // namespace App
