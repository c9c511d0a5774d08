#pragma once

#include "game/storage/interfaces.h"

namespace rt {
class TextAsset;
}

namespace rpg {

// Reads the content's text assets by id. The modifier gets the whole path: with the folder "Locations/" and a modifier
// that appends ".location", the id "level_camp" stands for the file Locations/level_camp.location.json. If an asset is
// missing or an id could lead out of the folder, the result is empty and an error is logged, even by Exist. An empty id
// gives an empty result without an error.
class AssetDataReader : public game::IDataReader, public game::IBinaryDataReader {
 public:
  explicit AssetDataReader(std::string subpath = {}, game::PathModifier pathModifier = {})
      : m_path{std::move(subpath), std::move(pathModifier)} {}

  bool Exist(std::string_view id) const override { return LoadAsset(id); }
  std::string LoadString(std::string_view id) const override;
  std::optional<vald::Bytes> Load(std::string_view id) const override;
  using IDataReader::Load;

 private:
  const rt::TextAsset* LoadAsset(std::string_view id) const;

  game::DataPath m_path;
};

}  // namespace rpg
