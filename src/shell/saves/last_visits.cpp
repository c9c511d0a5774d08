#include "shell/saves/last_visits.h"

#include <map>

#include "foundation/log.h"
#include "game/hero/hero.h"
#include "game/storage/data_provider.h"
#include "runtime/core/archive.h"
#include "shell/app.h"
#include "shell/assets.h"
#include "shell/saves/patches/save_patcher.h"

namespace App {

struct KeptVisit {
  RT_STRUCT(KeptVisit)
  int saveIndex = -1;
  std::string room;
  bool guests = false, undone = false;
  int folder = 0;  // account/visits/<folder> holds the backup of the slot's entries
};

// The record of older versions, which kept only the hero of a slot.
struct OldLastVisit {
  RT_STRUCT(OldLastVisit)
  int saveIndex = -1;
  std::string room, heroID, hero;
  std::optional<GameSaveInfo> info;
};

}  // namespace App

RT_DESCRIBE(App::KeptVisit) {
  type.stored("saveIndex", &KeptVisit::saveIndex)
      .stored("room", &KeptVisit::room)
      .stored("guests", &KeptVisit::guests)
      .stored("undone", &KeptVisit::undone)
      .stored("folder", &KeptVisit::folder);
}

RT_DESCRIBE(App::OldLastVisit) {
  type.stored("saveIndex", &OldLastVisit::saveIndex)
      .stored("room", &OldLastVisit::room)
      .stored("heroID", &OldLastVisit::heroID)
      .stored("hero", &OldLastVisit::hero)
      .stored("info", &OldLastVisit::info);
}

namespace App {

using rpg::game::DataProvider_Zip;

namespace {

constexpr std::string_view kRecord = "last_visits", kOldRecord = "last_visit";
constexpr std::size_t kMost = 5;
constexpr std::size_t kLargestSlot = rt::Archive::kLargest / 16;  // bytes of text: all copies must leave room for saves

using Visits = std::vector<KeptVisit>;  // ordered by when they were made, undone or redone; the latest is last
using Entries = std::map<std::string, std::string, std::less<>>;

std::string SlotOf(const KeptVisit& visit) {
  return GetSavePath(std::to_string(visit.saveIndex));
}

std::string FolderOf(const KeptVisit& visit) {
  return fmt::format("account/visits/{}", visit.folder);
}

Entries EntriesOf(const DataProvider_Zip& archive, const std::string& folder) {
  Entries entries;
  for (const std::string& name : archive.names())
    if (name.starts_with(folder + "/")) entries[name.substr(folder.size() + 1)] = archive.LoadString(name);
  return entries;
}

void Replace(const std::string& folder, const Entries& entries) {
  zipProvider().DeleteFolder(folder);
  for (const auto& [name, text] : entries) zipProvider().SaveString(folder + "/" + name, text);
}

void Save(const Visits& visits) {
  SaveCustomData(kRecord, visits);
}

void Add(Visits& visits, KeptVisit visit, const Entries& entries) {
  if (visits.size() >= kMost) visits.erase(visits.begin());
  while (std::ranges::count(visits, visit.folder, &KeptVisit::folder)) ++visit.folder;
  Replace(FolderOf(visit), entries);
  visits.push_back(std::move(visit));
  Save(visits);
}

void TakeOverOldRecord(Visits& visits) {
  const std::string record = std::string(CUSTOM_DATA_SUBPATH).append(kOldRecord);
  if (!dataProvider().Exist(record)) return;
  const auto old = dataProvider().Load<OldLastVisit>(record);
  dataProvider().Delete(record);
  // A hero that needs a patch doesn't fit into a slot that has been patched.
  const bool fits = old && old->info && !rpg::patch::SavePatcher::IsPatchNeeded(old->info->gameVersion);
  const auto hero = fits ? LoadHeroFromSave(old->saveIndex) : nullptr;
  if (!hero || hero->instanceID() != old->heroID) return;
  const KeptVisit visit{.saveIndex = old->saveIndex, .room = old->room};
  Entries entries = EntriesOf(zipProvider(), SlotOf(visit));
  entries[std::string(HERO_SUBPATH)] = old->hero;
  entries[std::string(SAVE_INFO_SUBPATH)] = serializer()->Serialize(*old->info);
  Add(visits, visit, entries);
}

Visits Load() {
  Visits visits = LoadCustomData<Visits>(kRecord).value_or(Visits());
  TakeOverOldRecord(visits);
  return visits;
}

std::optional<GameSaveInfo> InfoOf(const KeptVisit& visit) {
  const std::string folder = FolderOf(visit) + "/";
  if (!zipProvider().Exist(folder + std::string(HERO_SUBPATH))) return std::nullopt;
  return dataProvider().Load<GameSaveInfo>(folder + std::string(SAVE_INFO_SUBPATH));
}

Visits::iterator Find(Visits& visits, int saveIndex, bool undone) {
  const auto found = std::find_if(visits.rbegin(), visits.rend(), [&](const KeptVisit& visit) {
    return visit.saveIndex == saveIndex && visit.undone == undone && HasHeroSave(saveIndex) && InfoOf(visit);
  });
  return found == visits.rend() ? visits.end() : std::prev(found.base());
}

// Whether the slot has changed in more than its hero, which is all that a visit to another game changes. If so, the
// next visit isn't a part of the last one.
bool HasMoreThanHeroChanged(Entries before, Entries now) {
  for (Entries* entries : {&before, &now})
    for (std::string_view subpath : {HERO_SUBPATH, SAVE_INFO_SUBPATH}) entries->erase(std::string(subpath));
  return before != now;
}

}  // namespace

void KeepBeforeVisit(int saveIndex, std::string_view room, Strangers strangers) {
  Visits visits = Load();
  const KeptVisit visit{.saveIndex = saveIndex, .room = std::string(room), .guests = strangers == Strangers::Guests};
  const auto last =
      std::find_if(visits.rbegin(), visits.rend(), [&](auto& kept) { return kept.saveIndex == saveIndex; });
  // A dishonest host can use the room name of an earlier evening. Undoing his visit must not undo that evening, too.
  const auto info = GetSaveInfo(saveIndex);
  const bool isRecent = info && std::chrono::system_clock::now() - info->saveTime() < std::chrono::hours(1);
  const bool cameBack = last != visits.rend() && !last->undone && last->room == room && (isRecent || visit.guests);
  if (cameBack && visit.guests) return;
  const Entries slot = EntriesOf(*LastSaved(), SlotOf(visit));
  if (!slot.contains(HERO_SUBPATH)) return;  // a new slot needs no backup
  std::size_t size = 0;
  for (const auto& [name, text] : slot) size += text.size();
  if (size > kLargestSlot) return vald::LOG::ErrorF("LastVisits: slot {0} is too large to be kept", saveIndex);
  if (cameBack && !HasMoreThanHeroChanged(EntriesOf(zipProvider(), FolderOf(*last)), slot)) return;
  zipProvider().SaveTogether([&] { Add(visits, visit, slot); });
}

std::optional<LastVisit> GetLastVisit(int saveIndex, bool undone) {
  Visits visits = Load();
  const auto found = Find(visits, saveIndex, undone);
  if (found == visits.end()) return std::nullopt;
  return LastVisit{found->guests ? Strangers::Guests : Strangers::Hosts, *InfoOf(*found)};
}

void SwapLastVisit(int saveIndex, bool undone) {
  Visits visits = Load();
  const auto found = Find(visits, saveIndex, undone);
  if (found == visits.end()) return;
  std::rotate(found, found + 1, visits.end());
  KeptVisit& visit = visits.back();
  visit.undone = !undone;
  const GameSaveInfo info = *InfoOf(visit);
  const Entries slot = EntriesOf(zipProvider(), SlotOf(visit)), kept = EntriesOf(zipProvider(), FolderOf(visit));
  const bool whole = zipProvider().SaveTogether([&] {
    Replace(SlotOf(visit), kept);
    Replace(FolderOf(visit), slot);
    // Gives it today's date: if the saves are in a cloud, too, the newest wins.
    SaveGameInfo(info.gameVersion.value_or(gameVersion()), info.heroLevel,
                 *dataProvider().GetSubprovider(SlotOf(visit)), info.defaultHero);
    Save(visits);
  });
  if (whole) SaveToFile();
  else Notify("save_failed");
}

void ForgetVisits(int saveIndex) {
  Visits visits = Load();
  const auto isOfSlot = [&](const KeptVisit& visit) { return visit.saveIndex == saveIndex; };
  if (std::ranges::none_of(visits, isOfSlot)) return;
  for (const KeptVisit& visit : visits)
    if (isOfSlot(visit)) zipProvider().DeleteFolder(FolderOf(visit));
  std::erase_if(visits, isOfSlot);
  Save(visits);
}

}  // namespace App
