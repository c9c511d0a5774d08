#include "net/coop_player.h"

#include "game/game.h"
#include "game/verify_string.h"
#include "net/net_server.h"
#include "runtime/core/clock.h"
#include "shell/app.h"

namespace rpg {

CoopPlayer::CoopPlayer(const rt::net::Player& netPlayer, std::shared_ptr<gameitem::Hero> hero, int coopID)
    : socialNetwork(NetServer::GetPlayerSocialNetwork(&netPlayer)),
      platform(NetServer::GetPlayerPlatformName(&netPlayer)),
      playerID(netPlayer.actorID),
      coopID(coopID),
      since(rt::Clock::current().unscaledTime) {
  ResetHero(std::move(hero));
  if (socialNetwork != vald::engine::Platform::socialNetwork()) name = fmt::format("Player{0}", coopID + 1);
  GameHelpers::VerifyString(netPlayer.name, name, [this](std::string_view verified) { name = verified; });
}

void CoopPlayer::ResetHero(std::shared_ptr<gameitem::Hero> newHero) {
  hero = std::move(newHero);
  params[HEALTH_PARAM] = hero->uiHealth();
  params[MAX_HEALTH_PARAM] = hero->maxHealth();
}

int CoopPlayer::Health(std::string_view key) const {
  int most = 0, points = 0;
  for (int level = 1; const auto* params = hero->GetHeroLevel(level); ++level) {
    points += params->points();
    most = params->health() + points * gameitem::Hero::HEALTH_POINT_COST;
  }
  return std::min(GetItemAmount(key), most);
}

int CoopPlayer::GetItemAmount(std::string_view itemID) const {
  const int* amount = itemID.empty() ? nullptr : params.Get(itemID);
  return amount ? *amount : 0;
}

void CoopPlayer::SetParam(std::string_view key, int value) {
  if (value > 0) params[key] = value;
  else params.erase(key);
}

}  // namespace rpg
