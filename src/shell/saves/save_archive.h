#pragma once

#include "game/storage/data_provider_zip.h"

// All that is kept of a player is one archive of JSON texts. It is held in memory, and written whole:
//
//   account/settings, account/game_data, account/social, account/custom/<name>
//   saves/<slot>/hero, info, game, world_map
//   saves/<slot>/locations/<location>.locationstate, <location>.queststate
//
// Bytes that can't be read are never overwritten before a copy of them stands beside the file, and the player is told
// of whatever goes wrong.
namespace App {

constexpr std::string_view GAME_SAVE_NAME = "thornquill_save";

std::shared_ptr<rpg::game::DataProvider_Zip> CreateZipProvider(vald::ByteView data);  // with the game's password
bool ChooseSave(vald::ByteView a, vald::ByteView b);                                  // a holds the newest slot

std::vector<int> SlotsIn(const rpg::game::DataProvider_Zip& archive);  // that hold a hero

// Once, with the blob that was found, if any. Until then the archive is empty, and is not written. In place of a blob
// that is damaged it takes the file, or the one before that; and so for a part that is damaged.
void OpenArchive(vald::ByteView data);
rpg::game::DataProvider_Zip& zipProvider();
rpg::game::IDataProviderExt& dataProvider();  // its entries as records
void OnDamagedEntry();                        // one that is there, but isn't what it should be, is about to be replaced
// Both warn the player and keep a copy: the next save drops what this version, or its content, doesn't know.
void OnNewerSlot();
void OnUnknownItems();

std::shared_ptr<rpg::game::DataProvider_Zip> LastSaved();  // as it is on the disk; empty without a file
bool SaveToFile();  // false when it has failed by the end of the call; the games service may still fail later
vald::Bytes GetSaveData();

}  // namespace App
