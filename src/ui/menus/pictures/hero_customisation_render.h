#pragma once

#include <memory>

#include "game/hero/hero.h"
#include "runtime/render/texture.h"

namespace rpg::ui {

// Paints a look: the marks of its layers in UI/HeroCustom/, one over the other, with an outline around all. It needs no
// screen, and no light of the scene reaches it.
class HeroCustomisationRender {
 public:
  static constexpr int kSmall = 256, kLarge = 448;  // pixels of a side

  // From 1 on, `head` is one that the story puts in place of hair, glasses and face; each player has a variation of it.
  static std::unique_ptr<rt::Texture> Render(const gameitem::Hero::Customisation& look, int textureSize, int head = 0,
                                             int headVariation = 0);
};

}  // namespace rpg::ui
