#include "characters/creatures/new_creatures.h"

#include "data/game_item_manager.h"
#include "game/events/things.h"
#include "game/game.h"
#include "game/location/location.h"
#include "game/location/object_makers.h"
#include "game/location/targets.h"
#include "shell/app.h"

namespace rpg::gameobject {

const location::LocationObject* AddToLocation(std::string_view itemID, gameitem::GameItem::Type type,
                                              const game::Transformation& place, std::string_view maker) {
  if (!App::isMaster() || !App::game() || !App::game()->onLocation()) return nullptr;
  auto item = gameitem::GameItemManager::CreateGameItem(itemID);
  if (!item || item->gameItemType() != type) return nullptr;
  const std::string loid = maker.empty() ? "" : location::NewLoidMadeBy(maker);
  const location::LocationObject* added = App::game()->location()->AddRuntimeObject(item, place, nullptr, loid);
  if (added)
    game::TQEvents::SendM2A_GameItemAdded(
        {.itemID = item->itemID(), .loid = added->loid(), .position = place.position});
  return added;
}

const location::LocationObject* AddCreature(std::string_view itemID, const game::Transformation& place,
                                            std::string_view groupID, std::string_view maker) {
  const location::LocationObject* added = AddToLocation(itemID, gameitem::GameItem::Type::Enemy, place, maker);
  // Early enough: the scene object is created in the next step.
  if (added) added->behavior()->asEnemy()->enemyGroupID = groupID;
  return added;
}

}  // namespace rpg::gameobject
