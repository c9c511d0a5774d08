#pragma once

#include <optional>
#include <string_view>

#include "shell/saves/saves.h"

// Backups of slots, from before strangers could spoil them: before the slot's hero joined somebody else's game, or
// before the first guest joined the slot's own game. The latest five are kept. Undoing a visit swaps the slot with its
// backup, so that the undo can be undone as well.
namespace App {

enum class Strangers { Hosts, Guests };

struct LastVisit {
  Strangers strangers = Strangers::Hosts;
  GameSaveInfo before;  // describes the save that SwapLastVisit would bring back
};

// Makes a backup of the slot as it was last saved, once for each room. If the hero visits the same room again, there is
// a new backup only if he was away for an hour, or if the slot's own game has been played in between. For guests, there
// is at most one an hour. `room` must be an id that no stranger's room can have, so a room's name won't do for hosts.
void KeepBeforeVisit(int saveIndex, std::string_view room, Strangers strangers);
// The newest visit of a slot that can be undone or, with `undone`, the one that was undone last.
std::optional<LastVisit> GetLastVisit(int saveIndex, bool undone);
// Also swaps the trophies that were won with the slot, and writes the file.
void SwapLastVisit(int saveIndex, bool undone);
void CountForSlot(std::string_view achievementID);  // one more step, made in the running game
void ForgetVisits(int saveIndex);

}  // namespace App
