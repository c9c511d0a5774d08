#pragma once

#include <string>
#include <string_view>

namespace rt {
class Rect;
class Transform;
}  // namespace rt

namespace rpg {
enum class OnUIType;
}

// What several screens show of the running game.
namespace rpg::GameHelpers {

std::string GetHeroName(std::string_view heroID);            // online, that of its player
std::string GetHeroDialogIconPath(std::string_view heroID);  // none, and an error line, for one without a player
std::string GetOnUIIconPath(OnUIType onUI);                  // what a partner is looking at; none for a talk
std::string_view GetGamepadMapName(std::string_view gamepadName);

// A copy of a template of the interface below `parent`. None without a path or a parent.
rt::Rect* LoadUIIcon(std::string_view path, rt::Transform* parent);

struct Secrets {
  int count = 0, found = 0;
};
Secrets GetSecrets(std::string_view locationID);  // a generated level and the world map have none

int CalculateSurvivalScore();  // in an arena the best of the party's, elsewhere the first hero's
bool HasLeaderboards();        // that can be opened; the player's own best scores are kept anyway
void OpenLeaderboard(std::string_view leaderboardName);
void OpenSurvivalLeaderboard(std::string_view survivalLocationID);
bool HasPage(std::string_view setting);   // content/settings.json has an address under this name
void OpenPage(std::string_view setting);  // if there is one
void OpenAchievements();
void OpenRateUs(std::string_view place);

}  // namespace rpg::GameHelpers
