#include "ui/menus/hero_customisation_textures.h"

#include "runtime/render/texture.h"

namespace rpg::ui {

rt::Sprite* HeroCustomisationTextures::GetFullSprite(std::string_view) {
  return rt::Resources::Load<rt::Sprite>("Icons/Heroes/hero_incognito");
}

}  // namespace rpg::ui
