#include "game/storage/data_provider_temp.h"

#include <algorithm>

namespace rpg::game {

DataProvider_Temp::DataProvider_Temp(std::shared_ptr<Data> data, std::shared_ptr<const IDataSerializer> serializer,
                                     std::string subpath, PathModifier pathModifier)
    : m_data(data ? std::move(data) : std::make_shared<Data>()),
      m_serializer(std::move(serializer)),
      m_path{std::move(subpath), std::move(pathModifier)} {}

std::string DataProvider_Temp::GetPath(std::string_view sub) const {
  std::string path = m_path.FullPathOf(sub);
  std::ranges::replace(path, '\\', '/');
  return path;
}

std::string DataProvider_Temp::LoadString(std::string_view id) const {
  const std::string* text = m_data->Get(GetPath(id));
  return text ? *text : std::string();
}

bool DataProvider_Temp::SaveString(std::string_view id, std::string text) {
  if (id.empty() || !IsSavableText(id, text)) return false;
  SetData(GetPath(id), std::move(text));
  return true;
}

std::shared_ptr<IDataProviderExt> DataProvider_Temp::GetSubprovider(std::string_view path, PathModifier pathModifier) {
  return std::make_shared<DataProvider_Temp>(m_data, m_serializer, GetPath(path),
                                             pathModifier ? pathModifier : m_path.modifier);
}

bool DataProvider_Temp::LoadRecord(std::string_view id, const rt::Type& type, void* value) const {
  return m_serializer && m_serializer->DeserializeInto(LoadString(id), type, value);
}

}  // namespace rpg::game
