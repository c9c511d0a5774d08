#include "ui/menus/hero_customisation_textures.h"

#include <map>

#include "runtime/core/peer.h"
#include "runtime/render/texture.h"
#include "runtime/scene/scene_object.h"
#include "ui/menus/pictures/hero_customisation_render.h"

namespace rpg::ui {

namespace {

struct Picture {
  explicit Picture(std::unique_ptr<rt::Texture> painted) : texture(std::move(painted)) {
    if (texture) sprite = std::make_unique<rt::Sprite>(texture.get(), rt::Vec2{0, 0});
  }
  std::unique_ptr<rt::Texture> texture;
  std::unique_ptr<rt::Sprite> sprite;
};
struct Pictures {
  Picture full{nullptr}, portrait{nullptr};
};
rt::PerPeer<std::map<std::string, Pictures, std::less<>>> s_data;

}  // namespace

void HeroCustomisationTextures::ReinitForHeroes(const Heroes& heroes, int headIndex) {
  Clear();
  SetHeroes(heroes, headIndex);
}

void HeroCustomisationTextures::SetHeroes(const Heroes& heroes, int headIndex) {
  for (const auto& [hero, coopIndex] : heroes) AddHero(hero, coopIndex, headIndex);
}

void HeroCustomisationTextures::AddHero(const std::shared_ptr<gameitem::Hero>& hero, int coopIndex, int headIndex) {
  using Painter = HeroCustomisationRender;
  if (hero)
    Set(hero->instanceID(), Painter::Render(hero->customisation, Painter::kSmallPixels, headIndex, coopIndex), {});
}

void HeroCustomisationTextures::KeepOnly(std::span<const std::shared_ptr<gameitem::Hero>> heroes) {
  std::erase_if(*s_data, [&](const auto& entry) {
    return std::ranges::none_of(heroes, [&](const auto& hero) { return hero->instanceID() == entry.first; });
  });
}

void HeroCustomisationTextures::Set(const std::string& heroID, std::unique_ptr<rt::Texture> full,
                                    std::unique_ptr<rt::Texture> portrait) {
  if (!heroID.empty()) (*s_data)[heroID] = {Picture(std::move(full)), Picture(std::move(portrait))};
}

HeroCustomisationTextures::Data HeroCustomisationTextures::GetData(std::string_view heroID) {
  auto found = s_data->find(heroID);
  if (found == s_data->end()) return {};
  return {found->second.full.sprite.get(), found->second.portrait.sprite.get()};
}

rt::Sprite* HeroCustomisationTextures::GetFullSprite(std::string_view heroID) {
  return GetData(heroID).full;
}

void HeroCustomisationTextures::Clear() {
  s_data->clear();
}

}  // namespace rpg::ui
