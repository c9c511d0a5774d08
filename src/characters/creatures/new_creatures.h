#pragma once

#include "data/game_item.h"

namespace rpg::location {
class LocationObject;
}

// What creatures bring into the location, for all peers. Only the master makes anything; the others get none, as for an
// id that is unknown or of another kind.
namespace rpg::gameobject {

const location::LocationObject* AddToLocation(std::string_view itemID, gameitem::GameItem::Type type,
                                              const game::Transformation& place);
const location::LocationObject* AddCreature(std::string_view itemID, const game::Transformation& place,
                                            std::string_view groupID = {});

}  // namespace rpg::gameobject
