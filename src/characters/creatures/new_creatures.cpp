#include "characters/creatures/new_creatures.h"

#include "data/game_item_manager.h"
#include "game/events/tq_events.h"
#include "game/game.h"
#include "game/location/location.h"
#include "game/location/targets.h"
#include "shell/app.h"

namespace rpg::gameobject {

const location::LocationObject* AddToLocation(std::string_view itemID, gameitem::GameItem::Type type,
                                              const game::Transformation& place) {
  if (!App::isMaster() || !App::game() || !App::game()->onLocation()) return nullptr;
  auto item = gameitem::GameItemManager::CreateGameItem(itemID);
  if (!item || item->gameItemType() != type) return nullptr;
  const location::LocationObject* added = App::game()->location()->AddRuntimeObject(item, place);
  if (added)
    game::TQEvents::SendM2A_GameItemAdded(
        {.itemID = item->itemID(), .loid = added->loid(), .position = place.position});
  return added;
}

const location::LocationObject* AddCreature(std::string_view itemID, const game::Transformation& place,
                                            std::string_view groupID) {
  const location::LocationObject* added = AddToLocation(itemID, gameitem::GameItem::Type::Enemy, place);
  if (added) added->behavior()->asEnemy()->enemyGroupID = groupID;  // its scene object comes with the next step
  return added;
}

}  // namespace rpg::gameobject
