/*
 * Drives AdManager against two fake networks and checks which one is asked and when an ad may
 * appear. Rules come as JSON from a data file or from SetAdsParams(), Start() hands over the
 * networks, and LoadAd() has to succeed before ShowAd() can. Time and chance are scripted through
 * Wait() and ScriptedRandom, so results depend on the exact order of calls.
 */
#include "foundation/file_utils.h"
#include "foundation/game_time.h"
#include "kit/scripted_random.h"
#include "services/ads/ad_manager.h"
#include "services/ads/ad_params.h"
#include "services_kit.h"

namespace services_test {
namespace {

using namespace vald::ads;
using Text = std::string_view;

// Offers everything. Its answers are its `number`, so they tell who has been asked.
struct Network : IAdSystem, IMoreAppAd, IRewardedVideoAdSystem {
  int number = 0;
  bool available = true;
  OnDismissAds dismiss;

  // Keeps the callback so that a test can close the ad itself by calling `dismiss`.
  void Init(OnDismissAds callback, bool, bool) override { dismiss = callback; }
  bool LoadAd(Text) override { return available; }
  bool ShowAd(Text) override { return available; }
  int GetMoreAppBadges(Text) override { return available ? number : 0; }
  bool MoreAppAvailableWhenZero(Text) override { return false; }
  bool LoadMoreApp(Text) override { return true; }
  bool ShowMoreApp(Text) override { return available; }
  bool onVideo() override { return false; }
  bool IsVideoAvailable(Text) override { return available; }
  int GetVideoReward(Text) override { return number; }
  void DropVideoReward(Text) override { number = 0; }
  std::string GetVideoRewardCurrencyName(Text) override { return "coins"; }
  int GetVideoRewardAmount(Text) override { return number; }
  bool ShowRewardedVideo(Text) override { return available; }
  void ManualUpdate() override {}
};

class AdsTest : public kit::PeerTest {
 protected:
  AdsTest() { vald::engine::FileUtils::Init(); }

  static std::string Rules(std::string members) { return R"({"ads": {"desktop": {)" + members + "}}}"; }
  // The build has the networks "one" and "two".
  void Start() {
    // One creator fills all three slots, since Network implements the three interfaces. An unknown
    // name gives null, which is how "absent" can have a priority but no network.
    auto create = [this](Text name) { return name == "one" ? one : name == "two" ? two : nullptr; };
    one->number = 1;
    two->number = 2;
    AdManager::Init({create, create, create});
  }
  static void Wait(int seconds) {
    // Game time is updated after each single second, so it sees small steps and not one long jump.
    while (seconds-- > 0) {
      rt::Clock::current().Advance(1);
      vald::GameTime::Update(false);
    }
  }

  std::shared_ptr<Network> one = std::make_shared<Network>(), two = std::make_shared<Network>();
};

TEST_F(AdsTest, NoAdIsOfferedWithoutAdNetwork) {
  AddFile("Core/vald_data.json", Rules(R"("ads": {"priorities": {"one": 1}}, "moreApp": {"one": 1})"));
  // The first pass asks before Init() has been called in this test, the second after an Init()
  // without creators. Neither may log anything.
  for (int started = 0; started < 2; ++started) {
    AdManager::SetExperience(9);
    EXPECT_FALSE(AdManager::LoadAd("map") || AdManager::ShowAd("map") || AdManager::LoadMoreApp("map") ||
                 AdManager::IsVideoAvailable("coins") || AdManager::isRewardedVideoSupported());
    AdManager::Init();
  }
  EXPECT_EQ(log.lines(), Lines{});
}

TEST_F(AdsTest, IncompleteOrInvalidAdRulesAreIgnored) {
  for (const char* none : {"", "{", "[]", R"({"ads": {"android": {}}})", R"({"ads": {"desktop": []}})"})
    EXPECT_FALSE(AdManager::LoadAdParams(none)) << none;
  // Without an "ads" member the defaults apply: nine places and an experience of 3. Once the
  // member is there, as below, an absent goodExp becomes 0 and the default places are gone.
  EXPECT_EQ(AdManager::LoadAdParams(Rules(""))->adsPlaces.size(), 9u);
  EXPECT_EQ(AdManager::LoadAdParams(Rules(""))->adsGoodExp, 3);

  auto rules = *AdManager::LoadAdParams(Rules(R"("ads": {"priorities": {"a": 1, "none": 0, "b": 3.0, "odd": "5"},
      "places": {"map": {"prob": 1, "checkExp": true}, "half": {"prob": 0.5}, "inn": {"prob": 0.5, "checkExp": false}}})"));
  EXPECT_EQ(rules.adsGoodExp, 0);
  // Only "inn" stays: "half" has no checkExp, and "map" gives its prob as the whole number 1.
  ASSERT_EQ(rules.adsPlaces.size(), 1u);
  EXPECT_EQ(rules.adsPlaces["inn"].prob, 0.5f);
  // The weights 1 and 3 add up to 4, so "a" owns the draws below 0.25 and "b" the rest. The zero
  // and the string "5" add nothing.
  kit::ScriptedRandom draws{0.24, 0.25, 0.99};
  for (const char* drawn : {"a", "b", "b"}) EXPECT_EQ(rules.GetAdSystemName(), drawn);
}

TEST_F(AdsTest, AdAppearsOnlyWhenAllRulesAllowIt) {
  AddFile("Core/vald_data.json", Rules(""));
  AdManager::SetAdsParams(Rules(R"("ads": {"goodExp": 3, "priorities": {"absent": 9, "two": 1},
                                           "places": {"map": {"prob": 0.5, "checkExp": true}}})"));
  // Text that holds no rules leaves the ones set just before in force.
  AdManager::SetAdsParams("no rules");
  kit::ScriptedRandom draws{0, 0, 0.6};
  draws.ThenAlways(0.5);
  Start();

  AdManager::SetExperience(2);
  EXPECT_FALSE(AdManager::LoadAd("map"));
  AdManager::SetExperience(3);
  // Experience is now sufficient, but 0.6 lies above the place's prob of 0.5. The 0.5 drawn from
  // then on lets it through.
  EXPECT_FALSE(AdManager::LoadAd("map")) << "its chance";
  EXPECT_FALSE(AdManager::LoadAd("options"));
  // The loads so far were all refused, so there is nothing to show.
  EXPECT_FALSE(AdManager::ShowAd("map"));
  EXPECT_TRUE(AdManager::LoadAd("map") && AdManager::ShowAd("map"));
  EXPECT_FALSE(AdManager::LoadAd("map")) << "one is on the screen";

  two->dismiss();
  // The pause between ads counts from the dismissal and ends between 179 and 181 seconds. It holds
  // back showing but not loading.
  Wait(179);
  EXPECT_TRUE(AdManager::LoadAd("map"));
  EXPECT_FALSE(AdManager::ShowAd("map"));
  Wait(2);
  // This mode blocks showing but keeps the loaded ad, which appears without another LoadAd() once
  // the mode is off.
  AdManager::SetNoAdsMode(true);
  EXPECT_FALSE(AdManager::ShowAd("map"));
  AdManager::SetNoAdsMode(false);
  EXPECT_TRUE(AdManager::ShowAd("map"));
}

TEST_F(AdsTest, FirstAvailableNetworkByPriorityIsChosen) {
  AddFile("Core/vald_data.json", Rules(R"("moreApp": {"one": 1, "two": 5}, "rewardedVideo": {"one": 1, "two": 5})"));
  Start();
  // IsVideoAvailable() is what picks the network, so before its first call there is no amount to
  // report.
  EXPECT_EQ(AdManager::GetVideoRewardAmount("gold"), 0);
  auto chosen = [] {
    // Both picks are made before the tuple is built, because the order in which its arguments are
    // evaluated is not fixed and the numbers depend on the picks.
    bool page = AdManager::LoadMoreApp("map"), video = AdManager::IsVideoAvailable("gold");
    return std::tuple(page, AdManager::GetMoreAppBadges("map"), video, AdManager::GetVideoRewardAmount("gold"));
  };
  EXPECT_EQ(chosen(), std::tuple(true, 2, true, 2));
  two->available = false;
  EXPECT_EQ(chosen(), std::tuple(true, 1, true, 1));
  one->available = false;
  // With no network available the badges fall to 0, but the video amount still comes from "one",
  // the last network picked.
  EXPECT_EQ(chosen(), std::tuple(false, 0, false, 1));

  // Rewards are summed over both networks, available or not: 1 + 2 = 3. Dropping clears each of
  // them.
  EXPECT_EQ(AdManager::GetVideoReward("gold"), 3);
  AdManager::DropVideoReward("gold");
  EXPECT_EQ(AdManager::GetVideoReward("gold"), 0);
}

TEST_F(AdsTest, IncompleteZonesAndPlacesAreIgnored) {
  AdParams params;
  // The third value of a zone wins when it is filled, so "b" gives 2, while "a" falls back to 1.
  // "c" has neither and "d" has no currency, so both are left out. A place needs a name and an ID.
  params._Zones = {{"a", "1", "", "coins"}, {"b", "1", "2", "coins"}, {"c", "", "", "coins"}, {"d", "1"}};
  params._Plases = {{"map", ""}, {"inn", "3"}, {"", "4"}};
  Lines found;
  for (const VideoZone& zone : params.GetZones()) found.push_back(zone.name + zone.id);
  for (const AdPlace& place : params.GetPlaces()) found.push_back(place.name + place.id);
  EXPECT_EQ(found, (Lines{"a1", "b2", "inn3"}));
}

}  // namespace
}  // namespace services_test
