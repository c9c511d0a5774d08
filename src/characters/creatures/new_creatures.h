#pragma once

#include "data/game_item.h"

namespace rpg::location {
class LocationObject;
}

// Spawns things and creatures in the location, for all peers. Only the master can: other peers get null, as does an
// item id that is unknown or of another type. `maker` is the loid of the object that spawns it; the new loid then
// contains it (object_makers.h).
namespace rpg::gameobject {

const location::LocationObject* AddToLocation(std::string_view itemID, gameitem::GameItem::Type type,
                                              const game::Transformation& place, std::string_view maker = {});
const location::LocationObject* AddCreature(std::string_view itemID, const game::Transformation& place,
                                            std::string_view groupID = {}, std::string_view maker = {});

}  // namespace rpg::gameobject
