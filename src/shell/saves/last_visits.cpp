#include "shell/saves/last_visits.h"

#include <map>

#include "foundation/log.h"
#include "game/hero/hero.h"
#include "game/storage/data_provider.h"
#include "runtime/core/archive.h"
#include "shell/app_data.h"
#include "shell/assets.h"
#include "shell/saves/patches/save_patcher.h"
#include "shell/saves/story_complete_data.h"

namespace App {

struct KeptVisit {
  RT_STRUCT(KeptVisit)
  int saveIndex = -1;
  std::string room;
  bool guests = false, undone = false;
  int folder = 0;         // account/visits/<folder> holds the backup of the slot's entries
  std::int64_t time = 0;  // when it was made, in seconds since 1970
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
      .stored("folder", &KeptVisit::folder)
      .stored("time", &KeptVisit::time);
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
constexpr std::string_view kSteps = "achievements";  // this entry of a slot holds the steps that were made in its game
constexpr std::size_t kMost = 5;
constexpr std::size_t kLargestSlot = rt::Archive::kLargest / 16;  // bytes of text: all copies must leave room for saves

using Visits = std::vector<KeptVisit>;  // ordered by when they were made, undone or redone; the latest is last
using Entries = std::map<std::string, std::string, std::less<>>;
using Steps = rt::OrderedMap<std::string, double>;  // by the achievement's id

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

// Whether the slot has changed in more than its hero and its achievements, which are all that a visit to another game
// changes. If so, the next visit isn't a part of the last one.
bool HasMoreThanHeroChanged(Entries before, Entries now) {
  for (Entries* entries : {&before, &now})
    for (std::string_view subpath : {HERO_SUBPATH, SAVE_INFO_SUBPATH, kSteps}) entries->erase(std::string(subpath));
  return before != now;
}

Steps StepsIn(const std::string& folder) {
  return dataProvider().Load<Steps>(fmt::format("{}/{}", folder, kSteps)).value_or(Steps());
}

}  // namespace

void CountForSlot(std::string_view achievementID) {
  if (currentSaveIndex() < 0) return;
  Steps steps = StepsIn(currentSavePath());
  ++steps[achievementID];
  dataProvider().Save(fmt::format("{}/{}", currentSavePath(), kSteps), steps);
}

void KeepBeforeVisit(int saveIndex, std::string_view room, Strangers strangers) {
  Visits visits = Load();
  const auto now = std::chrono::system_clock::now();
  const KeptVisit visit{.saveIndex = saveIndex,
                        .room = std::string(room),
                        .guests = strangers == Strangers::Guests,
                        .time = std::chrono::floor<std::chrono::seconds>(now).time_since_epoch().count()};
  const auto last =
      std::find_if(visits.rbegin(), visits.rend(), [&](auto& kept) { return kept.saveIndex == saveIndex; });
  // A room may stay open for days. Undoing one evening must not undo the one before, too.
  const auto info = GetSaveInfo(saveIndex);
  constexpr auto kHour = std::chrono::hours(1);
  const bool isRecent = info && now - info->saveTime() < kHour;
  const bool isSameKind = last != visits.rend() && !last->undone && last->guests == visit.guests;
  // A stranger can follow the host into one new room after the other: the copies of that hour would be spoilt ones.
  const bool followed = isSameKind && std::chrono::seconds(std::abs(visit.time - last->time)) < kHour;
  if (visit.guests && isSameKind && (last->room == room || followed)) return;
  const bool cameBack = isSameKind && last->room == room && isRecent;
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
    for (std::string_view story : {STORY_COMPLETE_DATA_NAME, GF_STORY_COMPLETE_DATA_NAME}) {
      const std::string record = std::string(CUSTOM_DATA_SUBPATH).append(story);
      if (slot.contains(story)) dataProvider().Delete(record);
      if (const auto ended = kept.find(story); ended != kept.end()) zipProvider().SaveString(record, ended->second);
    }
    // Gives it today's date: if the saves are in a cloud, too, the newest wins.
    SaveGameInfo(info.gameVersion.value_or(gameVersion()), info.heroLevel,
                 *dataProvider().GetSubprovider(SlotOf(visit)), info.defaultHero);
    Save(visits);
  });
  if (!whole) return Notify("save_failed");
  for (const auto& [id, steps] : StepsIn(SlotOf(visit))) data().changeAchievement(id, steps);
  for (const auto& [id, steps] : StepsIn(FolderOf(visit))) data().changeAchievement(id, -steps);
  dataProvider().Save(SOCIAL_SUBPATH, data().socialState());
  SaveToFile();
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
