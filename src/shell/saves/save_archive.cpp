#include "shell/saves/save_archive.h"

#include <filesystem>

#include "foundation/file_utils.h"
#include "foundation/log.h"
#include "foundation/md5.h"
#include "foundation/saves/game_save.h"
#include "game/identifiers.h"
#include "game/storage/data_provider.h"
#include "runtime/core/files.h"
#include "runtime/core/peer.h"
#include "shell/app.h"
#include "shell/assets.h"
#include "shell/build_settings.h"
#include "shell/saves/saves.h"

namespace App {

using namespace rpg::game;
using namespace vald;
using engine::FileUtils;

namespace {

struct Archive {
  std::shared_ptr<DataProvider_Zip> zip = std::make_shared<DataProvider_Zip>();
  DataProvider records{zip, serializer(), &OnDamagedEntry};

  std::optional<rt::FileLock> lock;
  bool open = false;
  const char* refusal = nullptr;  // the text that says why this run writes nothing
  std::vector<Bytes> damaged;     // not yet copied
  bool entriesKept = false;       // the first copy holds all the damaged entries that there are
};
rt::PerPeer<Archive> s;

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

// A copy is named after its bytes, so that none ever replaces another.
bool CopyDamaged() {
  std::erase_if(s->damaged, [](const Bytes& bytes) {
    std::string mark = utils::String::ByteArrayToHexString(crypto::MD5::Compute(bytes)).substr(0, 8);
    return FileUtils::WriteFile(saveFile() + ".damaged-" + mark, bytes);
  });
  return s->damaged.empty();
}

bool Take(ByteView data) {
  if (data.empty()) return false;
  auto zip = CreateZipProvider(data);
  if (zip->unreadable() || zip->damaged()) s->damaged.emplace_back(data.begin(), data.end());
  if (zip->unreadable()) return false;
  if (zip->damaged()) Notify("save_partly_damaged");
  *s->zip = *zip;
  UniqueIDGenerator::ContinueFrom(data);
  return true;
}

void Recover(ByteView unreadable) {
  Bytes file, previous;
  // What may not be read today can't be copied, and may be good tomorrow.
  bool hidden = !FileUtils::ReadFile(saveFile(), file) && !IsMissing(saveFile());
  if (hidden && !s->refusal) s->refusal = "save_not_readable";

  if (!std::ranges::equal(file, unreadable) && Take(file)) return Notify("save_restored");
  if (!FileUtils::ReadFile(rt::PreviousFile(saveFile()), previous) || !Take(previous)) {
    if (!hidden) Notify("save_damaged");
    return;
  }
  Notify("save_restored");
  // Else the next save would push the good copy out, and keep the bad one.
  if (!s->refusal && CopyDamaged()) FileUtils::WriteFile(saveFile(), previous);
}

}  // namespace

std::shared_ptr<DataProvider_Zip> CreateZipProvider(ByteView data) {
  return std::make_shared<DataProvider_Zip>(data, Password());
}

bool ChooseSave(ByteView a, ByteView b) {
  constexpr int kSlots = 100;
  auto zipA = CreateZipProvider(a), zipB = CreateZipProvider(b);
  if (zipA->unreadable() || zipB->unreadable()) return !zipA->unreadable();

  GameSaveInfo::Time newest = std::chrono::sys_days(std::chrono::year(2000) / 1 / 1);
  bool inA = false;
  for (int slot = 0; slot < kSlots; ++slot) {
    for (auto& zip : {zipA, zipB}) {
      auto info = DataProvider(zip, serializer()).Load<GameSaveInfo>(fmt::format("saves/{}/info", slot));
      if (!info || info->saveTime() <= newest) continue;
      newest = info->saveTime();
      inA = zip == zipA;
    }
  }
  return inA;
}

void OpenArchive(ByteView data) {
  s->refusal = s->lock.emplace(saveFile() + ".lock").heldByAnother() ? "save_in_use" : nullptr;
  *s->zip = *CreateZipProvider({});
  if (!Take(data) && !(data.empty() && IsMissing(saveFile()))) Recover(data);
  s->open = true;
  if (s->refusal) Notify(s->refusal);
  else CopyDamaged();
}

DataProvider_Zip& zipProvider() {
  return *s->zip;
}

IDataProviderExt& dataProvider() {
  return s->records;
}

void OnDamagedEntry() {
  if (std::exchange(s->entriesKept, true)) return;
  Notify("save_partly_damaged");
  s->damaged.push_back(GetSaveData());
  if (!s->refusal) CopyDamaged();
}

bool SaveToFile() {
  if (!s->open) return false;
  auto failed = std::make_shared<bool>(false);
  auto done = [failed](bool saved) {
    if ((*failed = !saved)) Notify(s->refusal ? s->refusal : "save_failed");
  };
  try {
    if (s->refusal || !CopyDamaged()) done(false);
    else GameSave::Save(std::string(GAME_SAVE_NAME), GetSaveData(), done);
  } catch (...) {
    LOG::Exception("SAVE");
    done(false);
  }
  return !*failed;
}

Bytes GetSaveData() {
  return s->zip->Save();
}

}  // namespace App
