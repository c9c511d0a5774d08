#include "services/ads/ad_params.h"

RT_DESCRIBE_NESTED(AdParams, Params) {
  RT_EDITOR(_AppID, _AppParam);
}
RT_DESCRIBE_NESTED(AdParams, Zone) {
  RT_EDITOR(_Name, _ID, _IDAndroid, _Currency);
}
RT_DESCRIBE_NESTED(AdParams, Place) {
  RT_EDITOR(_Name, _ID);
}
RT_DESCRIBE(AdParams) {
  RT_EDITOR(_Android, _Zones, _Plases);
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
