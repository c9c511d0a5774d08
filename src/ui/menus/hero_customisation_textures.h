#pragma once

#include <memory>
#include <string_view>
#include <utility>
#include <vector>

namespace rt {
class Sprite;
}

namespace rpg::gameitem {
class Hero;
}

namespace rpg::ui {

// The heroes' faces, for windows and dialogues. To be written: only what others call is here.
class HeroCustomisationTextures {
 public:
  using Heroes = std::vector<std::pair<std::shared_ptr<gameitem::Hero>, int>>;  // each with its player's index
  static void ReinitForHeroes(const Heroes& /*heroes*/, int /*headIndex*/) {}
  static rt::Sprite* GetFullSprite(std::string_view heroID);  // until then one picture for all
};

}  // namespace rpg::ui
