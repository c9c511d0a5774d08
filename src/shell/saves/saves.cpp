#include "shell/saves/saves.h"

#include "foundation/game_time.h"
#include "foundation/log.h"
#include "game/game.h"
#include "game/hero/new_heroes.h"
#include "game/identifiers.h"
#include "shell/app_data.h"
#include "shell/assets.h"
#include "shell/saves/patches/save_patcher.h"
#include "shell/saves/save_lock.h"
#include "shell/saves/slot_backups.h"
#include "shell/saves/unknown_things.h"

RT_DESCRIBE(App::GameSaveInfo) {
  type.stored("gameVersion", &GameSaveInfo::gameVersion)
      .stored("timeTics", &GameSaveInfo::timeTics)
      .stored("heroLevel", &GameSaveInfo::heroLevel)
      .stored("defaultHero", &GameSaveInfo::defaultHero)
      .stored("takenBackTics", &GameSaveInfo::takenBackTics, 0);
}

namespace App {

using namespace rpg;
using namespace rpg::game;
using gameitem::Hero;
using vald::LOG;

static std::string SlotPath(int index) {
  return GetSavePath(std::to_string(index));
}

static std::shared_ptr<IDataProviderExt> Slot(int index) {
  return dataProvider().GetSubprovider(SlotPath(index));
}

// --- The running game

int currentSaveIndex() {
  return data().currentSaveIndex;
}

std::string currentSavePath() {
  return SlotPath(currentSaveIndex());
}

static bool playsOwnSlot() {
  return currentSaveIndex() >= 0 && isMaster() && data().slotHoldsGame;
}

std::shared_ptr<IDataProviderExt> currentSave() {
  return playsOwnSlot() ? Slot(currentSaveIndex()) : data().coopDataProvider;
}

int GetHeroSaveIndex(std::string_view heroID) {
  const int* index = data().saveIndexByHero.Get(heroID);
  return index ? *index : -1;
}

void GiveNewID(Hero& hero) {
  const int index = GetHeroSaveIndex(hero.instanceID());
  hero.ReplaseInstanceID(UniqueIDGenerator::GenerateID());
  data().saveIndexByHero[hero.instanceID()] = index;
}

// A copy of the hero whose backpack also has what would otherwise be in no save: the wall or tower that he is about to
// build, and what a guest has dropped if the master doesn't have it yet.
static std::shared_ptr<const Hero> WithUnsavedThings(const Game& game, const std::shared_ptr<Hero>& hero) {
  std::vector<std::pair<std::shared_ptr<gameitem::GameItem>, int>> things;
  if (auto item = data().carriedItem ? data().carriedItem(hero->instanceID()) : nullptr) things.emplace_back(item, 1);
  for (const auto& [loid, drop] : game.unconfirmedDrops()) things.emplace_back(drop.item, drop.amount);
  if (things.empty()) return hero;
  std::shared_ptr<Hero> stored = vald::FromJSON<Hero>(vald::ToJSON(*hero));
  for (const auto& [item, amount] : things)
    if (!stored->PutToBackpack(Hero::BackpackType::Backpack, item, amount)) stored->PutToCampChest(item, amount);
  return stored;
}

// Saves the heroes that are played on this device. Returns whether one of them belongs to the running slot.
static bool SaveLocalHeroes(const Game& game) {
  if (game.currentLocationSurvival() || game.currentLocationCitadel()) return false;
  bool ownHero = false;
  for (const auto& hero : game.localHeroes()) {
    if (!data().saveIndexByHero.contains(hero->instanceID()))
      LOG::Error("App.Save: unable to find save index for hero");
    int index = GetHeroSaveIndex(hero->instanceID());
    if (index < 0) continue;
    SaveHero(WithUnsavedThings(game, hero).get(), CreateSaveProvider(index).get(), false);
    ownHero |= index == currentSaveIndex();
  }
  return ownHero;
}

// For a couch game in which no hero belongs to the game's own slot. Without a hero, that slot would count as free: it
// gets a placeholder.
static void AddCouchPlaceholder(IDataProvider& slot) {
  std::optional<GameSaveInfo> info = GetSaveInfo(currentSaveIndex());
  std::shared_ptr<Hero> hero = LoadCreateHero(slot);
  if (info) return SaveGameInfo(gameVersion(), hero->level(), slot, info->defaultHero);
  GameHelpers::GiveStartItemsToHero(*hero, false);
  SaveHero(hero.get(), &slot, true);
}

void SaveRunningGame() {
  if (!game()) return;
  bool ownHero = SaveLocalHeroes(*game());
  if (!playsOwnSlot()) return;
  auto slot = Slot(currentSaveIndex());
  slot->Save(GAME_SUBPATH, *game());
  if (isCouch() && !ownHero) AddCouchPlaceholder(*slot);
}

bool Save() {
  if (GameHelpers::isGFCitadelDisableSavesOn()) return false;
  try {
    bool whole = zipProvider().RunTransaction([] {
      SaveRunningGame();
      if (data().socialState) dataProvider().Save(SOCIAL_SUBPATH, data().socialState());
    });
    if (whole) {
      const bool saved = SaveToFile();
      if (saved) data().lastSaveTime = vald::GameTime::gameTime();
      data().saveFailed = !saved;
      return saved;
    }
  } catch (...) {
    LOG::Exception("SAVE");
  }
  Notify("save_failed");
  return false;
}

double secondsSinceSave() {
  return vald::GameTime::gameTime() - data().lastSaveTime;
}

bool lastSaveFailed() {
  return data().saveFailed;
}

void SaveSocial() {
  if (GameHelpers::isGFCitadelDisableSavesOn()) return;
  dataProvider().Save(SOCIAL_SUBPATH, data().socialState());
  SaveToFile();
}

std::string LoadLocationState(std::string_view locationID) {
  return GetLocationStateProvider(*Slot(currentSaveIndex()))->LoadString(locationID);
}

// --- Slots

std::string GetSavePath(std::string_view saveName) {
  return fmt::format("saves/{}", saveName);
}

bool HasHeroSave(int index) {
  return Slot(index)->Exist(HERO_SUBPATH);
}

bool HasGameSave(int index) {
  return Slot(index)->Exist(GAME_SUBPATH);
}

int CorrectSaveIndex(int index) {
  if (index != -1) return index;
  do ++index;
  while (HasHeroSave(index));
  return index;
}

static void ClearSlot(int index) {
  dataProvider().DeleteFolder(SlotPath(index));
  DeleteSlotBackups(index);
}

int OpenSlot(int index) {
  index = CorrectSaveIndex(index);
  if (!HasHeroSave(index)) ClearSlot(index);  // removes what a damaged game has left
  std::optional<GameSaveInfo> info = GetSaveInfo(index);
  if (info && info->gameVersion > gameVersion()) OnNewerSlot();
  else if (HasHeroSave(index)) {
    const auto slot = CreateSaveProvider(index);  // upgrades the slot first: older versions had other names for items
    ReportUnknownIDs(FindUnknownIDs(SlotPath(index)), *slot);
  }
  return index;
}

std::optional<GameSaveInfo> GetSaveInfo(int index) {
  return HasHeroSave(index) ? Slot(index)->Load<GameSaveInfo>(SAVE_INFO_SUBPATH) : std::nullopt;
}

std::shared_ptr<Hero> LoadHeroFromSave(int index) {
  return Slot(index)->Load<Hero>(HERO_SUBPATH);
}

void DeleteSave(int index) {
  if (!HasHeroSave(index)) return;
  ClearSlot(index);
  SaveToFile();
}

std::shared_ptr<IDataProviderExt> CreateSaveProvider(int index) {
  if (index == -1) return nullptr;
  auto slot = Slot(index);
  std::optional<GameSaveInfo> info = GetSaveInfo(index);
  if (!info || !patch::SavePatcher::IsPatchNeeded(info->gameVersion)) return slot;
  auto onPatchApplied = [&](const GameVersion& version) {
    SaveGameInfo(version, info->heroLevel, *slot, false);
    SaveToFile();
  };
  patch::SavePatcher::PatchSave({*info->gameVersion, slot, GetLocationStateProvider(*slot), CreateQuestProvider(),
                                 GetQuestStateProvider(*slot), onPatchApplied});
  return slot;
}

std::shared_ptr<IDataProvider> GetLocationStateProvider(IDataProviderExt& saveProvider) {
  return saveProvider.GetSubprovider("locations", MakeEndingAppender(".locationstate"));
}

std::shared_ptr<IDataProvider> GetQuestStateProvider(IDataProviderExt& saveProvider) {
  return saveProvider.GetSubprovider("locations", MakeEndingAppender(".queststate"));
}

std::shared_ptr<Hero> LoadCreateHero(const IDataProvider& saveProvider) {
  constexpr float kNewHeroHealth = 0.7f;
  if (auto stored = saveProvider.Load<Hero>(HERO_SUBPATH)) return stored;
  std::shared_ptr<Hero> hero = GameHelpers::CreateHero(false, false);
  hero->SetHealth(kNewHeroHealth * float(hero->maxHealth()));
  return hero;
}

void SaveHero(const Hero* hero, IDataProvider* saveProvider, bool defaultHero) {
  if (!hero || !saveProvider) return;
  saveProvider->Save(HERO_SUBPATH, *hero);
  SaveGameInfo(gameVersion(), hero->level(), *saveProvider, defaultHero);
}

void SaveGameInfo(const GameVersion& version, int heroLevel, IDataProvider& saveProvider, bool defaultHero) {
  auto now = std::chrono::floor<GameSaveInfo::Ticks>(std::chrono::system_clock::now());
  saveProvider.Save(SAVE_INFO_SUBPATH,
                    GameSaveInfo{version, (now - GameSaveInfo::kTickEpoch).count(), heroLevel, defaultHero});
}

}  // namespace App
