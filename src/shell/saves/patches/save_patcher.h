#pragma once

#include "game/storage/interfaces.h"
#include "shell/services/game_version.h"

// Upgrades of the slots that older versions wrote.
namespace rpg::patch {

// One slot. A patch sees nothing else of the saves.
struct Params {
  GameVersion gameVersion;  // that wrote it
  std::shared_ptr<game::IDataProvider> saveProvider;
  // By location id
  std::shared_ptr<game::IDataProvider> locationStateProvider;
  std::shared_ptr<game::IDataReader> questProvider;
  std::shared_ptr<game::IDataProvider> questStateProvider;

  std::function<void(const GameVersion& version)> onPatchApplied;
};

class IPatch {
 public:
  const GameVersion gameVersion;  // of the slot afterwards

  explicit IPatch(std::string_view version) : gameVersion(version) {}
  virtual ~IPatch() = default;
  virtual bool NeedPatch(const GameVersion& gv) const { return gv < gameVersion; }
  // False when there was nothing to repair: the slot keeps its version then, and is looked at again the next time.
  virtual bool PatchSave(const Params& param) const = 0;
};

class SavePatcher {
 public:
  static bool IsPatchNeeded(const std::optional<GameVersion>& gameVersion);  // never for none
  static void PatchSave(const Params& param);  // all that are needed, the oldest first; one that fails is logged
};

}  // namespace rpg::patch
