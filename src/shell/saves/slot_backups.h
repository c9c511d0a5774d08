#pragma once

#include <functional>
#include <span>
#include <vector>

#include "shell/saves/saves.h"

// Backups of slots, for players whose game or hero a troublemaker has spoiled: the main menu can take a slot back to
// any of them. They are made while other players take part, in the slot's own game or in one that its hero visits.
namespace App {

// Makes a backup of a slot as it would be after `update`, whose changes to the archive are then undone. Does nothing
// for a free slot.
void BackUpSlot(int saveIndex, const std::function<void()>& update = {});
// Given the times of a slot's backups, the oldest first, returns those of the backups to delete before another is made:
// none while there are fewer than 30, which are enough for five hours. Then the oldest go, but never the first of a
// period. Otherwise a troublemaker could follow the host from room to room, until all backups contain his damage.
// A period's length is the greatest power of two, in minutes, that isn't above the backup's age. The latest backup from
// before some damage is in the same period as the damage, or in the one before, which may be twice as long. So taking a
// slot back loses at most three times the time since the damage was done, however many backups were made later.
std::vector<GameSaveInfo::Ticks> SurplusBackups(std::span<const GameSaveInfo::Ticks> times, GameSaveInfo::Ticks now);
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
