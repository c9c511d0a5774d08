#pragma once

#include "data/game_item.h"

namespace rpg::gameitem {

// The factory of all definitions, by item id. Items and plain location objects are shared: there is one object for each
// id. Everything else is made anew at each call, equipment and heroes with a new instance id.
class GameItemManager {
 public:
  static void Init(std::function<std::string()> generateInstanceID);  // before the first instance is made

  // Null if the id has no known prefix, or isn't in the tables; both are logged as errors. Also null for the empty id,
  // without an error.
  static std::shared_ptr<GameItem> CreateGameItem(std::string_view itemID);
  template <class T>
  static std::shared_ptr<T> CreateGameItem(std::string_view itemID) {
    return std::dynamic_pointer_cast<T>(CreateGameItem(itemID));
  }
  // The one object of an id, made at the first request. T is Item or LocObject.
  template <class T>
  static std::shared_ptr<GameItem> GetCreate(std::string_view itemID);

  static bool IsInstanceItem(std::string_view itemID);
  static bool IsValidItemID(std::string_view itemID);
  static std::string GenerateInstanceID(std::string_view itemID = {});  // `itemID` is ignored

  // All items that shops can trade: weapons, hats, shields and heroes, all with the empty instance id, then the plain
  // items.
  static std::vector<std::shared_ptr<GameItem>> GetAllGameItems();

  // The class Hero belongs to src/game, which this folder must not include. So its file registers how a hero is made,
  // at program start:
  //   static const GameItemManager::HeroMaker s_maker(&MakeHero);
  struct HeroMaker {
    using Make = std::shared_ptr<GameItem> (*)(std::string_view itemID, std::string instanceID);
    explicit HeroMaker(Make make);
  };
};

}  // namespace rpg::gameitem
