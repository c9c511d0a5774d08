#pragma once

#include "game/storage/interfaces.h"

namespace rpg::location {
class LocationInfo;
}

// Loads the records of the content.
namespace App {

const std::shared_ptr<const rpg::game::IDataSerializer>& serializer();  // shared by all providers and readers
const rpg::game::IDataReader& assetReader();                            // reads assets by path

// By location id; a subquest is "<location>.<subquest>".
std::shared_ptr<rpg::game::IDataReader> CreateLocationProvider();
std::shared_ptr<rpg::game::IDataReader> CreateQuestProvider();
std::shared_ptr<rpg::location::LocationInfo> LoadLocationInfo(std::string_view locationID);

template <class T>
vald::Loaded<T> LoadParams(std::string_view path) {
  return assetReader().Load<T>(path);
}

}  // namespace App
