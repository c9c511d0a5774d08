#include "game/storage/data_provider.h"

#include "foundation/log.h"
#include "game/location/location.h"
#include "game/storage/unknown_items.h"
#include "runtime/core/json_content.h"
#include "runtime/core/json_limits.h"
#include "runtime/core/log_limits.h"

namespace rpg::game {

// Limits the number of values in a record, so that a forged save can't use up the memory. A running game holds one
// location's state and a handful of other records, which in the worst case take 64 MB together. The longest game writes
// only a fraction of these numbers.
static bool HasAllowedSize(std::string_view id, const rt::Type& type, std::string_view text) {
  const rt::Type& record = type.kind == rt::Kind::Shared ? type.element() : type;
  if (!rt::HoldsMoreValuesThan(record.Is(rt::TypeOf<location::LocationState>()) ? 100000 : 30000, text)) return true;
  vald::LOG::ErrorF("DataProvider: {0} holds too many values", id);
  return false;
}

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
  return inner ? std::make_shared<DataProvider>(std::move(inner), m_serializer, m_onDamaged) : nullptr;
}

bool DataProvider::LoadRecord(std::string_view id, const rt::Type& type, void* value) const {
  int lines = 2;  // log lines; a save may hold thousands of things to repair
  rt::ScopedLogLimit logLimit(lines);
  std::string text = LoadString(id);
  if (HasAllowedSize(id, type, text) && m_serializer->DeserializeInto(text, type, value)) return true;
  if (m_onDamaged && !text.empty()) m_onDamaged();
  return false;
}

bool DataProvider::SaveRecord(std::string_view id, RecordView data) {
  std::string text = m_serializer->Serialize(data);
  if (const std::string whole = KeepUnknownItems(LoadString(id), text);
      whole.size() > text.size() && HasAllowedSize(id, *data.type, whole))
    text = whole;
  // If the record couldn't be loaded again, keeps the old entry: SaveString refuses an empty text.
  if (!HasAllowedSize(id, *data.type, text)) text.clear();
  return SaveString(id, std::move(text));
}

std::string DataReader::LoadString(std::string_view id) const {
  return m_serializer->Deserialize<std::string>(m_provider->LoadString(id)).value_or("");
}

bool DataReader::LoadRecord(std::string_view id, const rt::Type& type, void* value) const {
  const std::string text = m_provider->LoadString(id);
  if (text.empty()) return false;
  try {
    rt::ReadContent(type, value, text);
    return true;
  } catch (const std::exception& error) {
    vald::LOG::ErrorF("{0}: {1}", id, error.what());
    return false;
  }
}

}  // namespace rpg::game
