#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace rt {
class Sprite;
class Texture;
}  // namespace rt

namespace rpg::gameitem {
class Hero;
}

namespace rpg::ui {

// The portraits of the running game's heroes, for windows and dialogues. They are painted when the game starts, when
// somebody joins, and when the story changes the heroes' heads.
class HeroCustomisationTextures {
 public:
  using Heroes = std::vector<std::pair<std::shared_ptr<gameitem::Hero>, int>>;  // each with its player's index
  struct Data {
    rt::Sprite *full = nullptr, *portrait = nullptr;
  };

  static void ReinitForHeroes(const Heroes& heroes, int headIndex);
  // Destroys these heroes' earlier portraits: ask for them again.
  static void SetHeroes(const Heroes& heroes, int headIndex);
  static void AddHero(const std::shared_ptr<gameitem::Hero>& hero, int coopIndex, int headIndex);
  // Destroys the portraits of all other heroes, who have left.
  static void KeepOnly(std::span<const std::shared_ptr<gameitem::Hero>> heroes);
  static void Set(const std::string& heroID, std::unique_ptr<rt::Texture> full, std::unique_ptr<rt::Texture> portrait);
  static Data GetData(std::string_view heroID);
  static rt::Sprite* GetFullSprite(std::string_view heroID);  // null for an unknown hero
  static void Clear();
};

}  // namespace rpg::ui
