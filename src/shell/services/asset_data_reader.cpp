#include "shell/services/asset_data_reader.h"

#include "engine/resource_helper.h"

namespace rpg {

std::string AssetDataReader::LoadString(std::string_view id) const {
  const rt::TextAsset* asset = LoadAsset(id);
  return asset ? std::string(asset->text()) : std::string();
}

std::optional<vald::Bytes> AssetDataReader::Load(std::string_view id) const {
  const rt::TextAsset* asset = LoadAsset(id);
  if (!asset) return {};
  return vald::Bytes(asset->bytes.begin(), asset->bytes.end());
}

const rt::TextAsset* AssetDataReader::LoadAsset(std::string_view id) const {
  if (id.empty() || !game::IsValidDataID(id)) return nullptr;
  std::string path = m_path.Join(id);
  return vald::engine::ResourceHelper::Load<rt::TextAsset>(m_path.modifier ? m_path.modifier(path) : path);
}

}  // namespace rpg
