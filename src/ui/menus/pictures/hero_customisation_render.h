#pragma once

#include <memory>

#include "game/hero/hero.h"
#include "runtime/render/texture.h"

namespace rpg::ui {

// Paints a hero's look: the shapes of its layers in UI/HeroCustom/, one over the other, with an outline around them.
// This is done in memory: no screen is needed, and the scene's lights have no effect.
class HeroCustomisationRender {
 public:
  static constexpr int kSmallPixels = 256, kLargePixels = 448;  // pixels, width and height

  // `head` 1 or above: a head from the story, in place of hair, glasses and face. `headVariation` is the player's own
  // version of it.
  static std::unique_ptr<rt::Texture> Render(const gameitem::Hero::Customisation& look, int textureSize, int head = 0,
                                             int headVariation = 0);
};

}  // namespace rpg::ui
