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

// Information about the running game that several screens show.
namespace rpg::GameHelpers {

std::string GetHeroName(std::string_view heroID);  // online: the name of the hero's player
// Empty, with an error in the log, for a hero without a player.
std::string GetHeroDialogIconPath(std::string_view heroID);
std::string GetOnUIIconPath(OnUIType onUI);  // the icon for what another player is looking at; empty during a dialogue
std::string_view GetGamepadMapName(std::string_view gamepadName);

// Copies a UI template, and places it below `parent`. Null without a path or a parent.
rt::Rect* LoadUIIcon(std::string_view path, rt::Transform* parent);

struct Secrets {
  int count = 0, found = 0;
};
Secrets GetSecrets(std::string_view locationID);  // a generated level and the world map have none

int CalculateSurvivalScore();  // in an arena the best score of the party, elsewhere the first hero's
bool HasLeaderboards();        // whether leaderboards can be opened; the player's own best scores are stored anyway
void OpenLeaderboard(std::string_view leaderboardName);
void OpenSurvivalLeaderboard(std::string_view survivalLocationID);
bool HasPage(std::string_view setting);   // whether content/settings.json has an address under this name
void OpenPage(std::string_view setting);  // if there is one
void OpenAchievements();
void OpenRateUs(std::string_view place);

}  // namespace rpg::GameHelpers
