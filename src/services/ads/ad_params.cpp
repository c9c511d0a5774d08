#include "services/ads/ad_params.h"

RT_DESCRIBE_NESTED(AdParams, Params) {
  type.editor("_AppID", &Params::_AppID).editor("_AppParam", &Params::_AppParam);
}
RT_DESCRIBE_NESTED(AdParams, Zone) {
  type.editor("_Name", &Zone::_Name)
      .editor("_ID", &Zone::_ID)
      .editor("_IDAndroid", &Zone::_IDAndroid)
      .editor("_Currency", &Zone::_Currency);
}
RT_DESCRIBE_NESTED(AdParams, Place) {
  type.editor("_Name", &Place::_Name).editor("_ID", &Place::_ID);
}
RT_DESCRIBE(AdParams) {
  type.editor("_Android", &AdParams::_Android)
      .editor("_Zones", &AdParams::_Zones)
      .editor("_Plases", &AdParams::_Plases);
}

std::vector<vald::ads::VideoZone> AdParams::GetZones() const {
  std::vector<vald::ads::VideoZone> zones;
  for (const Zone& zone : _Zones) {
    const std::string& id = zone._IDAndroid.empty() ? zone._ID : zone._IDAndroid;
    if (!zone._Name.empty() && !zone._Currency.empty() && !id.empty())
      zones.push_back({zone._Name, id, zone._Currency});
  }
  return zones;
}

std::vector<vald::ads::AdPlace> AdParams::GetPlaces() const {
  std::vector<vald::ads::AdPlace> places;
  for (const Place& place : _Plases)
    if (!place._Name.empty() && !place._ID.empty()) places.push_back({place._Name, place._ID});
  return places;
}
