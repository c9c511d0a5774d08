#pragma once

// Save migration: the repairs of slots that older versions wrote.

#include "shell/saves/patches/save_patcher.h"

namespace rpg::patch {

// clang-format off
#define PATCH(Name, version, ...)                       \
  struct Name : IPatch {                                \
    Name() : IPatch(version) {}                         \
    bool PatchSave(const Params& param) const override; \
    __VA_ARGS__                                         \
  };

// The save migrations, each with what is true afterwards
PATCH(Patch_0_9_11, "0.9.11")  // the column in the camp's graveyard is there
PATCH(Patch_0_9_12, "0.9.12",  // the hero has the smith's hammer if he has won it
      bool NeedPatch(const GameVersion& gv) const override { return gv >= GameVersion("0.9.10") && gv < gameVersion; })
PATCH(Patch_0_9_14, "0.9.14")  // the journal contains the dialogues from before there was a journal
PATCH(Patch_0_9_18, "0.9.18")  // the game, not the location, stores the arrival and the save position
PATCH(Patch_0_9_31, "0.9.31")  // equipment that a hero wears is no longer in his backpack
PATCH(Patch_0_9_80, "0.9.80")  // if the bald skull level is open, so is the big gate
PATCH(Patch_0_9_83, "0.9.83")  // if the fourth dungeon is open, so is the big gate
PATCH(Patch_0_9_84, "0.9.84")  // the butcher's quest has its flags
PATCH(Patch_0_9_85, "0.9.85")  // the bandit boss's quest goes on
PATCH(Patch_0_9_86, "0.9.86")  // the first dungeon of chapter 2 is generated anew
PATCH(Patch_0_9_90, "0.9.90")  // the warrior on the road opens the swamp
PATCH(Patch_0_9_95, "0.9.95")  // the tavern's dealer is there, and the thief's quest has its flag
PATCH(Patch_1_0_8, "1.0.8")    // dialogues that were caught in a loop start again
PATCH(Patch_1_0_11, "1.0.11",  // the choice in the last dungeon can be made
      bool NeedPatch(const GameVersion& gv) const override { return gv == GameVersion("1.0.10"); })
PATCH(Patch_1_0_15, "1.0.15")  // the tavern opens the swamp, too
#undef PATCH
// clang-format on

}  // namespace rpg::patch
