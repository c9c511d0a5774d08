#include "shell/saves/patches/save_patcher.h"

#include <algorithm>

#include "foundation/log.h"
#include "shell/saves/patches/patches.h"

namespace rpg::patch {

template <class Patch>
static const Patch kThe;

static const IPatch* const kPatches[] = {
    &kThe<Patch_0_9_11>, &kThe<Patch_0_9_12>, &kThe<Patch_0_9_14>, &kThe<Patch_0_9_18>, &kThe<Patch_0_9_31>,
    &kThe<Patch_0_9_80>, &kThe<Patch_0_9_83>, &kThe<Patch_0_9_84>, &kThe<Patch_0_9_85>, &kThe<Patch_0_9_86>,
    &kThe<Patch_0_9_90>, &kThe<Patch_0_9_95>, &kThe<Patch_1_0_8>,  &kThe<Patch_1_0_11>, &kThe<Patch_1_0_15>,
};

bool SavePatcher::IsPatchNeeded(const std::optional<GameVersion>& gameVersion) {
  return gameVersion && std::ranges::any_of(kPatches, [&](auto* patch) { return patch->NeedPatch(*gameVersion); });
}

void SavePatcher::PatchSave(const Params& param) {
  GameVersion version = param.gameVersion;
  for (const IPatch* patch : kPatches) {
    try {
      if (!patch->NeedPatch(version) || !patch->PatchSave(param)) continue;
      version = patch->gameVersion;
      param.onPatchApplied(version);
    } catch (...) {
      // goes on with the next patch: once the slot is saved with today's version, the others would never run
      vald::LOG::Exception("save patch");
    }
  }
}

}  // namespace rpg::patch
