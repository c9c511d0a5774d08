#pragma once

#include "game/storage/interfaces.h"

namespace rpg::game {

// The texts of the archive that holds all of a player's saves, in memory. The password belongs to the form and protects
// nothing: every entry is outside input. An id that could leave its folder names no entry, and is logged.
class DataProvider_Zip : public IDataProviderExt {
 public:
  // No bytes are an empty archive. So are bytes that can't be read, but those are logged, and make it `unreadable`.
  explicit DataProvider_Zip(vald::ByteView data = {}, std::string_view password = {});

  // The player's saves may still be in those bytes: Save refuses to replace them until somebody has put them aside and
  // allows it.
  bool unreadable() const;
  void AllowOverwrite();
  bool damaged() const;  // some entries could not be read: they are left out, and the others are good
  const std::vector<std::string>& lost() const;  // see rt::Archive
  std::vector<std::string> names() const;        // of all entries, whichever provider is asked

  // The whole archive, for the caller to store. Throws std::runtime_error.
  vald::Bytes Save() const;
  using IDataWriter::Save;

  // All that `changes` does to the archive, through whichever provider, or none of it: false when one of its saves has
  // failed, and an error that it throws goes on to the caller. Meanwhile Save gives the archive as it was before.
  bool SaveTogether(const std::function<void()>& changes);

  bool Exist(std::string_view id) const override;
  std::string LoadString(std::string_view id) const override;
  bool SaveString(std::string_view id, std::string text) override;
  void Delete(std::string_view id) override;
  void DeleteFolder(std::string_view path) override;  // by its full name in the archive, whichever provider is asked
  std::shared_ptr<IDataProviderExt> GetSubprovider(std::string_view path, PathModifier pathModifier = {}) override;

 private:
  struct ZipFileWrapper;
  std::shared_ptr<ZipFileWrapper> m_zip;  // shared with all sub-providers
  DataPath m_path;
};

}  // namespace rpg::game
