#pragma once

#include "data/game_item.h"

namespace rpg::location {
class LocationObject;
}

// What creatures bring into the location, for all peers. Only the master makes anything; the others get none, as for an
// id that is unknown or of another kind. `maker` is the loid of who brings it, if that is to be known (newcomers.h).
namespace rpg::gameobject {

const location::LocationObject* AddToLocation(std::string_view itemID, gameitem::GameItem::Type type,
                                              const game::Transformation& place, std::string_view maker = {});
const location::LocationObject* AddCreature(std::string_view itemID, const game::Transformation& place,
                                            std::string_view groupID = {}, std::string_view maker = {});

}  // namespace rpg::gameobject
