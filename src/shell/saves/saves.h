#pragma once

#include <chrono>

#include "shell/saves/save_archive.h"
#include "shell/services/game_version.h"

namespace rpg::gameitem {
class Hero;
}

// The save slots, counted from 0. A slot is used if it holds a hero. Only Save, SaveSocial, DeleteSave and SaveToFile
// write the file: whatever else changes here is written by the next of these.
namespace App {

constexpr std::string_view GAME_SUBPATH = "game", HERO_SUBPATH = "hero", SAVE_INFO_SUBPATH = "info";
constexpr std::string_view SOCIAL_SUBPATH = "account/social", CUSTOM_DATA_SUBPATH = "account/custom/";

struct GameSaveInfo {
  RT_STRUCT(GameSaveInfo)
  using Ticks = std::chrono::duration<std::int64_t, std::ratio<1, 10'000'000>>;
  using Time = std::chrono::sys_time<Ticks>;
  static constexpr Time kTickEpoch = std::chrono::sys_days(std::chrono::year(1) / 1 / 1);

  std::optional<rpg::GameVersion> gameVersion;  // the version that wrote the hero, or that of the last patch
  std::int64_t timeTics = 0;                    // since kTickEpoch
  int heroLevel = 0;
  bool defaultHero = false;        // a placeholder for the slot of a couch game
  std::int64_t takenBackTics = 0;  // when the slot was taken back to this save; 0: never

  Time saveTime() const { return kTickEpoch + Ticks(std::max<std::int64_t>(timeTics, 0)); }
  // Of two saves, as on this device and in a cloud, the one that has changed last counts.
  Time lastChange() const { return std::max(saveTime(), kTickEpoch + Ticks(takenBackTics)); }
};
using IGameSaveInfo = GameSaveInfo;

// --- The running game

int currentSaveIndex();  // -1 without a slot
std::string currentSavePath();
int GetHeroSaveIndex(std::string_view heroID);  // -1 without a slot
void GiveNewID(rpg::gameitem::Hero& hero);      // to a local hero; his slot gets it with the next save
// Saves the local heroes and the master's game: all of them, or none. Doesn't save the running location: while there is
// one, the master calls App::SaveGame.
bool Save();
void SaveRunningGame();     // like Save, but only in memory, and without the achievements
double secondsSinceSave();  // in game time
bool lastSaveFailed();      // then the game is newer in memory than on the disk
inline bool SaveCoop() {
  return Save();
}
void SaveSocial();                                           // only achievements and best scores
void SaveLocationSpecific(std::string_view locationID);      // the HUD's data about that location
std::string LoadLocationState(std::string_view locationID);  // as text, for guests

// --- Slots

std::string GetSavePath(std::string_view saveName);
bool HasHeroSave(int index);
inline bool HasSave(int index) {
  return HasHeroSave(index);
}
bool HasGameSave(int index);
int CorrectSaveIndex(int index);  // -1 becomes the first free slot
// Prepares a slot for a game, and returns its corrected index. Clears the slot if it is free. If a newer version wrote
// it, notifies the player and makes a backup.
int OpenSlot(int index);
std::optional<GameSaveInfo> GetSaveInfo(int index);
std::shared_ptr<rpg::gameitem::Hero> LoadHeroFromSave(int index);
void DeleteSave(int index);

// The entries of a slot. If an older version wrote it, this first runs the save migration (patches/). Null for -1.
std::shared_ptr<rpg::game::IDataProviderExt> CreateSaveProvider(int index);
std::shared_ptr<rpg::game::IDataProvider> GetLocationStateProvider(rpg::game::IDataProviderExt& saveProvider);
std::shared_ptr<rpg::game::IDataProvider> GetQuestStateProvider(rpg::game::IDataProviderExt& saveProvider);
std::shared_ptr<rpg::gameitem::Hero> LoadCreateHero(const rpg::game::IDataProvider& saveProvider);
void SaveHero(const rpg::gameitem::Hero* hero, rpg::game::IDataProvider* saveProvider, bool defaultHero);
void SaveGameInfo(const rpg::GameVersion& version, int heroLevel, rpg::game::IDataProvider& saveProvider,
                  bool defaultHero);

// --- Records of other parts of the code. With an empty name, nothing is loaded or saved.

template <class T>
vald::Loaded<T> LoadCustomData(std::string_view name) {
  return name.empty() ? vald::Loaded<T>() : dataProvider().Load<T>(std::string(CUSTOM_DATA_SUBPATH).append(name));
}
template <class T>
void SaveCustomData(std::string_view name, const T& data) {
  if (!name.empty()) dataProvider().Save(std::string(CUSTOM_DATA_SUBPATH).append(name), data);
}

// The slot of the running game. For guests it is the master's game, even after the connection has ended. Null in
// survival.
std::shared_ptr<rpg::game::IDataProviderExt> currentSave();
template <class T>
vald::Loaded<T> CurrentSave_LoadCustomData(std::string_view path) {
  return path.empty() || !currentSave() ? vald::Loaded<T>() : currentSave()->Load<T>(path);
}
template <class T>
void CurrentSave_SaveCustomData(std::string_view path, const T& data) {
  if (!path.empty() && currentSave()) currentSave()->Save(path, data);
}

}  // namespace App
