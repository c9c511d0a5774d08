#include "shell/saves/patches/save_patcher.h"

#include <algorithm>

#include "foundation/log.h"
#include "shell/saves/patches/patches.h"

namespace rpg::patch {

template <class Patch>
static const Patch kPatchInstance;

static const IPatch* const kPatches[] = {
    &kPatchInstance<Patch_0_9_11>, &kPatchInstance<Patch_0_9_12>, &kPatchInstance<Patch_0_9_14>,
    &kPatchInstance<Patch_0_9_18>, &kPatchInstance<Patch_0_9_31>, &kPatchInstance<Patch_0_9_80>,
    &kPatchInstance<Patch_0_9_83>, &kPatchInstance<Patch_0_9_84>, &kPatchInstance<Patch_0_9_85>,
    &kPatchInstance<Patch_0_9_86>, &kPatchInstance<Patch_0_9_90>, &kPatchInstance<Patch_0_9_95>,
    &kPatchInstance<Patch_1_0_8>,  &kPatchInstance<Patch_1_0_11>, &kPatchInstance<Patch_1_0_15>,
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
