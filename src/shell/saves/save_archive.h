#pragma once

#include "game/storage/data_provider_zip.h"

// All data of a player is in one archive of JSON texts. It is held in memory, and always written as a whole:
//
//   account/settings, account/game_data, account/social, account/custom/<name>
//   saves/<slot>/hero, info, game, world_map
//   saves/<slot>/locations/<location>.locationstate, <location>.queststate
//   account/copies/...: see slot_backups.h
//
// Before unreadable data is overwritten, a backup is made beside the file. The player is notified of everything that
// goes wrong.
namespace App {

constexpr std::string_view GAME_SAVE_NAME = "thornquill_save";

// Opens an archive with the game's password.
std::shared_ptr<rpg::game::DataProvider_Zip> CreateZipProvider(vald::ByteView data);
bool ChooseSave(vald::ByteView a, vald::ByteView b);  // whether `a` holds the newest slot

std::vector<int> FindHeroSlots(const rpg::game::DataProvider_Zip& archive);  // the slots that hold a hero

// Call it once, with the saves that were found, or with nothing. Until then the archive is empty, and is never written.
// If the saves or a part of them are damaged, it restores them from the file, or from the previous file.
void OpenArchive(vald::ByteView data);
rpg::game::DataProvider_Zip& zipProvider();
rpg::game::IDataProviderExt& dataProvider();  // reads and writes the archive's entries as records
void OnDamagedEntry();  // Call it before an unreadable entry is replaced: makes a backup, and notifies the player.
// Both notify the player and make a backup, since the next saves could spoil what this version doesn't know.
void OnNewerSlot();
void OnUnknownItems();

// Writes the archive if anything in it has changed. `evenWithoutChanges` tests whether the next save can be written.
// False when writing has failed by the end of the call; the games service may still fail later.
bool SaveToFile(bool evenWithoutChanges = false);
vald::Bytes GetSaveData();

}  // namespace App
