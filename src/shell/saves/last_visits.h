#pragma once

#include <optional>
#include <string_view>

#include "shell/saves/saves.h"

// Slots as they were before strangers could spoil them: before their hero joined somebody else's game, and before the
// first guest came into their own. The newest five are kept. Undoing a visit swaps the slot with what was kept, so that
// this can be undone as well.
namespace App {

enum class Strangers { Hosts, Guests };

struct LastVisit {
  Strangers strangers = Strangers::Hosts;
  GameSaveInfo before;  // of what SwapLastVisit brings back
};

// Keeps the slot as it was last saved. Whoever comes back into the same room is still on the same visit.
void KeepBeforeVisit(int saveIndex, std::string_view room, Strangers strangers);
// The newest visit of a slot that can be undone or, with `undone`, the one that was undone last.
std::optional<LastVisit> GetLastVisit(int saveIndex, bool undone);
void SwapLastVisit(int saveIndex, bool undone);  // also on the disk
void ForgetVisits(int saveIndex);

}  // namespace App
