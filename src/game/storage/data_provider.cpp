#include "game/storage/data_provider.h"

#include "runtime/core/log_limits.h"

namespace rpg::game {

std::string DataSerializer_Json::Serialize(RecordView data) const {
  return vald::ToJSON(data, data.storedTags());
}

bool DataSerializer_Json::DeserializeInto(std::string_view stored, const rt::Type& type, void* value) const {
  return vald::FromJSON(type, value, stored);
}

bool DataProvider::SaveString(std::string_view id, std::string text) {
  return m_provider->SaveString(id, std::move(text));
}

std::shared_ptr<IDataProviderExt> DataProvider::GetSubprovider(std::string_view path, PathModifier pathModifier) {
  auto inner = m_provider->GetSubprovider(path, std::move(pathModifier));
  return inner ? std::make_shared<DataProvider>(std::move(inner), m_serializer) : nullptr;
}

bool DataProvider::LoadRecord(std::string_view id, const rt::Type& type, void* value) const {
  int lines = 8;  // a save may hold thousands of things to repair
  rt::LogRation ration(lines);
  return m_serializer->DeserializeInto(LoadString(id), type, value);
}

bool DataProvider::SaveRecord(std::string_view id, RecordView data) {
  return SaveString(id, m_serializer->Serialize(data));
}

std::string DataReader::LoadString(std::string_view id) const {
  return m_serializer->Deserialize<std::string>(m_provider->LoadString(id)).value_or("");
}

bool DataReader::LoadRecord(std::string_view id, const rt::Type& type, void* value) const {
  return m_serializer->DeserializeInto(m_provider->LoadString(id), type, value);
}

}  // namespace rpg::game
