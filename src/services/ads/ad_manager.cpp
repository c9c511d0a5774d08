#include "services/ads/ad_manager.h"

#include "engine/platform.h"
#include "foundation/file_utils.h"
#include "foundation/game_time.h"
#include "foundation/json_data.h"
#include "foundation/log.h"
#include "foundation/random.h"
#include "runtime/core/peer.h"
#include "runtime/scene/resources.h"

namespace vald::ads {

using engine::FileUtils;
using math::Random;

namespace {

using Rules = AdManager::AdParams;

struct AdState {
  bool initialized = false, noAds = false, testMode = false;
  int goodExperience = 1;
  bool hasGoodExperience = false;

  std::shared_ptr<IAdSystem> adSystem;
  rt::OrderedMap<std::string, AdManager::AdPlace> adPlaces;
  bool onShowingAd = false;
  float lastAdsTime = std::numeric_limits<float>::lowest();

  std::vector<std::shared_ptr<IMoreAppAd>> moreApps;
  rt::OrderedMap<std::string, std::shared_ptr<IMoreAppAd>> currentMoreApps;  // by place
  std::vector<std::shared_ptr<IRewardedVideoAdSystem>> videoSystems;
  rt::OrderedMap<std::string, std::shared_ptr<IRewardedVideoAdSystem>> currentVideoSystems;  // by reward
};
rt::PerPeer<AdState> s_ads;

std::string StoredRulesFile() {
  return FileUtils::MakeDataFolderPath("ads.params");
}

std::vector<JsonValue> MembersOf(const JsonData& object) {
  return object.isObject() ? object.GetObjectEmumerator() : std::vector<JsonValue>();
}

std::vector<Rules::AdPriority> ReadPriorities(const JsonData& object) {
  std::vector<Rules::AdPriority> list;
  for (const JsonValue& member : MembersOf(object))
    if (Rules::AdPriority entry; member.GetPairKey(entry.adName) && member.GetPairValue_Float(entry.priority))
      list.push_back(entry);
  return list;
}

void ReadInterstitials(const JsonData& ads, Rules& rules) {
  ads.GetInt("goodExp", rules.adsGoodExp);
  if (ads.GetData("places").isObject()) rules.adsPlaces.clear();
  for (const JsonValue& member : MembersOf(ads.GetData("places"))) {
    std::string name;
    JsonData place;
    double prob;
    bool checkExp;
    if (member.GetPairKey(name) && member.GetPairValue_Object(place) && place.GetDouble("prob", prob) &&
        place.GetBool("checkExp", checkExp))
      rules.adsPlaces[name] = {float(prob), checkExp};
  }
  rules.adSystems = ReadPriorities(ads.GetData("priorities"));
  std::erase_if(rules.adSystems, [](const auto& entry) { return entry.priority <= 0; });
}

Rules CurrentRules() {
  if (auto stored = AdManager::LoadAdParams(FileUtils::ReadTextFile(StoredRulesFile()))) return *stored;
  auto* asset = rt::Resources::Load<rt::TextAsset>("Core/vald_data");
  if (!asset) return {};
  auto shipped = AdManager::LoadAdParams(asset->text());
  rt::Resources::Unload(asset);
  return shipped.value_or(Rules());
}

template <class BackEnd>
std::shared_ptr<BackEnd> Start(const std::function<std::shared_ptr<BackEnd>(std::string_view)>& create,
                               std::string_view name) {
  std::shared_ptr<BackEnd> backEnd = create ? create(name) : nullptr;
  if (backEnd) backEnd->Init([] { s_ads->onShowingAd = false; }, s_ads->testMode, s_ads->testMode);
  return backEnd;
}

bool ShouldShowAds(const AdManager::AdPlace& place) {
  return !s_ads->noAds && (!place.checkExp || s_ads->hasGoodExperience);
}

bool ShouldLoadAds(const AdManager::AdPlace& place) {
  return ShouldShowAds(place) && place.prob > 0 && place.prob >= Random::Default.nextFloat();
}

// The first back end that says yes becomes the chosen one.
template <class BackEnd, class Answer>
bool Choose(const std::vector<std::shared_ptr<BackEnd>>& all, Answer (BackEnd::*question)(std::string_view),
            std::string_view key, rt::OrderedMap<std::string, std::shared_ptr<BackEnd>>& chosen) {
  auto found = std::ranges::find_if(all, [&](auto& backEnd) { return bool((*backEnd.*question)(key)); });
  if (found != all.end()) chosen[key] = *found;
  return found != all.end();
}

template <class BackEnd, class Answer>
Answer CallChosenBackEnd(const rt::OrderedMap<std::string, std::shared_ptr<BackEnd>>& chosen,
                         Answer (BackEnd::*question)(std::string_view), std::string_view key) {
  auto* backEnd = chosen.Get(key);
  return backEnd ? (**backEnd.*question)(key) : Answer();
}

bool ChooseMoreApp(std::string_view place) {
  if (s_ads->moreApps.empty()) return false;
  s_ads->currentMoreApps[place] = s_ads->moreApps.front();
  return Choose(s_ads->moreApps, &IMoreAppAd::GetMoreAppBadges, place, s_ads->currentMoreApps) ||
         Choose(s_ads->moreApps, &IMoreAppAd::MoreAppAvailableWhenZero, place, s_ads->currentMoreApps);
}

}  // namespace

// --- Rules

std::string AdManager::AdParams::GetAdSystemName() const {
  float sum = 0;
  for (const AdPriority& entry : adSystems) sum += entry.priority;
  float drawn = sum * Random::Default.nextFloat(), passed = 0;
  for (const AdPriority& entry : adSystems)
    if (drawn < (passed += entry.priority)) return entry.adName;
  return adSystems.empty() ? "" : adSystems.front().adName;
}

std::optional<Rules> AdManager::LoadAdParams(std::string_view jsonString) {
  JsonData platform = JsonData::ParseJson(jsonString).GetData("ads").GetData(engine::Platform::name());
  if (!platform.isObject()) return std::nullopt;

  Rules rules;
  if (platform.GetData("ads").isObject()) ReadInterstitials(platform.GetData("ads"), rules);
  rules.moreAppPriority = ReadPriorities(platform.GetData("moreApp"));
  rules.rewardedVideoPriority = ReadPriorities(platform.GetData("rewardedVideo"));
  for (auto* list : {&rules.moreAppPriority, &rules.rewardedVideoPriority})
    std::ranges::stable_sort(*list, std::greater(), &Rules::AdPriority::priority);
  return rules;
}

void AdManager::SetAdsParams(std::string_view jsonString) {
  if (LoadAdParams(jsonString)) FileUtils::WriteFile(StoredRulesFile(), jsonString);
}

void AdManager::Init() {
  Init({.testMode = LOG::kDebug});
}

void AdManager::Init(const NetworkFactories& networks) {
  if (std::exchange(s_ads->initialized, true)) return;
  Rules rules = CurrentRules();
  s_ads->goodExperience = rules.adsGoodExp;
  s_ads->adPlaces = rules.adsPlaces;
  s_ads->testMode = networks.testMode;

  while (!s_ads->adSystem && !rules.adSystems.empty()) {
    std::string name = rules.GetAdSystemName();
    s_ads->adSystem = Start(networks.CreateAdSystem, name);
    std::erase_if(rules.adSystems, [&](const auto& entry) { return entry.adName == name; });
  }
  for (const auto& entry : rules.moreAppPriority)
    if (auto backEnd = Start(networks.CreateMoreAppAd, entry.adName)) s_ads->moreApps.push_back(backEnd);
  for (const auto& entry : rules.rewardedVideoPriority)
    if (auto backEnd = Start(networks.CreateRewardedVideoAdSystem, entry.adName))
      s_ads->videoSystems.push_back(backEnd);
}

void AdManager::SetNoAdsMode(bool enable) {
  s_ads->noAds = enable;
}

void AdManager::SetExperience(int value) {
  s_ads->hasGoodExperience = value >= s_ads->goodExperience;
}

// --- Between two screens

bool AdManager::LoadAd(std::string_view adPlace) {
  AdPlace* place = s_ads->adPlaces.Get(adPlace);
  if (!s_ads->adSystem || !place || adPlace.empty()) return false;
  if (!place->ready && !s_ads->onShowingAd && ShouldLoadAds(*place)) place->ready = s_ads->adSystem->LoadAd(adPlace);
  return place->ready;
}

bool AdManager::ShowAd(std::string_view adPlace) {
  AdPlace* place = s_ads->adPlaces.Get(adPlace);
  if (!place || !place->ready || s_ads->onShowingAd || !ShouldShowAds(*place)) return false;
  float now = GameTime::realTimeF();
  if (!s_ads->testMode && now < s_ads->lastAdsTime + MID_ADS_TIME) return false;

  place->ready = false;
  s_ads->lastAdsTime = now;
  s_ads->onShowingAd = s_ads->adSystem->ShowAd(adPlace);
  return s_ads->onShowingAd;
}

// --- Other games

bool AdManager::LoadMoreApp(std::string_view adPlace) {
  return ChooseMoreApp(adPlace) && CallChosenBackEnd(s_ads->currentMoreApps, &IMoreAppAd::LoadMoreApp, adPlace);
}

bool AdManager::ShowMoreApp(std::string_view adPlace) {
  return CallChosenBackEnd(s_ads->currentMoreApps, &IMoreAppAd::ShowMoreApp, adPlace);
}

int AdManager::GetMoreAppBadges(std::string_view adPlace) {
  return CallChosenBackEnd(s_ads->currentMoreApps, &IMoreAppAd::GetMoreAppBadges, adPlace);
}

bool AdManager::MoreAppAvailableWhenZero(std::string_view adPlace) {
  return CallChosenBackEnd(s_ads->currentMoreApps, &IMoreAppAd::MoreAppAvailableWhenZero, adPlace);
}

// --- Rewarded videos

void AdManager::ManualUpdate() {
  for (const auto& backEnd : s_ads->videoSystems) backEnd->ManualUpdate();
}

bool AdManager::isRewardedVideoSupported() {
  return !s_ads->videoSystems.empty();
}

bool AdManager::onVideo() {
  return std::ranges::any_of(s_ads->videoSystems, &IRewardedVideoAdSystem::onVideo);
}

int AdManager::GetVideoReward(std::string_view reward) {
  int sum = 0;
  for (const auto& backEnd : s_ads->videoSystems) sum += backEnd->GetVideoReward(reward);
  return sum;
}

void AdManager::DropVideoReward(std::string_view reward) {
  for (const auto& backEnd : s_ads->videoSystems) backEnd->DropVideoReward(reward);
}

bool AdManager::IsVideoAvailable(std::string_view reward) {
  return Choose(s_ads->videoSystems, &IRewardedVideoAdSystem::IsVideoAvailable, reward, s_ads->currentVideoSystems);
}

std::string AdManager::GetVideoRewardCurrencyName(std::string_view reward) {
  return CallChosenBackEnd(s_ads->currentVideoSystems, &IRewardedVideoAdSystem::GetVideoRewardCurrencyName, reward);
}

int AdManager::GetVideoRewardAmount(std::string_view reward) {
  return CallChosenBackEnd(s_ads->currentVideoSystems, &IRewardedVideoAdSystem::GetVideoRewardAmount, reward);
}

bool AdManager::ShowRewardedVideo(std::string_view reward) {
  return CallChosenBackEnd(s_ads->currentVideoSystems, &IRewardedVideoAdSystem::ShowRewardedVideo, reward);
}

}  // namespace vald::ads
