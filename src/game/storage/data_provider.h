#pragma once

#include "game/storage/interfaces.h"

namespace rpg::game {

class DataSerializer_Json : public IDataSerializer {
 public:
  std::string Serialize(RecordView data) const override;
  bool DeserializeInto(std::string_view stored, const rt::Type& type, void* value) const override;
};

// Saves and loads records in a store of texts, by a serializer. Texts are saved and loaded unchanged.
class DataProvider : public IDataProviderExt {
 public:
  // `onDamaged` is called for each text that exists but can't be loaded, also by sub-providers.
  DataProvider(std::shared_ptr<IDataProviderExt> provider, std::shared_ptr<const IDataSerializer> serializer,
               void (*onDamaged)() = nullptr)
      : m_provider(std::move(provider)), m_serializer(std::move(serializer)), m_onDamaged(onDamaged) {}

  bool Exist(std::string_view id) const override { return m_provider->Exist(id); }
  std::string LoadString(std::string_view id) const override { return m_provider->LoadString(id); }
  bool SaveString(std::string_view id, std::string text) override;
  void Delete(std::string_view id) override { m_provider->Delete(id); }
  void DeleteFolder(std::string_view path) override { m_provider->DeleteFolder(path); }
  std::shared_ptr<IDataProviderExt> GetSubprovider(std::string_view path, PathModifier pathModifier = {}) override;

 private:
  bool LoadRecord(std::string_view id, const rt::Type& type, void* value) const override;
  bool SaveRecord(std::string_view id, RecordView data) override;

  std::shared_ptr<IDataProviderExt> m_provider;
  std::shared_ptr<const IDataSerializer> m_serializer;
  void (*m_onDamaged)();
};

// Loads records from a store of texts, by a serializer. Texts go through the serializer, too: in the store they are in
// quotes.
class DataReader : public IDataReader {
 public:
  DataReader(std::shared_ptr<const IDataReader> provider, std::shared_ptr<const IDataSerializer> serializer)
      : m_provider(std::move(provider)), m_serializer(std::move(serializer)) {}

  bool Exist(std::string_view id) const override { return m_provider->Exist(id); }
  std::string LoadString(std::string_view id) const override;

 private:
  bool LoadRecord(std::string_view id, const rt::Type& type, void* value) const override;

  std::shared_ptr<const IDataReader> m_provider;
  std::shared_ptr<const IDataSerializer> m_serializer;
};

class EmptyDataReader : public IDataReader {
 public:
  bool Exist(std::string_view) const override { return false; }
  std::string LoadString(std::string_view) const override { return {}; }

 private:
  bool LoadRecord(std::string_view, const rt::Type&, void*) const override { return false; }
};

}  // namespace rpg::game
