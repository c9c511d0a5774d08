#include "game/storage/data_provider.h"

#include "foundation/log.h"
#include "runtime/core/json.h"
#include "runtime/core/log_limits.h"

namespace rpg::game {

std::string DataSerializer_Json::Serialize(RecordView data) const {
  constexpr std::size_t kSurelyReadable = 200000;  // bytes: too few for the most values that a reader takes
  std::string text = vald::ToJSON(data, data.storedTags()), error;
  if (rt::Json tree; text.size() <= kSurelyReadable || rt::Json::Parse(text, tree, &error)) return text;
  vald::LOG::ErrorF("ToJSON: it could not be read again: {0}", error);
  return {};
}

bool DataSerializer_Json::DeserializeInto(std::string_view stored, const rt::Type& type, void* value) const {
  return vald::FromJSON(type, value, stored);
}

bool DataProvider::SaveString(std::string_view id, std::string text) {
  return m_provider->SaveString(id, std::move(text));
}

std::shared_ptr<IDataProviderExt> DataProvider::GetSubprovider(std::string_view path, PathModifier pathModifier) {
  auto inner = m_provider->GetSubprovider(path, std::move(pathModifier));
  return inner ? std::make_shared<DataProvider>(std::move(inner), m_serializer, m_onDamaged) : nullptr;
}

bool DataProvider::LoadRecord(std::string_view id, const rt::Type& type, void* value) const {
  int lines = 8;  // a save may hold thousands of things to repair
  rt::LogRation ration(lines);
  std::string text = LoadString(id);
  if (m_serializer->DeserializeInto(text, type, value)) return true;
  if (m_onDamaged && !text.empty()) m_onDamaged();
  return false;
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
