#pragma once

#include "data/game_item.h"

namespace rpg::gameitem {

// The one place that turns an item id into a definition. Items and plain location objects are one object for each id;
// everything else is made anew, equipment and heroes with an instance id of their own.
class GameItemManager {
 public:
  static void Init(std::function<std::string()> generateInstanceID);  // before the first instance is made

  // None, and one error line, for an id of no kind or one that the tables lack. None for the empty id, silently.
  static std::shared_ptr<GameItem> CreateGameItem(std::string_view itemID);
  template <class T>
  static std::shared_ptr<T> CreateGameItem(std::string_view itemID) {
    return std::dynamic_pointer_cast<T>(CreateGameItem(itemID));
  }
  // The one object of an id, made at the first request. T is Item or LocObject.
  template <class T>
  static std::shared_ptr<GameItem> GetCreate(std::string_view itemID);

  static bool IsInstanceItem(std::string_view itemID);
  static bool IsValidItemID(std::string_view itemID) { return CreateGameItem(itemID) != nullptr; }
  static std::string GenerateInstanceID(std::string_view itemID = {});  // whatever the item

  // What shops may deal in: weapons, hats, shields and heroes, all with the empty instance id, then the items.
  static std::vector<std::shared_ptr<GameItem>> GetAllGameItems();

  // The hero lives with the game, which rests on this folder. Its file says how one is made, at program start:
  //   static const GameItemManager::HeroMaker s_maker(&MakeHero);
  struct HeroMaker {
    using Make = std::shared_ptr<GameItem> (*)(std::string_view itemID, std::string instanceID);
    explicit HeroMaker(Make make);
  };
};

}  // namespace rpg::gameitem
