#include "shell/saves/slot_copies.h"

#include <algorithm>
#include <bit>
#include <charconv>

#include "foundation/log.h"
#include "foundation/md5.h"
#include "game/hero/hero.h"
#include "game/storage/data_provider.h"
#include "runtime/core/archive.h"
#include "shell/app_data.h"
#include "shell/assets.h"
#include "shell/saves/story_complete_data.h"

namespace App {

// What older versions have kept: a slot's entries in account/visits/<folder>, or only its hero.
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

// The texts of all copies are kept once each, named after their bytes: most locations are the same in many copies. The
// entry account/copies/<slot>/<time> is one copy, a record of these names. Its time is that of the save, as in
// GameSaveInfo::timeTics.
constexpr std::string_view kCopies = "account/copies", kTexts = "account/copies/texts";
constexpr std::string_view kSteps = "achievements";  // this entry of a slot holds the steps that were made in its game
constexpr std::size_t kLargestSlot = rt::Archive::kLargest / 32;  // bytes of text: guests can fill a slot with rubbish

using Entries = rt::OrderedMap<std::string, std::string>;  // of a slot: their texts, or the names of these
using Steps = rt::OrderedMap<std::string, double>;         // by the achievement's id

std::string FolderOf(int saveIndex) {
  return GetSavePath(std::to_string(saveIndex));
}

std::string NameOf(int saveIndex, std::int64_t time) {
  return fmt::format("{}/{}/{}", kCopies, saveIndex, time);
}

GameSaveInfo::Ticks AgeOf(std::int64_t time) {  // if the clock has been set back, the distance from now
  using namespace std::chrono;
  return abs(floor<GameSaveInfo::Ticks>(system_clock::now()) - GameSaveInfo::kFirstDay - GameSaveInfo::Ticks(time));
}

// The ends of the names of all entries in a folder.
std::vector<std::string> NamesIn(std::string_view folder) {
  std::vector<std::string> names;
  for (const std::string& name : zipProvider().names())
    if (name.starts_with(folder) && name[folder.size()] == '/') names.push_back(name.substr(folder.size() + 1));
  return names;
}

Entries EntriesOf(const std::string& folder) {
  Entries entries;
  for (const std::string& name : NamesIn(folder)) entries[name] = zipProvider().LoadString(folder + "/" + name);
  return entries;
}

std::vector<std::int64_t> TimesOf(int saveIndex) {  // the oldest first
  std::vector<std::int64_t> times;
  for (const std::string& name : NamesIn(fmt::format("{}/{}", kCopies, saveIndex))) {
    std::int64_t time = 0;
    if (std::from_chars(name.data(), name.data() + name.size(), time).ec == std::errc()) times.push_back(time);
  }
  std::ranges::sort(times);
  return times;
}

std::string PathOfText(std::string_view name) {
  return fmt::format("{}/{}", kTexts, name);
}

// The names of a copy's texts, by the slot's entries. Empty if a part of the copy is damaged.
Entries PartsOf(int saveIndex, std::int64_t time) {
  const Entries parts = dataProvider().Load<Entries>(NameOf(saveIndex, time)).value_or(Entries());
  const auto exists = [](const auto& part) { return zipProvider().Exist(PathOfText(part.second)); };
  return std::ranges::all_of(parts, exists) ? parts : Entries();
}

void DropUnusedTexts() {
  std::unordered_set<std::string> used;
  for (const std::string& copy : NamesIn(kCopies)) {
    if (copy.starts_with("texts/")) continue;
    const auto parts = dataProvider().Load<Entries>(fmt::format("{}/{}", kCopies, copy)).value_or(Entries());
    for (const auto& [entry, text] : parts) used.insert(text);
  }
  for (const std::string& text : NamesIn(kTexts))
    if (!used.contains(text)) zipProvider().Delete(PathOfText(text));
}

// Divides the time into periods, which are the longer the further they are back, and keeps the first copy of each. So
// whoever takes a slot back has to go back three times as far as the harm is old, at most; and no number of further
// copies can change that.
void Thin(int saveIndex) {
  using std::chrono::minutes;
  std::int64_t before = -1;  // the minute of the last copy that stays
  bool isAnyUnneeded = false;
  for (std::int64_t time : TimesOf(saveIndex)) {
    const std::int64_t minute = std::chrono::floor<minutes>(GameSaveInfo::Ticks(time)).count();
    const auto period = std::int64_t(std::bit_floor(std::uint64_t(std::chrono::floor<minutes>(AgeOf(time)).count())));
    if (period && before / period == minute / period) {
      zipProvider().Delete(NameOf(saveIndex, time));
      isAnyUnneeded = true;
    } else {
      before = minute;
    }
  }
  if (isAnyUnneeded) DropUnusedTexts();
}

void Keep(int saveIndex, const Entries& slot) {
  const std::string* info = slot.Get(SAVE_INFO_SUBPATH);
  const auto described = info ? serializer()->Deserialize<GameSaveInfo>(*info) : std::nullopt;
  if (!described || !slot.contains(HERO_SUBPATH)) return;
  std::size_t size = 0;
  for (const auto& [name, text] : slot) size += text.size();
  if (size > kLargestSlot) return vald::LOG::ErrorF("CopySlot: slot {0} is too large", saveIndex);
  zipProvider().SaveTogether([&] {
    Entries names;
    for (const auto& [name, text] : slot) {
      const auto* bytes = reinterpret_cast<const std::uint8_t*>(text.data());
      names[name] = vald::utils::String::ByteArrayToHexString(vald::crypto::MD5::Compute({bytes, text.size()}));
      if (const std::string path = PathOfText(names[name]); !zipProvider().Exist(path))
        zipProvider().SaveString(path, text);
    }
    dataProvider().Save(NameOf(saveIndex, described->timeTics), names);
    Thin(saveIndex);
  });
}

void TakeOverOldCopies() {
  constexpr std::string_view kSlots = "last_visits", kHero = "last_visit", kFolders = "account/visits";
  for (const OldCopy& copy : LoadCustomData<std::vector<OldCopy>>(kSlots).value_or(std::vector<OldCopy>()))
    Keep(copy.saveIndex, EntriesOf(fmt::format("{}/{}", kFolders, copy.folder)));
  if (const auto copy = LoadCustomData<OldCopy>(kHero); copy && copy->info) {
    const auto hero = LoadHeroFromSave(copy->saveIndex);
    Entries slot = EntriesOf(FolderOf(copy->saveIndex));
    slot[HERO_SUBPATH] = copy->hero;
    slot[SAVE_INFO_SUBPATH] = serializer()->Serialize(*copy->info);
    if (hero && hero->instanceID() == copy->heroID) Keep(copy->saveIndex, slot);
  }
  zipProvider().DeleteFolder(kFolders);
  for (std::string_view record : {kSlots, kHero})
    dataProvider().Delete(std::string(CUSTOM_DATA_SUBPATH).append(record));
}

Steps StepsIn(const std::string& folder) {
  return dataProvider().Load<Steps>(fmt::format("{}/{}", folder, kSteps)).value_or(Steps());
}

// The trophy of a story belongs to the account. It stays if another adventure has got as far, too.
void TakeStoriesBack(const Entries& slotBefore) {
  for (std::string_view story : {STORY_COMPLETE_DATA_NAME, GF_STORY_COMPLETE_DATA_NAME}) {
    const std::string record = std::string(CUSTOM_DATA_SUBPATH).append(story);
    const std::string* own = slotBefore.Get(story);
    if (own && *own == zipProvider().LoadString(record)) zipProvider().Delete(record);
    for (int slot : SlotsIn(zipProvider()))
      if (const std::string path = fmt::format("{}/{}", FolderOf(slot), story);
          zipProvider().Exist(path) && !zipProvider().Exist(record))
        zipProvider().SaveString(record, zipProvider().LoadString(path));
  }
}

}  // namespace

void CopySlot(int saveIndex, const std::function<void()>& update) {
  Entries slot;
  zipProvider().TryOut([&] {
    if (update) zipProvider().SaveTogether(update);
    slot = EntriesOf(FolderOf(saveIndex));
  });
  Keep(saveIndex, slot);
}

GameSaveInfo::Ticks AgeOfNewestCopy(int saveIndex) {
  GameSaveInfo::Ticks least = GameSaveInfo::Ticks::max();
  for (std::int64_t time : TimesOf(saveIndex)) least = std::min(least, AgeOf(time));
  return least;
}

std::vector<GameSaveInfo> GetSlotCopies(int saveIndex) {
  TakeOverOldCopies();
  std::vector<GameSaveInfo> copies;
  const auto present = GetSaveInfo(saveIndex);
  for (std::int64_t time : TimesOf(saveIndex)) {
    const Entries parts = PartsOf(saveIndex, time);
    const std::string* info = parts.Get(SAVE_INFO_SUBPATH);
    if (!info || (present && present->timeTics == time)) continue;
    if (const auto copy = dataProvider().Load<GameSaveInfo>(PathOfText(*info))) copies.push_back(*copy);
  }
  std::ranges::reverse(copies);
  return copies;
}

void TakeSlotBack(int saveIndex, const GameSaveInfo& copy) {
  const std::string folder = FolderOf(saveIndex);
  const Entries parts = PartsOf(saveIndex, copy.timeTics), now = EntriesOf(folder);
  const Steps stepsNow = StepsIn(folder);
  if (parts.empty()) return;
  const bool whole = zipProvider().SaveTogether([&] {
    zipProvider().DeleteFolder(folder);
    for (const auto& [name, text] : parts)
      zipProvider().SaveString(folder + "/" + name, zipProvider().LoadString(PathOfText(text)));
    GameSaveInfo info = copy;
    info.takenBackTics =
        std::chrono::floor<GameSaveInfo::Ticks>(std::chrono::system_clock::now() - GameSaveInfo::kFirstDay).count();
    dataProvider().Save(fmt::format("{}/{}", folder, SAVE_INFO_SUBPATH), info);
    TakeStoriesBack(now);
    Keep(saveIndex, now);
  });
  if (!whole) return Notify("save_failed");
  for (const auto& [id, steps] : StepsIn(folder)) data().changeAchievement(id, steps);
  for (const auto& [id, steps] : stepsNow) data().changeAchievement(id, -steps);
  dataProvider().Save(SOCIAL_SUBPATH, data().socialState());
  SaveToFile();
}

void ForgetSlotCopies(int saveIndex) {
  zipProvider().DeleteFolder(fmt::format("{}/{}", kCopies, saveIndex));
  DropUnusedTexts();
}

void CountForSlot(std::string_view achievementID) {
  if (currentSaveIndex() < 0) return;
  Steps steps = StepsIn(currentSavePath());
  ++steps[achievementID];
  dataProvider().Save(fmt::format("{}/{}", currentSavePath(), kSteps), steps);
}

}  // namespace App
