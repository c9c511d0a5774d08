#pragma once

#include <functional>
#include <string>
#include <string_view>

// Interfaces of advertising networks. The game has no such network.
namespace vald::ads {

using OnDismissAds = std::function<void()>;  // called when an ad was closed

class IAdBackEnd {
 public:
  virtual ~IAdBackEnd() = default;
  virtual void Init(OnDismissAds dismissCallback, bool testMode, bool enableLogging) = 0;
};

// Ads between two screens
class IAdSystem : public IAdBackEnd {
 public:
  virtual bool LoadAd(std::string_view adPlace) = 0;
  virtual bool ShowAd(std::string_view adPlace) = 0;
};

// A page of other games
class IMoreAppAd : public IAdBackEnd {
 public:
  virtual int GetMoreAppBadges(std::string_view adPlace) = 0;
  virtual bool MoreAppAvailableWhenZero(std::string_view adPlace) = 0;
  virtual bool LoadMoreApp(std::string_view adPlace) = 0;
  virtual bool ShowMoreApp(std::string_view adPlace) = 0;
};

class IRewardedVideoAdSystem : public IAdBackEnd {
 public:
  virtual bool onVideo() = 0;  // whether a video is playing
  virtual bool IsVideoAvailable(std::string_view reward) = 0;
  virtual int GetVideoReward(std::string_view reward) = 0;  // the amount that was earned and not yet dropped
  virtual void DropVideoReward(std::string_view reward) = 0;
  virtual std::string GetVideoRewardCurrencyName(std::string_view reward) = 0;
  virtual int GetVideoRewardAmount(std::string_view reward) = 0;
  virtual bool ShowRewardedVideo(std::string_view reward) = 0;
  virtual void ManualUpdate() = 0;
};

struct VideoZone {
  std::string name, id, currency;
};

struct AdPlace {
  std::string name, id;
};

}  // namespace vald::ads
