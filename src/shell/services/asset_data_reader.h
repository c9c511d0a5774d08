#pragma once

#include "game/storage/interfaces.h"

namespace rt {
class TextAsset;
}

namespace rpg {

// The text assets of the content, by id. The modifier gets the whole path: "Locations/" and ".location" lead from
// "level_camp" to the file Locations/level_camp.location.json. An asset that is missing and an id that could leave the
// folder give none and one error line, also from Exist; an empty id gives none alone.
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
