#include "ui/framework/game_helpers.h"

#include "data/localization.h"
#include "engine/platform_store.h"
#include "engine/resource_helper.h"
#include "foundation/log.h"
#include "foundation/url.h"
#include "game/game.h"
#include "game/location/location.h"
#include "net/coop.h"
#include "runtime/ui/rect.h"
#include "services/analytics/stat.h"
#include "services/social/social.h"
#include "shell/app.h"
#include "shell/assets.h"
#include "shell/build_settings.h"
#include "shell/on_ui_type.h"
#include "shell/settings.h"

namespace rpg::GameHelpers {

using game::Game;

std::string GetHeroName(std::string_view heroID) {
  const Coop::IPlayer* player = App::coop() ? App::coop()->GetPlayer(heroID) : nullptr;
  return player ? player->name : Localization::heroName();
}

rt::Rect* LoadUIIcon(std::string_view path, rt::Transform* parent) {
  rt::Rect* icon = vald::engine::ResourceHelper::Create<rt::Rect>(path, parent);
  if (icon) icon->transform().SetLocalScale(rt::kOne);
  return icon;
}

Secrets GetSecrets(std::string_view locationID) {
  if (!App::game() || Game::IsRandomLevel(locationID) || locationID == Game::mapLocationID) return {};
  auto info = App::LoadLocationInfo(locationID);
  if (!info) return {};
  return {info->secretCount, App::game()->gameVariables()->GetLevelFoundSecrets(locationID)};
}

int CalculateSurvivalScore() {
  Game& game = *App::game();
  if (!game.currentLocationSurvival()) return game.GetHeroScore(game.firstHeroID());
  int best = 0;
  for (auto& hero : game.heroes()) best = std::max(best, game.GetHeroScore(hero->instanceID()));
  return best;
}

bool HasLeaderboards() {
  return !vald::engine::Platform::desktop();
}

// The service shows all leaderboards on one screen, so the name isn't passed on.
void OpenLeaderboard(std::string_view leaderboardName) {
  if (!leaderboardName.empty() && App::social()) App::social()->social().ShowLeaderboardUI();
}

void OpenSurvivalLeaderboard(std::string_view survivalLocationID) {
  constexpr std::size_t kPrefixLength = Game::LOCATION_PREFIX_SURVIVAL.size();
  if (survivalLocationID.size() > kPrefixLength + 1) OpenLeaderboard(survivalLocationID.substr(kPrefixLength));
}

std::string GetHeroDialogIconPath(std::string_view heroID) {
  int index = App::isCouch() ? App::game()->GetLocalHeroIndex(heroID) : 0;
  if (App::isCoop() && App::coop()) {
    const Coop::IPlayer* player = App::coop()->GetPlayer(heroID);
    index = player ? player->coopID : -1;
  }
  if (index >= 0) return fmt::format("UI/Icons/hero{}", index + 1);
  vald::LOG::ErrorF("GetHeroDialogIconPath: no such player: {0}", heroID);
  return {};
}

std::string GetOnUIIconPath(OnUIType onUI) {
  constexpr std::string_view kNames[] = {"on_map", "on_chest", "on_shop", "on_exit", "on_pause", "on_ui"};
  if (onUI < OnUIType::OnMap || onUI > OnUIType::OnUI) return {};
  return fmt::format("Icons/SocialGestures/{}", kNames[int(onUI) - int(OnUIType::OnMap)]);
}

std::string_view GetGamepadMapName(std::string_view gamepadName) {
  constexpr std::pair<std::string_view, std::string_view> kMaps[] = {{"xbox", "GamepadMap_XBox"},
                                                                     {"dualshock", "GamepadMap_PS4"},
                                                                     {"sony", "GamepadMap_PS4"},
                                                                     {"nintendo", "GamepadMap_SwitchPro"},
                                                                     {"procontroller", "GamepadMap_SwitchPro"}};
  std::string name(gamepadName);
  for (char& letter : name) letter = char(std::tolower(static_cast<unsigned char>(letter)));
  for (auto [word, map] : kMaps)
    if (name.find(word) != name.npos) return map;
  return "GamepadMap_XBox";
}

bool HasPage(std::string_view setting) {
  return !BuildSettings::Get(setting).empty();
}

void OpenPage(std::string_view setting) {
  if (HasPage(setting)) vald::Url::Open(BuildSettings::Get(setting));
}

void OpenAchievements() {
  if (App::social()) App::social()->social().ShowAchievementsUI();
}

void OpenRateUs(std::string_view place) {
  STAT::OnRateUsClicked(place);
  App::gameData().OnRateUsClick();
  vald::utils::PlatformStore::RequestStoreReview();
  App::SaveGameData();
}

}  // namespace rpg::GameHelpers
