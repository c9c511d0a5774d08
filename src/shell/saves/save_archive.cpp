#include "shell/saves/save_archive.h"

#include <filesystem>
#include <set>

#include "foundation/file_utils.h"
#include "foundation/log.h"
#include "foundation/md5.h"
#include "foundation/saves/game_save.h"
#include "game/identifiers.h"
#include "game/storage/data_provider.h"
#include "runtime/core/files.h"
#include "runtime/core/json_limits.h"
#include "runtime/core/peer.h"
#include "shell/app.h"
#include "shell/app_data.h"
#include "shell/assets.h"
#include "shell/build_settings.h"
#include "shell/saves/saves.h"
#include "shell/settings.h"

namespace App {

using namespace rpg::game;
using namespace vald;
using engine::FileUtils;

namespace {

using Entries = std::set<std::pair<std::string, rt::Archive::Fingerprint>>;  // by name

struct Archive {
  std::shared_ptr<DataProvider_Zip> zip = std::make_shared<DataProvider_Zip>();
  DataProvider records{zip, serializer(), &OnDamagedEntry};

  std::optional<rt::FileLock> lock;
  bool open = false;
  const char* refusalTextID = nullptr;  // the id of the text that says why this run writes nothing; null: it writes
  // backups that are still to be written, each with its kind, such as "damaged"
  std::vector<std::pair<std::string, Bytes>> backups;
  bool entriesBackedUp = false;  // the first backup already contains every damaged entry
  bool entriesRestored = false;  // damaged entries were restored from an older file
  // the file as this run has last read or written it
  std::size_t fileHash = 0;
  std::filesystem::file_time_type fileTime;
  Entries savedEntries;  // the entries in the file; empty: it has to be written anew
};
rt::PerPeer<Archive> s_archive;

std::string Password() {
  try {
    auto key = utils::String::HexStringToByteArray(rpg::BuildSettings::Get("archiveKey"));
    auto mask = utils::String::HexStringToByteArray(rpg::BuildSettings::Get("archiveMask"));
    return key && mask && !mask->empty() ? utils::String::AsciiBytesToString(utils::Array::Xor(*key, *mask)) : "";
  } catch (const std::invalid_argument&) {
    return {};
  }
}

std::string saveFile() {
  return FileUtils::MakeDataFolderPath(GAME_SAVE_NAME);
}

bool IsMissing(const std::string& file) {
  std::error_code unknown;
  return std::filesystem::symlink_status(file, unknown).type() == std::filesystem::file_type::not_found;
}

bool IsFirstStart() {
  return IsMissing(saveFile()) && IsMissing(rt::PreviousFilePath(saveFile()));
}

// Doesn't write without a password: good saves look damaged then, and would be overwritten.
void RefuseWithoutPassword() {
  const int line = rpg::BuildSettings::brokenLine();
  s_archive->refusalTextID = line ? "save_settings_broken" : "save_no_password";
  data().noticeValues[s_archive->refusalTextID] = std::to_string(line);
}

// Names each backup after its bytes, so that none ever replaces another.
bool WriteBackups() {
  std::erase_if(s_archive->backups, [](const auto& copy) {
    const auto& [kind, bytes] = copy;
    std::string mark = utils::String::ByteArrayToHexString(crypto::MD5::Compute(bytes)).substr(0, 8);
    return FileUtils::WriteFile(fmt::format("{}.{}-{}", saveFile(), kind, mark), bytes);
  });
  return s_archive->backups.empty();
}

void AddBackup(std::string kind, std::string notice) {
  Notify(std::move(notice));
  s_archive->backups.emplace_back(std::move(kind), GetSaveData());
  if (!s_archive->refusalTextID) WriteBackups();
}

std::size_t HashOf(ByteView bytes) {
  return std::hash<std::string_view>()({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

Bytes ReadSaveFile() {
  Bytes bytes;
  FileUtils::ReadFile(saveFile(), bytes);
  return bytes;
}

std::filesystem::file_time_type TimeOfFile() {
  std::error_code none;
  return std::filesystem::last_write_time(saveFile(), none);
}

// Whether another program has replaced our file. Reads it only if its time has changed, since that takes long.
bool IsFileFromElsewhere() {
  return rt::IsFile(saveFile()) && TimeOfFile() != s_archive->fileTime && HashOf(ReadSaveFile()) != s_archive->fileHash;
}

Entries EntriesNow() {
  Entries entries;
  for (const std::string& name : s_archive->zip->names()) entries.emplace(name, s_archive->zip->FingerprintOf(name));
  return entries;
}

// All entries that have been added, changed or removed since this run last read or wrote the file.
Entries ChangedEntries() {
  Entries changed;
  std::ranges::set_symmetric_difference(EntriesNow(), s_archive->savedEntries, std::inserter(changed, changed.end()));
  return changed;
}

// The player has copied saves into the data folder, and since then changed nothing but options: adds these to the file,
// which the next start opens. False if he has changed more, or the file is damaged or has no saves.
bool AddOptionsToFileFromElsewhere(const Entries& changed) {
  auto isOption = [](const auto& entry) {
    const std::string& name = entry.first;
    return name == SETTINGS_SUBPATH || name == GAME_DATA_SUBPATH || name.starts_with(CUSTOM_DATA_SUBPATH);
  };
  if (!std::ranges::all_of(changed, isOption)) return false;
  const auto zip = CreateZipProvider(ReadSaveFile());
  if (zip->unreadable() || zip->damaged() || FindHeroSlots(*zip).empty()) return false;
  for (const auto& [name, fingerprint] : changed)
    if (s_archive->zip->Exist(name)) zip->SaveString(name, s_archive->zip->LoadString(name));
  return changed.empty() || FileUtils::WriteFile(saveFile(), zip->Save());
}

// Keeps a file that another program has put in the place of ours: the player may have copied saves from another machine
// while the game was running, or have them in a synchronised folder. The file isn't copied, but gets a second name. So
// it becomes whole even if the other program is still writing it.
void KeepFileFromElsewhere() {
  namespace fs = std::filesystem;
  constexpr std::size_t kMaxKeptFiles = 10;  // another machine may save into a synchronised folder all evening
  const std::string prefix = saveFile() + ".from-elsewhere-";
  rt::BackUpFile(saveFile(), prefix + std::to_string(std::chrono::system_clock::now().time_since_epoch().count()));
  Notify("save_from_elsewhere");
  std::set<std::string> kept;  // the oldest first
  std::error_code none;
  for (const fs::directory_entry& entry : fs::directory_iterator(fs::path(prefix).parent_path(), none))
    if (entry.path().string().starts_with(prefix)) kept.insert(entry.path());
  for (; kept.size() > kMaxKeptFiles; kept.erase(kept.begin())) fs::remove(*kept.begin(), none);
}

void WriteArchive(const Entries& changed, const std::function<void(bool)>& done) {
  if (IsFileFromElsewhere()) {
    if (AddOptionsToFileFromElsewhere(changed)) return;
    KeepFileFromElsewhere();
  }
  const Bytes bytes = GetSaveData();
  s_archive->savedEntries = EntriesNow();
  GameSave::Save(std::string(GAME_SAVE_NAME), bytes, done);
  s_archive->fileHash = HashOf(bytes);
  s_archive->fileTime = TimeOfFile();
}

using Names = std::vector<std::string>;

Names UnreadableEntries(const DataProvider_Zip& zip) {
  Names lost = zip.lost();
  for (const std::string& name : zip.names())
    if (!rt::IsReadable(zip.LoadString(name))) lost.push_back(name);
  return lost;
}

// Restores the entry's whole slot, since the entries of a slot belong to the same moment: a hero from before a dig
// doesn't fit into the location from after it.
void RestoreWithSlot(DataProvider_Zip& zip, const DataProvider_Zip& older, const std::string& name) {
  constexpr std::string_view kSlotsFolder = "saves/";
  std::string slot = name.starts_with(kSlotsFolder) ? name.substr(0, name.find('/', kSlotsFolder.size())) : "";
  if (slot.empty()) return void(zip.SaveString(name, older.LoadString(name)));
  zip.DeleteFolder(slot);
  for (const std::string& entry : older.names())
    if (entry.starts_with(slot + "/")) zip.SaveString(entry, older.LoadString(entry));
}

// Restores the lost entries from the file, or else from the previous file.
bool RestoreEntries(DataProvider_Zip& zip, const Names& lost) {
  for (const std::string& file : {saveFile(), rt::PreviousFilePath(saveFile())}) {
    Bytes bytes;
    if (!FileUtils::ReadFile(file, bytes)) continue;
    auto older = CreateZipProvider(bytes);
    Names found = lost, lostThere = UnreadableEntries(*older);
    std::erase_if(found, [&](auto& name) { return !older->Exist(name) || std::ranges::count(lostThere, name); });
    if (found.empty()) continue;
    // Removes all of these names first: `lost` may have an entry under two names, of which one is wrong.
    for (const std::string& name : lost) zip.Delete(name);
    for (const std::string& name : found) RestoreWithSlot(zip, *older, name);
    return true;
  }
  return false;
}

bool LoadArchive(ByteView data) {
  if (data.empty()) return false;
  auto zip = CreateZipProvider(data);
  Names lost = UnreadableEntries(*zip);
  const bool damaged = zip->damaged() || !lost.empty();
  if (zip->unreadable() || damaged) s_archive->backups.emplace_back("damaged", Bytes(data.begin(), data.end()));
  if (zip->unreadable()) return false;
  if (damaged) {
    s_archive->entriesRestored = RestoreEntries(*zip, lost);
    Notify(s_archive->entriesRestored ? "save_partly_restored" : "save_partly_damaged");
  }
  *s_archive->zip = *zip;
  UniqueIDGenerator::SeedFromSaves(data);
  return true;
}

// Restores from the backups of damaged saves, and takes the one with the newest slot. Good saves look damaged while
// content/settings.json has a wrong password, and then end up there.
bool RestoreFromBackup(Bytes& newest) {
  namespace fs = std::filesystem;
  std::error_code none;
  newest.clear();
  for (const fs::directory_entry& entry : fs::directory_iterator(fs::path(saveFile()).parent_path(), none)) {
    Bytes copy;
    if (!entry.path().string().starts_with(saveFile() + ".damaged-") || !FileUtils::ReadFile(entry.path(), copy))
      continue;
    const auto zip = CreateZipProvider(copy);
    const bool whole = !zip->unreadable() && !zip->damaged() && !FindHeroSlots(*zip).empty();
    if (whole && (newest.empty() || ChooseSave(copy, newest))) newest = std::move(copy);
  }
  return LoadArchive(newest);
}

void Recover(ByteView unreadable) {
  Bytes file, previous;
  // A file that exists but can't be read can't be backed up, and may be good: this run writes nothing.
  bool isUnreadable = !FileUtils::ReadFile(saveFile(), file) && !IsMissing(saveFile());
  if (isUnreadable && !s_archive->refusalTextID) s_archive->refusalTextID = "save_not_readable";

  if (!std::ranges::equal(file, unreadable) && LoadArchive(file)) return Notify("save_restored");
  const bool hasPrevious = FileUtils::ReadFile(rt::PreviousFilePath(saveFile()), previous) && LoadArchive(previous);
  if (!hasPrevious && (isUnreadable || !RestoreFromBackup(previous))) {
    if (!isUnreadable) Notify("save_damaged");
    return;
  }
  Notify("save_restored");
  // Replaces the damaged file at once: the next save would keep that as the previous file, in place of the good one.
  if (!s_archive->refusalTextID && WriteBackups()) FileUtils::WriteFile(saveFile(), previous);
}

}  // namespace

std::shared_ptr<DataProvider_Zip> CreateZipProvider(ByteView data) {
  return std::make_shared<DataProvider_Zip>(data, Password());
}

std::vector<int> FindHeroSlots(const DataProvider_Zip& archive) {
  std::vector<int> slots;
  for (const std::string& name : archive.names()) {
    int slot = -1;
    if (std::sscanf(name.c_str(), "saves/%9d/", &slot) == 1 && name == fmt::format("saves/{}/{}", slot, HERO_SUBPATH))
      slots.push_back(slot);
  }
  std::ranges::sort(slots);
  return slots;
}

bool ChooseSave(ByteView a, ByteView b) {
  auto zipA = CreateZipProvider(a), zipB = CreateZipProvider(b);
  if (zipA->unreadable() || zipB->unreadable()) return !zipA->unreadable();

  GameSaveInfo::Time newest = std::chrono::sys_days(std::chrono::year(2000) / 1 / 1);
  bool inA = false;
  for (auto& zip : {zipA, zipB}) {
    for (int slot : FindHeroSlots(*zip)) {
      auto info = DataProvider(zip, serializer()).Load<GameSaveInfo>(fmt::format("saves/{}/info", slot));
      if (!info || info->lastChange() <= newest) continue;
      newest = info->lastChange();
      inA = zip == zipA;
    }
  }
  return inA;
}

void OpenArchive(ByteView data) {
  s_archive->refusalTextID = s_archive->lock.emplace(saveFile() + ".lock").isHeldByAnother() ? "save_in_use" : nullptr;
  *s_archive->zip = *CreateZipProvider({});
  s_archive->entriesRestored = false;
  if (Password().empty()) RefuseWithoutPassword();
  else if (!LoadArchive(data) && !(data.empty() && IsFirstStart())) Recover(data);
  s_archive->open = true;
  if (s_archive->refusalTextID) return Notify(s_archive->refusalTextID);
  // Saves the restored entries at once: the next save would replace the older file, the only one that has them.
  if (WriteBackups() && s_archive->entriesRestored) FileUtils::WriteFile(saveFile(), GetSaveData());
  s_archive->fileHash = HashOf(ReadSaveFile());
  s_archive->fileTime = TimeOfFile();
  // If the file differs from what this run would write, because it is damaged for instance, the next save replaces it.
  const bool isWhole = HashOf(GetSaveData()) == s_archive->fileHash;
  s_archive->savedEntries = isWhole ? EntriesNow() : Entries();
}

DataProvider_Zip& zipProvider() {
  return *s_archive->zip;
}

IDataProviderExt& dataProvider() {
  return s_archive->records;
}

void OnDamagedEntry() {
  if (!std::exchange(s_archive->entriesBackedUp, true)) AddBackup("damaged", "save_partly_damaged");
}

void OnNewerSlot() {
  AddBackup("newer", "save_newer");
}

void OnUnknownItems() {
  AddBackup("unknown-items", "save_unknown_items");
}

bool SaveToFile(bool evenWithoutChanges) {
  if (!s_archive->open) return false;
  auto failed = std::make_shared<bool>(false);
  auto done = [failed](bool saved) {
    if (!(*failed = !saved)) return;
    s_archive->savedEntries.clear();
    Notify(s_archive->refusalTextID ? s_archive->refusalTextID : "save_failed");
  };
  try {
    const Entries changed = ChangedEntries();
    if (s_archive->refusalTextID || !WriteBackups()) done(false);
    else if (evenWithoutChanges || !changed.empty() || !rt::IsFile(saveFile()) || IsFileFromElsewhere())
      WriteArchive(changed, done);
  } catch (...) {
    LOG::Exception("SAVE");
    done(false);
  }
  if (!*failed) data().saveFailed = false;
  return !*failed;
}

Bytes GetSaveData() {
  return s_archive->zip->Save();
}

}  // namespace App
