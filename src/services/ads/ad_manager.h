#pragma once

#include "runtime/core/type.h"
#include "services/ads/ad_systems.h"

namespace vald::ads {

// Decides where and when an ad may be shown, and by which network. The game doesn't use it: it never calls Init, and
// until then all functions return false, 0 or "". The rules are the stored file "ads.params", or else the content's
// "Core/vald_data":
//
//   {"ads": {"<platform>": {"ads": {"goodExp": 3, "places": {"map": {"prob": 0.5, "checkExp": true}},
//                                   "priorities": {"<network>": 2}},
//                           "moreApp": {"<network>": 1}, "rewardedVideo": {"<network>": 1}}}}
class AdManager {
 public:
  static constexpr float MID_ADS_TIME = 180;  // real seconds between two ads, at least

  struct AdPlace {
    float prob = 0;        // the probability that LoadAd loads an ad
    bool checkExp = true;  // only for a player with enough experience
    bool ready = false;    // loaded and not yet shown
  };
  struct AdParams {
    struct AdPriority {
      std::string adName;
      float priority = 0;
    };
    int adsGoodExp = 3;
    rt::OrderedMap<std::string, AdPlace> adsPlaces{{"app_launch", {1}},
                                                   {"app_resume", {1}},
                                                   {"main_menu", {1}},
                                                   {"map", {1}},
                                                   {"options", {1}},
                                                   {"level_complete", {1}},
                                                   {"tutorial_start", {0, false}},
                                                   {"tutorial_end", {0, false}},
                                                   {"tutorial_skip", {0, false}}};
    std::vector<AdPriority> adSystems;                               // the network is drawn from these, by weight
    std::vector<AdPriority> moreAppPriority, rewardedVideoPriority;  // the highest first

    std::string GetAdSystemName() const;
  };
  // The networks of this build.
  struct NetworkFactories {
    // Each creates a network by its name, or returns null.
    std::function<std::shared_ptr<IAdSystem>(std::string_view name)> CreateAdSystem;
    std::function<std::shared_ptr<IMoreAppAd>(std::string_view name)> CreateMoreAppAd;
    std::function<std::shared_ptr<IRewardedVideoAdSystem>(std::string_view name)> CreateRewardedVideoAdSystem;
    bool testMode = false;  // the networks write logs, and ads need no pause between them
  };

  static void Init();  // without any network; only the first call of an Init counts
  static void Init(const NetworkFactories& networks);
  static std::optional<AdParams> LoadAdParams(std::string_view jsonString);  // nullopt without rules for this platform
  static void SetAdsParams(std::string_view jsonString);                     // stores valid rules for the next run
  static void SetNoAdsMode(bool enable);
  static void SetExperience(int value);
  static void ManualUpdate();

  static bool LoadAd(std::string_view adPlace);
  static bool ShowAd(std::string_view adPlace);

  static bool LoadMoreApp(std::string_view adPlace);  // chooses the network that the next three functions ask
  static bool ShowMoreApp(std::string_view adPlace);
  static int GetMoreAppBadges(std::string_view adPlace);
  static bool MoreAppAvailableWhenZero(std::string_view adPlace);

  static bool isRewardedVideoSupported();
  static bool onVideo();
  static int GetVideoReward(std::string_view reward);  // the sum of all networks
  static void DropVideoReward(std::string_view reward);
  static bool IsVideoAvailable(std::string_view reward);  // chooses the network that the next three functions ask
  static std::string GetVideoRewardCurrencyName(std::string_view reward);
  static int GetVideoRewardAmount(std::string_view reward);
  static bool ShowRewardedVideo(std::string_view reward);
};

}  // namespace vald::ads
