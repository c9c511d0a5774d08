#pragma once

#include <functional>
#include <span>
#include <vector>

#include "shell/saves/saves.h"

// Copies of slots, for players whose game or hero a stranger has spoiled: the main menu can take a slot back to any of
// them. They are made while others take part, in the slot's own game or in one that its hero visits. The clock alone
// decides which of them stay, since strangers could make use of any other rule.
namespace App {

// Copies a slot as it would be after `update`, whose changes to the archive are taken back. Does nothing for a free
// slot.
void CopySlot(int saveIndex, const std::function<void()>& update = {});
// Which of these copies of a slot are dropped, given their times from the oldest on. The past is divided into periods,
// each about as long as it is ago, and the first copy of each stays. So whoever takes a slot back loses at most three
// times as much as has happened since the harm, and no number of later copies can change that.
std::vector<GameSaveInfo::Ticks> UnneededCopies(std::span<const GameSaveInfo::Ticks> times, GameSaveInfo::Ticks now);
GameSaveInfo::Ticks AgeOfNewestCopy(int saveIndex);  // without a copy: the largest number
// Describes all copies but the one that the slot is the same as. The newest comes first.
std::vector<GameSaveInfo> GetSlotCopies(int saveIndex);
// Takes a slot back to one of its copies, along with the trophies that were won since, and writes the file. Copies the
// slot first, so that this can be undone.
void TakeSlotBack(int saveIndex, const GameSaveInfo& copy);
void ForgetSlotCopies(int saveIndex);

void CountForSlot(std::string_view achievementID);  // one more step, made in the running game

}  // namespace App
