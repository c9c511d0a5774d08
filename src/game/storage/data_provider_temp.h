#pragma once

#include "game/storage/interfaces.h"

namespace rpg::game {

// Texts in memory that are never written to a file: what a guest has got from the master, and the "save" of a survival
// game. With a serializer it can load records. Saving a record does nothing, but returns true: to keep records, wrap it
// in a DataProvider.
class DataProvider_Temp : public IDataProviderExt {
 public:
  using Data = rt::OrderedMap<std::string, std::string>;  // by full path

  explicit DataProvider_Temp(std::shared_ptr<Data> data = {}, std::shared_ptr<const IDataSerializer> serializer = {},
                             std::string subpath = {}, PathModifier pathModifier = {});

  void SetData(std::string_view path, std::string text) { (*m_data)[path] = std::move(text); }  // the full path
  std::string GetPath(std::string_view sub) const;

  bool Exist(std::string_view id) const override { return m_data->contains(GetPath(id)); }
  std::string LoadString(std::string_view id) const override;
  bool SaveString(std::string_view id, std::string text) override;
  void Delete(std::string_view id) override { m_data->erase(GetPath(id)); }
  void DeleteFolder(std::string_view path) override { Delete(path); }  // deletes only that one entry, nothing below it
  std::shared_ptr<IDataProviderExt> GetSubprovider(std::string_view path, PathModifier pathModifier = {}) override;

 private:
  bool LoadRecord(std::string_view id, const rt::Type& type, void* value) const override;
  bool SaveRecord(std::string_view, RecordView) override { return true; }

  std::shared_ptr<Data> m_data;
  std::shared_ptr<const IDataSerializer> m_serializer;
  DataPath m_path;
};

}  // namespace rpg::game
