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
      joinedAt(rt::Clock::current().unscaledTime) {
  ResetHero(std::move(hero));
  if (socialNetwork != vald::engine::Platform::socialNetwork()) name = fmt::format("Player{0}", coopID + 1);
  GameHelpers::VerifyString(netPlayer.name, name, [this](std::string_view verified) { name = verified; });
}

void CoopPlayer::ResetHero(std::shared_ptr<gameitem::Hero> newHero) {
  hero = std::move(newHero);
  SetParam(HEALTH_PARAM, hero->uiHealth());
  SetParam(MAX_HEALTH_PARAM, hero->maxHealth());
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
  const auto amount = params.find(itemID);
  return itemID.empty() || amount == params.end() ? 0 : amount->second;
}

void CoopPlayer::SetParam(std::string_view key, int value) {
  if (value > 0) params[std::string(key)] = value;
  else if (auto found = params.find(key); found != params.end()) params.erase(found);
}

}  // namespace rpg
