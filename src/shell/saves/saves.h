#pragma once

#include <chrono>

#include "shell/saves/save_archive.h"
#include "shell/services/game_version.h"

namespace rpg::gameitem {
class Hero;
}

// The save slots, counted from 0; one is used when it holds a hero. Only Save, SaveSocial, DeleteSave and SaveToFile
// reach the disk: what else is written here goes with the next of them.
namespace App {

constexpr std::string_view GAME_SUBPATH = "game", HERO_SUBPATH = "hero", SAVE_INFO_SUBPATH = "info";
constexpr std::string_view SOCIAL_SUBPATH = "account/social", CUSTOM_DATA_SUBPATH = "account/custom/";

struct GameSaveInfo {
  RT_STRUCT(GameSaveInfo)
  using Ticks = std::chrono::duration<std::int64_t, std::ratio<1, 10'000'000>>;
  using Time = std::chrono::sys_time<Ticks>;
  static constexpr Time kFirstDay = std::chrono::sys_days(std::chrono::year(1) / 1 / 1);

  std::optional<rpg::GameVersion> gameVersion;  // that wrote the hero, or of the last patch
  std::int64_t timeTics = 0;                    // since kFirstDay
  int heroLevel = 0;
  bool defaultHero = false;  // made only to hold the slot of a couch game

  Time saveTime() const { return kFirstDay + Ticks(std::max<std::int64_t>(timeTics, 0)); }
};
using IGameSaveInfo = GameSaveInfo;

// --- The running game

int currentSaveIndex();  // -1: it has no slot
std::string currentSavePath();
int GetHeroSaveIndex(std::string_view heroID);  // or -1
bool Save();                                    // the local heroes and the master's game: all of them, or none
double secondsSinceSave();                      // of play
inline bool SaveCoop() {
  return Save();
}
void SaveSocial();                                           // achievements and best scores alone
void SaveLocationSpecific(std::string_view locationID);      // what the HUD keeps of it
std::string LoadLocationState(std::string_view locationID);  // as text, for who joins

// --- Slots

std::string GetSavePath(std::string_view saveName);
bool HasHeroSave(int index);
inline bool HasSave(int index) {
  return HasHeroSave(index);
}
bool HasGameSave(int index);
int CorrectSaveIndex(int index);  // -1 becomes the first slot that is not used
int OpenSlot(int index);  // corrected, to be played: empty when it is free; and a later version's is told and kept
std::optional<GameSaveInfo> GetSaveInfo(int index);
std::shared_ptr<rpg::gameitem::Hero> LoadHeroFromSave(int index);
void DeleteSave(int index);

// The entries of a slot, which is first upgraded when an older version wrote it. None for -1.
std::shared_ptr<rpg::game::IDataProviderExt> CreateSaveProvider(int index);
std::shared_ptr<rpg::game::IDataProvider> GetLocationStateProvider(rpg::game::IDataProviderExt& saveProvider);
std::shared_ptr<rpg::game::IDataProvider> GetQuestStateProvider(rpg::game::IDataProviderExt& saveProvider);
std::shared_ptr<rpg::gameitem::Hero> LoadCreateHero(const rpg::game::IDataProvider& saveProvider);
void SaveHero(const rpg::gameitem::Hero* hero, rpg::game::IDataProvider* saveProvider, bool defaultHero);
void SaveGameInfo(const rpg::GameVersion& version, int heroLevel, rpg::game::IDataProvider& saveProvider,
                  bool defaultHero);

// --- Records of other rooms. An empty name loads none and saves nothing.

template <class T>
vald::Loaded<T> LoadCustomData(std::string_view name) {
  return name.empty() ? vald::Loaded<T>() : dataProvider().Load<T>(std::string(CUSTOM_DATA_SUBPATH).append(name));
}
template <class T>
void SaveCustomData(std::string_view name, const T& data) {
  if (!name.empty()) dataProvider().Save(std::string(CUSTOM_DATA_SUBPATH).append(name), data);
}

// The running slot; for who has joined, the master's game, also after the connection has gone. None in survival.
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
