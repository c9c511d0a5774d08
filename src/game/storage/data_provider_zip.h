#pragma once

#include "game/storage/interfaces.h"
#include "runtime/core/archive.h"

namespace rpg::game {

// The archive that holds all of a player's saves, in memory. The password is part of the file format and protects
// nothing, so no entry can be trusted. An id that leads out of its folder is logged, and finds no entry.
class DataProvider_Zip : public IDataProviderExt {
 public:
  // Empty data give an empty archive. Data that can't be read give one, too, but this is logged, and makes it
  // `unreadable`.
  explicit DataProvider_Zip(vald::ByteView data = {}, std::string_view password = {});

  // The player's saves may still be in the unreadable data: Save refuses to replace them until the caller has made a
  // backup and called AllowOverwrite.
  bool unreadable() const;
  void AllowOverwrite();
  bool damaged() const;  // some entries couldn't be read and are missing here; the others are fine
  const std::vector<std::string>& lost() const;  // see rt::Archive
  rt::Archive::Fingerprint FingerprintOf(std::string_view id) const;
  std::vector<std::string> names() const;  // the names of all entries in the archive, even when a sub-provider is asked

  // The whole archive, for the caller to store. Throws std::runtime_error.
  vald::Bytes Save() const;
  using IDataWriter::Save;

  // A transaction. Keeps all that `changes` does to the archive, through whichever provider, or nothing of it: false if
  // one of its saves has failed, and exceptions are passed on to the caller. Until it ends, Save returns the archive as
  // it was before.
  bool RunTransaction(const std::function<void()>& changes);
  // Runs `changes`, and then takes back all that they have done to the archive.
  void RunAndRollBack(const std::function<void()>& changes);

  bool Exist(std::string_view id) const override;
  std::string LoadString(std::string_view id) const override;
  bool SaveString(std::string_view id, std::string text) override;
  void Delete(std::string_view id) override;
  // `path` is the folder's full name in the archive, whichever provider is asked
  void DeleteFolder(std::string_view path) override;
  std::shared_ptr<IDataProviderExt> GetSubprovider(std::string_view path, PathModifier pathModifier = {}) override;

 private:
  struct ZipFileWrapper;
  std::shared_ptr<ZipFileWrapper> m_zip;  // shared with all sub-providers
  DataPath m_path;
};

}  // namespace rpg::game
