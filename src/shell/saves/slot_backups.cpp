#include "shell/saves/slot_backups.h"

#include <charconv>
#include <map>
#include <ranges>

#include "foundation/log.h"
#include "game/hero/hero.h"
#include "game/storage/data_provider.h"
#include "shell/app_data.h"
#include "shell/assets.h"
#include "shell/saves/story_complete_data.h"

namespace App {

// A backup that an older version has made: a slot's entries in account/visits/<folder>, or only its hero.
struct OldCopy {
  RT_STRUCT(OldCopy)
  int saveIndex = -1, folder = -1;
  std::string heroID, hero;
  std::optional<GameSaveInfo> info;
};

}  // namespace App

RT_DESCRIBE(App::OldCopy) {
  type.stored("saveIndex", &OldCopy::saveIndex)
      .stored("folder", &OldCopy::folder)
      .stored("heroID", &OldCopy::heroID)
      .stored("hero", &OldCopy::hero)
      .stored("info", &OldCopy::info);
}

namespace App {

namespace {

// The entry account/copies/<slot>/<time> is one backup: it names the text of each of the slot's entries. The texts are
// in account/copies/texts. Backups share the texts that are the same in them, such as the locations that nobody has
// visited in between. The time is that of the backup; the slot may have been saved long before.
using Parts = rt::OrderedMap<std::string, std::string>;  // ids of texts, by the slot's entry
using Texts = rt::OrderedMap<std::string, std::string>;
constexpr std::string_view kBackupsFolder = "account/copies", kTextsFolder = "account/copies/texts";
constexpr std::size_t kMaxBackupsPerSlot = 32;
// Bytes of text, in all backups and in one of them: guests can fill a slot with rubbish.
constexpr std::size_t kMaxTotalSize = rt::Archive::kMaxSize / 2, kMaxSlotSize = kMaxTotalSize / kMaxBackupsPerSlot;

// The entry of a slot that counts the achievement steps made in its game.
constexpr std::string_view kAchievementSteps = "achievements";
using Steps = rt::OrderedMap<std::string, double>;  // by the achievement's id

using Ticks = GameSaveInfo::Ticks;  // since GameSaveInfo::kTickEpoch

std::string JoinPath(std::string_view folder, std::string_view name) {
  return fmt::format("{}/{}", folder, name);
}

std::string SlotOf(int saveIndex) {
  return GetSavePath(std::to_string(saveIndex));
}

std::string BackupsFolderOf(int saveIndex) {
  return JoinPath(kBackupsFolder, std::to_string(saveIndex));
}

// The names of all entries in a folder, without the folder's own name.
std::vector<std::string> NamesIn(std::string_view folder) {
  std::vector<std::string> names;
  for (const std::string& name : zipProvider().names())
    if (name.starts_with(folder) && name[folder.size()] == '/') names.push_back(name.substr(folder.size() + 1));
  return names;
}

std::vector<Ticks> BackupTimesOf(int saveIndex) {  // the oldest first
  std::vector<Ticks> times;
  for (const std::string& name : NamesIn(BackupsFolderOf(saveIndex))) {
    std::int64_t time = 0;
    if (std::from_chars(name.data(), name.data() + name.size(), time).ec == std::errc()) times.emplace_back(time);
  }
  std::ranges::sort(times);
  return times;
}

Ticks Now() {
  return std::chrono::floor<Ticks>(std::chrono::system_clock::now()) - GameSaveInfo::kTickEpoch;
}

std::string BackupName(int saveIndex, Ticks time) {
  return JoinPath(BackupsFolderOf(saveIndex), std::to_string(time.count()));
}

// Empty if one of the texts is lost.
Parts LoadParts(int saveIndex, Ticks time) {
  const Parts parts = dataProvider().Load<Parts>(BackupName(saveIndex, time)).value_or(Parts());
  const auto exists = [](const auto& part) { return zipProvider().Exist(JoinPath(kTextsFolder, part.second)); };
  return std::ranges::all_of(parts, exists) ? parts : Parts();
}

std::optional<GameSaveInfo> LoadInfo(const Parts& parts) {
  const std::string* textID = parts.Get(SAVE_INFO_SUBPATH);
  return textID ? dataProvider().Load<GameSaveInfo>(JoinPath(kTextsFolder, *textID)) : std::nullopt;
}

std::size_t SizeOfTexts() {
  // The number of entries is limited, too, so short texts count as longer.
  constexpr std::size_t kMinTextSize = rt::Archive::kMaxSize / rt::Archive::kMaxEntries;
  std::size_t size = 0;
  for (const std::string& textID : NamesIn(kTextsFolder))
    size += std::max(kMinTextSize, zipProvider().FingerprintOf(JoinPath(kTextsFolder, textID)).size);
  return size;
}

void DropUnusedTexts() {
  std::unordered_set<std::string> used;
  for (const std::string& copy : NamesIn(kBackupsFolder)) {
    if (copy.starts_with("texts/")) continue;
    const Parts parts = dataProvider().Load<Parts>(JoinPath(kBackupsFolder, copy)).value_or(Parts());
    for (const auto& [entry, textID] : parts) used.insert(textID);
  }
  for (const std::string& text : NamesIn(kTextsFolder))
    if (!used.contains(text)) zipProvider().Delete(JoinPath(kTextsFolder, text));
}

// Makes a backup from what would be in the folder after `update`.
void MakeBackup(int saveIndex, const std::string& folder, const std::function<void()>& update = {}) {
  Parts parts;
  Texts newTexts;  // by id
  std::size_t size = 0;
  std::optional<GameSaveInfo> info;
  zipProvider().RunAndRollBack([&] {
    if (update) zipProvider().RunTransaction(update);
    for (const std::string& name : NamesIn(folder)) {
      const rt::Archive::Fingerprint mark = zipProvider().FingerprintOf(JoinPath(folder, name));
      const std::string& textID = parts[name] = fmt::format("{:08x}-{}", mark.crc, mark.size);
      if (!zipProvider().Exist(JoinPath(kTextsFolder, textID)))
        newTexts[textID] = zipProvider().LoadString(JoinPath(folder, name));
      size += mark.size;
    }
    info = dataProvider().Load<GameSaveInfo>(JoinPath(folder, SAVE_INFO_SUBPATH));
  });
  if (!info || !parts.contains(HERO_SUBPATH)) return;
  if (size > kMaxSlotSize) return vald::LOG::ErrorF("BackUpSlot: slot {0} is too large", saveIndex);
  const Ticks time = folder == SlotOf(saveIndex) ? Now() : Ticks(info->timeTics);  // another folder is an old backup
  zipProvider().RunTransaction([&] {
    for (const auto& [id, text] : newTexts) zipProvider().SaveString(JoinPath(kTextsFolder, id), text);
    dataProvider().Save(BackupName(saveIndex, time), parts);
  });
}

// Turns the backups of older versions into today's. They are then deleted, so only the first call finds any.
void ConvertOldBackups() {
  constexpr std::string_view kOldBackupsRecord = "last_visits", kOldHeroRecord = "last_visit",
                             kOldBackupsFolder = "account/visits";
  for (const OldCopy& copy : LoadCustomData<std::vector<OldCopy>>(kOldBackupsRecord).value_or(std::vector<OldCopy>()))
    MakeBackup(copy.saveIndex, JoinPath(kOldBackupsFolder, std::to_string(copy.folder)));
  const auto copy = LoadCustomData<OldCopy>(kOldHeroRecord);
  const auto hero = copy && copy->info ? LoadHeroFromSave(copy->saveIndex) : nullptr;
  if (hero && hero->instanceID() == copy->heroID)
    BackUpSlot(copy->saveIndex, [&] {
      zipProvider().SaveString(JoinPath(SlotOf(copy->saveIndex), HERO_SUBPATH), copy->hero);
      dataProvider().Save(JoinPath(SlotOf(copy->saveIndex), SAVE_INFO_SUBPATH), *copy->info);
    });
  zipProvider().DeleteFolder(kOldBackupsFolder);
  for (std::string_view record : {kOldBackupsRecord, kOldHeroRecord})
    dataProvider().Delete(std::string(CUSTOM_DATA_SUBPATH).append(record));
}

Steps StepsIn(const std::string& slot) {
  return dataProvider().Load<Steps>(JoinPath(slot, kAchievementSteps)).value_or(Steps());
}

// Replaces the entries of a slot. The trophies of the stories belong to the account: a trophy that this slot had won is
// taken away, unless the new entries or another slot have won it, too.
void ReplaceSlot(const std::string& slot, const Texts& texts) {
  constexpr std::string_view kStories[] = {STORY_COMPLETE_DATA_NAME, GF_STORY_COMPLETE_DATA_NAME};
  auto trophy = [](std::string_view story) { return std::string(CUSTOM_DATA_SUBPATH).append(story); };
  for (std::string_view story : kStories)
    if (zipProvider().LoadString(trophy(story)) == zipProvider().LoadString(JoinPath(slot, story)))
      zipProvider().Delete(trophy(story));

  zipProvider().DeleteFolder(slot);
  for (const auto& [name, text] : texts) zipProvider().SaveString(JoinPath(slot, name), text);

  for (int index : FindHeroSlots(zipProvider()))
    for (std::string_view story : kStories)
      if (const std::string own = JoinPath(SlotOf(index), story);
          zipProvider().Exist(own) && !zipProvider().Exist(trophy(story)))
        zipProvider().SaveString(trophy(story), zipProvider().LoadString(own));
}

}  // namespace

void BackUpSlot(int saveIndex, const std::function<void()>& update) {
  std::vector<Ticks> times = BackupTimesOf(saveIndex);
  const bool full = times.size() >= kMaxBackupsPerSlot;
  while (times.size() >= kMaxBackupsPerSlot) {
    const Ticks surplus = LeastNeededBackup(times, Now());
    zipProvider().Delete(BackupName(saveIndex, surplus));
    std::erase(times, surplus);
  }
  if (full) DropUnusedTexts();
  if (SizeOfTexts() > kMaxTotalSize) return vald::LOG::Error("BackUpSlot: the backups are too large");
  MakeBackup(saveIndex, SlotOf(saveIndex), update);
}

Ticks AgeOfNewestBackup(int saveIndex) {
  Ticks least = Ticks::max();
  for (Ticks time : BackupTimesOf(saveIndex)) least = std::min(least, std::chrono::abs(Now() - time));
  return least;
}

Ticks LeastNeededBackup(std::vector<Ticks> times, Ticks now) {
  constexpr Ticks kLongestGap = std::chrono::hours(4);
  const auto age = [now](Ticks time) { return std::chrono::abs(now - time); };  // the clock may have been set back
  std::ranges::sort(times, {}, age);
  Ticks least = times.front(), newer = now;
  double smallestGap = INFINITY, weight = 1;
  for (std::size_t i = 0; i + 1 < times.size(); newer = times[i++], weight *= 0.9) {
    const double gap = weight * double(std::min(kLongestGap, age(times[i + 1]) - age(newer)).count());
    if (gap < smallestGap) smallestGap = gap, least = times[i];
  }
  return least;
}

std::vector<GameSaveInfo> GetSlotBackups(int saveIndex) {
  ConvertOldBackups();
  std::map<std::int64_t, GameSaveInfo, std::greater<>> copies;  // by GameSaveInfo::timeTics
  for (Ticks time : BackupTimesOf(saveIndex))
    if (const auto info = LoadInfo(LoadParts(saveIndex, time))) copies[info->timeTics] = *info;
  if (const auto present = GetSaveInfo(saveIndex)) copies.erase(present->timeTics);
  const auto infos = std::views::values(copies);
  return {infos.begin(), infos.end()};
}

void RestoreSlot(int saveIndex, const GameSaveInfo& copy) {
  const std::string slot = SlotOf(saveIndex);
  Parts parts;
  for (Ticks time : BackupTimesOf(saveIndex)) {
    const Parts candidate = LoadParts(saveIndex, time);
    if (const auto info = LoadInfo(candidate); info && info->timeTics == copy.timeTics) parts = candidate;
  }
  if (parts.empty()) return;
  Texts texts;  // by entry
  for (const auto& [entry, textID] : parts) texts[entry] = zipProvider().LoadString(JoinPath(kTextsFolder, textID));
  MakeBackup(saveIndex, slot);  // deletes no other backup: the player may want to try another time
  const Steps stepsBefore = StepsIn(slot);
  const bool whole = zipProvider().RunTransaction([&] {
    ReplaceSlot(slot, texts);
    GameSaveInfo info = copy;
    info.takenBackTics = Now().count();
    dataProvider().Save(JoinPath(slot, SAVE_INFO_SUBPATH), info);
  });
  if (!whole) return Notify("save_failed");
  for (const auto& [id, steps] : StepsIn(slot)) data().changeAchievement(id, steps);
  for (const auto& [id, steps] : stepsBefore) data().changeAchievement(id, -steps);
  dataProvider().Save(SOCIAL_SUBPATH, data().socialState());
  SaveToFile();
}

void DeleteSlotBackups(int saveIndex) {
  zipProvider().DeleteFolder(BackupsFolderOf(saveIndex));
  DropUnusedTexts();
}

void CountAchievementStep(std::string_view achievementID) {
  if (currentSaveIndex() < 0) return;
  Steps steps = StepsIn(currentSavePath());
  ++steps[achievementID];
  dataProvider().Save(JoinPath(currentSavePath(), kAchievementSteps), steps);
}

}  // namespace App
