#include "game/game.h"

namespace rpg::game {

float Game::HeroData::GetDamage(std::string_view id) const {
  const float* damage = damages.Get(id);
  return damage ? *damage : 0;
}

}  // namespace rpg::game
