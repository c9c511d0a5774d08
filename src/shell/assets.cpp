#include "shell/assets.h"

#include "data/global_params.h"
#include "game/location/location.h"
#include "game/storage/data_provider.h"
#include "shell/services/asset_data_reader.h"

namespace App {

using namespace rpg;
using namespace rpg::game;

static std::shared_ptr<IDataReader> ReaderOf(std::string_view folder, PathModifier modifier) {
  return std::make_shared<DataReader>(std::make_shared<AssetDataReader>(std::string(folder), modifier), serializer());
}

const std::shared_ptr<const IDataSerializer>& serializer() {
  static const std::shared_ptr<const IDataSerializer> json = std::make_shared<DataSerializer_Json>();
  return json;
}

const IDataReader& assetReader() {
  static const std::shared_ptr<IDataReader> reader = ReaderOf({}, {});
  return *reader;
}

std::shared_ptr<IDataReader> CreateLocationProvider() {
  return ReaderOf(GlobalParams::LOCATIONS_PATH, MakeEndingAppender(".location"));
}

std::shared_ptr<IDataReader> CreateQuestProvider() {
  return ReaderOf(GlobalParams::LOCATIONS_PATH, MakeEndingAppender(".quest"));
}

std::shared_ptr<location::LocationInfo> LoadLocationInfo(std::string_view locationID) {
  if (locationID.empty()) return nullptr;
  return LoadParams<location::LocationInfo>(location::LocationInfo::GetLocationInfoPath(locationID));
}

}  // namespace App
