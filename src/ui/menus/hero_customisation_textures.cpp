#include "ui/menus/hero_customisation_textures.h"

#include <map>

#include "runtime/core/peer.h"
#include "runtime/render/texture.h"
#include "runtime/scene/scene_object.h"
#include "ui/menus/pictures/hero_customisation_render.h"

namespace rpg::ui {

namespace {

struct Data {
  std::unique_ptr<rt::Texture> texture;
  std::unique_ptr<rt::Sprite> full;
};
rt::PerPeer<std::map<std::string, Data, std::less<>>> s_data;

}  // namespace

void HeroCustomisationTextures::ReinitForHeroes(const Heroes& heroes, int headIndex) {
  Clear();
  SetHeroes(heroes, headIndex);
}

void HeroCustomisationTextures::SetHeroes(const Heroes& heroes, int headIndex) {
  for (const auto& [hero, coopIndex] : heroes) AddHero(hero, coopIndex, headIndex);
}

void HeroCustomisationTextures::AddHero(const std::shared_ptr<gameitem::Hero>& hero, int coopIndex, int headIndex) {
  if (!hero || hero->instanceID().empty()) return;
  Data& data = (*s_data)[hero->instanceID()];
  data.texture =
      HeroCustomisationRender::Render(hero->customisation, HeroCustomisationRender::kSmall, headIndex, coopIndex);
  data.full = std::make_unique<rt::Sprite>(data.texture.get(), rt::Vec2{0, 0});
}

rt::Sprite* HeroCustomisationTextures::GetFullSprite(std::string_view heroID) {
  auto found = s_data->find(heroID);
  return found == s_data->end() ? nullptr : found->second.full.get();
}

void HeroCustomisationTextures::Clear() {
  s_data->clear();
}

}  // namespace rpg::ui
