#pragma once

#include <functional>
#include <vector>

#include "shell/saves/saves.h"

// Backups of slots, for players whose game or hero a troublemaker has spoiled: the main menu can take a slot back to
// any of them. They are made while other players take part, in the slot's own game or in one that its hero visits.
namespace App {

// Makes a backup of a slot as it would be after `update`, whose changes to the archive are then undone. Does nothing
// for a free slot.
void BackUpSlot(int saveIndex, const std::function<void()>& update = {});
// Given the times of a slot's backups, returns that of the backup to delete when there are too many: the one whose loss
// leaves the smallest gap. Every newer backup makes a gap count 10 % less, so that old backups get sparse. Since gaps
// count, and not ages, last night's backups are still there today; and a troublemaker who joins again and again pushes
// out the backups that he has caused himself. A gap counts as at most four hours: otherwise, one backup of each evening
// would be kept for good, and none would be left for last night.
GameSaveInfo::Ticks LeastNeededBackup(std::vector<GameSaveInfo::Ticks> times, GameSaveInfo::Ticks now);
GameSaveInfo::Ticks AgeOfNewestBackup(int saveIndex);  // the largest number if there is no backup
// Describes the saves that there are backups of, the newest first, without the one that is in the slot.
std::vector<GameSaveInfo> GetSlotBackups(int saveIndex);
// Takes a slot back to one of its backups, along with the trophies that were won since, and writes the file. Makes a
// backup first, so that this can be undone.
void RestoreSlot(int saveIndex, const GameSaveInfo& copy);
void DeleteSlotBackups(int saveIndex);

// Counts one more step towards the achievement, made in the running game.
void CountAchievementStep(std::string_view achievementID);

}  // namespace App
