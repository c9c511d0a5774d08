#pragma once

#include "runtime/scene/component.h"
#include "services/ads/ad_systems.h"

// The game shows no ads. The ids under which an advertising network knows the game, its video zones and its places, as
// a scene sets them.
class AdParams : public rt::Component {
  RT_CLASS(AdParams, rt::Component)
 public:
  struct Params {
    RT_STRUCT(Params)
    std::string _AppID, _AppParam;
  };
  struct Zone {
    RT_STRUCT(Zone)
    std::string _Name, _ID, _IDAndroid, _Currency;
  };
  struct Place {
    RT_STRUCT(Place)
    std::string _Name, _ID;
  };

  Params _Android;
  std::vector<Zone> _Zones;
  std::vector<Place> _Plases;

  const std::string& appID() const { return _Android._AppID; }
  const std::string& appParam() const { return _Android._AppParam; }
  // Only the complete ones
  std::vector<vald::ads::VideoZone> GetZones() const;
  std::vector<vald::ads::AdPlace> GetPlaces() const;
};
