#pragma once

#include "game/storage/interfaces.h"
#include "shell/services/game_version.h"

// Save migration: upgrades the slots that older versions wrote.
namespace rpg::patch {

// One slot: all of the saves that a patch can reach.
struct Params {
  GameVersion gameVersion;  // the version that wrote the slot
  std::shared_ptr<game::IDataProvider> saveProvider;
  // By location id
  std::shared_ptr<game::IDataProvider> locationStateProvider;
  std::shared_ptr<game::IDataReader> questProvider;
  std::shared_ptr<game::IDataProvider> questStateProvider;

  std::function<void(const GameVersion& version)> onPatchApplied;
};

class IPatch {
 public:
  const GameVersion gameVersion;  // the slot's version after the patch

  explicit IPatch(std::string_view version) : gameVersion(version) {}
  virtual ~IPatch() = default;
  virtual bool NeedPatch(const GameVersion& gv) const { return gv < gameVersion; }
  // False when there was nothing to repair: the slot keeps its version then, and is looked at again the next time.
  virtual bool PatchSave(const Params& param) const = 0;
};

class SavePatcher {
 public:
  static bool IsPatchNeeded(const std::optional<GameVersion>& gameVersion);  // false without a version
  // Runs all patches that are needed, the oldest first. If one fails, that is logged, and the others still run.
  static void PatchSave(const Params& param);
};

}  // namespace rpg::patch
