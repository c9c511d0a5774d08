#pragma once

#include <memory>
#include <utility>
#include <vector>

namespace rpg::gameitem {
class Hero;
}

namespace rpg::ui {

// The heroes' faces, for windows and dialogues. To be written: only what the start of a game calls is here.
class HeroCustomisationTextures {
 public:
  using Heroes = std::vector<std::pair<std::shared_ptr<gameitem::Hero>, int>>;  // each with its player's index
  static void ReinitForHeroes(const Heroes& /*heroes*/, int /*headIndex*/) {}
};

}  // namespace rpg::ui
